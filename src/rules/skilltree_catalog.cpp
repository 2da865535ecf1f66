#include "rules/skilltree_catalog.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "base/assets.h"
#include "base/files.h"
#include "rules/scan.h"

namespace qm {
namespace {

using Lines = std::vector<std::string_view>;

// ---- Lines ----------------------------------------------------------------------------------------------------------

// Trimmed. Besides the usual line ends, the separators that word processors leave behind end a line.
Lines split_lines(std::string_view text) {
    constexpr std::string_view ENDS[] = {"\r\n", "\n",   "\r",       "\v",           "\f",          "\x1c",
                                         "\x1d", "\x1e", "\xc2\x85", "\xe2\x80\xa8", "\xe2\x80\xa9"};
    Lines lines;
    std::size_t start = 0, place = 0;
    while (place < text.size()) {
        const std::string_view rest = text.substr(place);
        const auto* end = std::ranges::find_if(ENDS, [rest](std::string_view mark) { return rest.starts_with(mark); });
        if (end == std::end(ENDS)) {
            ++place;
            continue;
        }
        lines.push_back(trim(text.substr(start, place - start)));
        start = place += end->size();
    }
    lines.push_back(trim(text.substr(start)));
    return lines;
}

std::string_view strip(std::string_view text, std::string_view marks) {
    const std::size_t first = text.find_first_not_of(marks);
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(marks) - first + 1);
}

std::string plain_text(std::string_view line) { return lower(strip(line, "* ")); }

bool starts_with_ignoring_case(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && equal_ignoring_case(text.substr(0, start.size()), start);
}

bool all_of(std::string_view text, std::string_view allowed) {
    return std::ranges::all_of(text, [allowed](char c) { return is_letter_or_digit(c) || contains(allowed, {&c, 1}); });
}

// ---- What kind of line it is ----------------------------------------------------------------------------------------

bool is_status_header(std::string_view line) {
    if (line.ends_with(':') && equal_ignoring_case(trim(line.substr(0, line.size() - 1)), "status effects"))
        return true;
    return line.starts_with('*') && contains_any(plain_text(line), {"status effects", "damage over time"});
}

// "***Warrior Tree***"
std::optional<std::string_view> tree_header(std::string_view line) {
    if (line.size() < 7 || !line.starts_with("***") || !line.ends_with("***")) return std::nullopt;
    return strip(line, "* \t");
}

struct Section {
    std::string name, type;
};

// "Shield/Swordsman Combo;" or "Cursed Form-"
std::optional<Section> section_label(std::string_view line) {
    for (const std::string_view form : {"Cursed Form", "Divine Form"}) {
        if (line.starts_with(form) && line.substr(form.size()).starts_with('-'))
            return Section{std::string(form), "form"};
    }
    if (!line.ends_with(';')) return std::nullopt;
    line = trim(line.substr(0, line.size() - 1));
    for (const std::string_view type : {"line", "combo", "form"}) {
        if (line.size() <= type.size() || !equal_ignoring_case(line.substr(line.size() - type.size()), type)) continue;
        const std::string_view label = trim(line.substr(0, line.size() - type.size()));
        if (label.empty() || !all_of(label, "/&' +-")) return std::nullopt;
        return Section{std::string(label) + ' ' + capitalize(type), std::string(type)};
    }
    return std::nullopt;
}

// "SPD/LCK Scaled"
bool is_scale_hint(std::string_view line) {
    const std::string text = lower(line);
    const auto names_stats = [](char c) { return (c >= 'a' && c <= 'z') || c == '/' || c == '+' || is_blank(c); };
    const auto end_of_stats = static_cast<std::size_t>(std::ranges::find_if_not(text, names_stats) - text.begin());
    for (std::size_t place = text.find("scaled", 1); place < end_of_stats; place = text.find("scaled", place + 1)) {
        const std::size_t after = place + std::string_view("scaled").size();
        const bool whole_word = after == text.size() || !(is_letter_or_digit(text[after]) || text[after] == '_');
        if (whole_word && is_blank(text[place - 1])) return true;
    }
    return false;
}

// "Name: Rim Knock"; the name can't be empty.
std::string_view ability_name(std::string_view line) {
    return starts_with_ignoring_case(line, "name:") ? trim(line.substr(5)) : std::string_view{};
}

bool ends_block(std::string_view line) {
    return !ability_name(line).empty() || tree_header(line) || section_label(line) ||
           (!line.empty() && line.find_first_not_of('_') == std::string_view::npos);
}

// ---- Statuses -------------------------------------------------------------------------------------------------------

// "Poison - Loses 6 percent of its hit points each turn."
std::optional<StatusSpec> read_status(std::string_view line) {
    const std::size_t hyphen = line.find('-');
    if (hyphen == std::string_view::npos || hyphen < 2) return std::nullopt;
    const std::string_view name = line.substr(0, hyphen), description = trim(line.substr(hyphen + 1));
    const auto is_letter = [](char c) { return is_letter_or_digit(c) && !is_digit(c); };
    const bool readable = std::ranges::all_of(name, [&](char c) { return is_letter(c) || is_blank(c) || c == '\''; });
    if (!readable || !is_letter(name.front()) || description.empty()) return std::nullopt;
    return StatusSpec{std::string(trim(name)), std::string(description)};
}

void read_statuses(const Lines& lines, SkilltreeCatalog& catalog) {
    auto line = std::ranges::find_if(lines, is_status_header);
    if (line == lines.end()) return;
    for (++line; line != lines.end() && !contains(plain_text(*line), "skill trees"); ++line) {
        if (line->starts_with("*Note*")) continue;
        if (auto status = read_status(*line)) {
            catalog.statuses.insert_or_assign(normalize_name(status->name), std::move(*status));
        }
    }
}

// ---- What the wording of an ability tells about it ------------------------------------------------------------------

std::string damage_channel_of(std::string_view damage_text) {
    const std::string text = lower(damage_text);
    for (const char* channel : {"true", "piercing", "magic"}) {
        if (contains(text, channel)) return channel;
    }
    return contains_any(text, {"physical", "slash", "blunt"}) ? "physical" : "none";
}

std::string kind_of(const AbilitySpec& spec) {
    if (spec.passive) return "passive";
    if (!spec.cast_kind.empty()) return spec.cast_kind == "physical" ? "skill" : "spell";
    const std::string hint = lower(spec.scale_hint);
    const bool by_mind = contains(hint, "int"), by_body = contains_any(hint, {"str", "spd", "lck"});
    if (by_mind != by_body) return by_mind ? "spell" : "skill";
    if (spec.damage_channel == "physical" || spec.damage_channel == "piercing") return "skill";
    if (spec.damage_channel == "magic" || spec.damage_channel == "true") return "spell";
    return spec.resource_type == "mana" || spec.resource_type == "divinity" ? "spell" : "skill";
}

// "up to 3 enemy targets"
bool names_several_enemies(std::string_view text) {
    for (std::size_t place = text.find("up to"); place != std::string_view::npos;
         place = text.find("up to", place + 1)) {
        std::size_t next = skip_blanks(text, place + 5);
        if (next == place + 5 || next == text.size() || !is_digit(text[next])) continue;
        read_number(text, next);
        const std::size_t after = skip_blanks(text, next);
        if (after > next && text.substr(after).starts_with("enemy target")) return true;
    }
    return false;
}

// The first line that fits decides: a description is more exact than the range, and many more exact than one.
std::string target_group_of(std::string_view description, std::string_view range_text) {
    const std::string text = lower(description), range = lower(range_text);
    const auto says = [&text](std::initializer_list<std::string_view> words) { return contains_any(text, words); };

    if (contains_any(range, {"self or ally", "ally or self", "self/ally", "self + ally", "self or 1 target ally",
                             "1 target ally or self", "self or target ally", "target ally or self"})) {
        return "ally";
    }
    if (says({"all allies", "all your allies", "your allies", "entire ally team", "entire team", "your team",
              "this unit's team", "target ally"}) &&
        says({"all enemies", "entire enemy team", "enemy team", "target enemy", "1 enemy", "enemy target"})) {
        return "all_any";
    }
    if (contains(range, "self")) return "self";
    if (says({"enemy row", "row of enemies", "same row", "rebounds to every enemy", "bounces to every enemy"})) {
        return "enemy_row";
    }
    if (names_several_enemies(text) || says({"all other enemies", "all enemies", "enemy team", "all targets hit",
                                             "all enemy targets", "entire enemy side"})) {
        return "all_enemies";
    }
    if (says({"all allies", "all your allies", "your allies", "each ally", "entire ally team", "entire team",
              "your team", "this unit's team"})) {
        return "all_allies";
    }
    if (says({"all targets", "all units", "all combatants"})) return "all_any";
    if (says({"target ally", "an ally", "1 ally", "ally target"})) return "ally";
    if (says({"target enemy", "an enemy", "1 enemy", "enemy target", "1 target"})) return "enemy";
    if (says({"yourself", "this unit only"})) return "self";
    if (says({"this unit"}) && !says({"team", "allies", "ally", "enemy"})) return "self";
    if (says({"self"})) return "self";

    if (contains_any(range, {"ally", "all allies"})) {
        return contains(replace_all(range, "ally", ""), "all") ? "all_allies" : "ally";
    }
    if (contains_any(range, {"enemy", "all enemies"})) return contains(range, "all") ? "all_enemies" : "enemy";
    return "enemy";
}

AbilityWording wording_of(const AbilitySpec& spec) {
    AbilityWording wording;
    wording.damage = parse_hits_and_base(spec.base_damage_raw);
    wording.rolls = read_roll_words(spec.raw_fields);
    if (const auto chance = spec.raw_fields.find("base chance"); chance != spec.raw_fields.end()) {
        wording.success_percent = extract_chance_percent(chance->second, 100);
    }
    wording.scaling = scale_stat_from_hint(spec.scale_hint, spec.kind == "spell");
    wording.heal_percent = extract_percent(spec.base_heal_raw);
    wording.mentions_heal = contains(lower(spec.description), "heal");
    wording.barrier_gain = extract_barrier_gain(spec.description);
    wording.barrier_break = extract_barrier_break(spec.description);
    wording.statuses = extract_statuses(spec.description);
    wording.cleansed = extract_cleansed_statuses(spec.description);
    return wording;
}

// ---- Abilities ------------------------------------------------------------------------------------------------------

// "Power Strike x3" has three ranks.
void read_rank_suffix(AbilitySpec& spec) {
    spec.base_name = spec.name;
    const std::string_view name = spec.name;
    const std::size_t last_letter = name.find_last_not_of("0123456789");
    if (last_letter == std::string_view::npos || last_letter + 1 == name.size()) return;
    const std::string_view front = trim(name.substr(0, last_letter + 1));
    if (front.size() < 2 || (front.back() != 'x' && front.back() != 'X') || !is_blank(front[front.size() - 2])) return;
    std::size_t digits = last_letter + 1;
    spec.max_ranks = std::max<std::int64_t>(1, read_number(name, digits));
    spec.base_name = trim(front.substr(0, front.size() - 1));
}

void read_field(AbilitySpec& spec, std::string_view line) {
    if (equal_ignoring_case(line, "passive skill")) spec.passive = true;
    const std::size_t colon = line.find(':');
    if (colon == std::string_view::npos) return;
    const std::string key = lower(trim(line.substr(0, colon)));
    const std::string value(trim(line.substr(colon + 1)));
    spec.raw_fields.insert_or_assign(key, value);

    const auto is = [&key](std::initializer_list<std::string_view> names) {
        return std::ranges::count(names, key) > 0;
    };
    if (is({"base dmg", "base damage"})) {
        spec.base_damage_raw = value;
        spec.base_damage_value = first_number(value).value_or(0);
    } else if (is({"base heal", "heal"})) {
        spec.base_heal_raw = value;
        spec.base_heal_value = first_number(value).value_or(0);
    } else if (is({"mana cost", "stamina cost", "health cost", "divinity cost"})) {
        spec.resource_type = key.substr(0, key.find(' '));
        spec.resource_cost = first_number(value).value_or(0);
    } else if (is({"magic cast time", "physical cast time", "cast time", "charge time"})) {
        spec.cast_time = first_number(value).value_or(0);
        if (key.starts_with("magic") || key.starts_with("physical")) spec.cast_kind = key.substr(0, key.find(' '));
    } else if (key == "range") {
        spec.range_text = value;
    } else if (key == "description") {
        spec.description = value;
    } else if (is({"requires", "required"})) {
        spec.requirements = value;
    }
}

void finish(AbilitySpec& spec) {
    read_rank_suffix(spec);
    spec.damage_channel = damage_channel_of(spec.base_damage_raw);
    spec.kind = kind_of(spec);
    spec.target_group = target_group_of(spec.description, spec.range_text);
    spec.id = normalize_name(spec.section) + ':' + normalize_name(spec.name);
    spec.wording = wording_of(spec);
}

class AbilityReader {
public:
    explicit AbilityReader(SkilltreeCatalog& catalog) : catalog_(catalog) {}

    void read(const Lines& lines) {
        for (const std::string_view line : lines) {
            if (in_block_ && !ends_block(line)) {
                read_field(catalog_.abilities.back(), line);
            } else {
                finish_block();
                read_outside_block(line);
            }
        }
        finish_block();
    }

private:
    void read_outside_block(std::string_view line) {
        if (const auto title = tree_header(line)) {
            read_title(*title);
        } else if (auto section = section_label(line)) {
            section_ = std::move(*section);
            scale_hint_.clear();
            place_of(section_.name);
        } else if (!section_.name.empty() && is_scale_hint(line)) {
            scale_hint_ = line;
        } else if (const std::string_view name = ability_name(line); !name.empty()) {
            begin_block(name);
        }
    }

    void read_title(std::string_view title) {
        if (contains(lower(title), "skill trees")) return;
        for (const std::string_view ending : {"trees", "tree"}) {
            if (title.size() <= ending.size()) continue;
            const std::size_t rest = title.size() - ending.size();
            if (!equal_ignoring_case(title.substr(rest), ending)) continue;
            if (const auto owner = trim(title.substr(0, rest)); !owner.empty()) tree_owner_ = owner;
            return;
        }
    }

    void begin_block(std::string_view name) {
        AbilitySpec& spec = catalog_.abilities.emplace_back();
        spec.name = name;
        spec.tree_owner = tree_owner_;
        spec.scale_hint = scale_hint_;
        if (!section_.name.empty()) {
            spec.section = section_.name;
            spec.section_type = section_.type;
        } else if (!tree_owner_.empty()) {
            spec.section = tree_owner_;
        }
        in_block_ = true;
    }

    void finish_block() {
        if (!in_block_) return;
        in_block_ = false;
        AbilitySpec& spec = catalog_.abilities.back();
        finish(spec);
        const std::size_t number = catalog_.abilities.size() - 1;
        catalog_.sections[place_of(spec.section)].ability_ids.push_back(spec.id);
        const std::string full = normalize_name(spec.name), base = normalize_name(spec.base_name);
        catalog_.by_name[full].push_back(number);
        if (base != full && !base.empty()) catalog_.by_name[base].push_back(number);
    }

    // A label makes its section even when no ability follows.
    std::size_t place_of(const std::string& section) {
        const auto [entry, is_new] = section_places_.try_emplace(section, catalog_.sections.size());
        if (is_new) catalog_.sections.push_back({section, {}});
        return entry->second;
    }

    SkilltreeCatalog& catalog_;
    std::unordered_map<std::string, std::size_t> section_places_;
    Section section_;
    std::string tree_owner_, scale_hint_;
    bool in_block_ = false;
};

// ---- Finding the file -----------------------------------------------------------------------------------------------

// Text that can't be read is no text; whoever needs abilities finds out that there are none.
SkilltreeCatalog load_text(const Assets& assets, const std::string& name, std::string_view source) {
    std::string text;
    try {
        text = assets.read_text(name);
    } catch (const std::exception&) {
        text.clear();
    }
    return parse_skilltree_workup_text(text, source);
}

SkilltreeCatalog load_file(const fs::path& path) {
    std::error_code fault;
    return load_text(Assets(fs::absolute(path, fault).parent_path()), path.filename().string(), path.string());
}

SkilltreeCatalog load_packed(const std::string& name) {
    try {
        return load_text(Assets::find(), name, "pak:" + name);
    } catch (const std::exception&) { // a damaged pack
        return parse_skilltree_workup_text({}, "pak:" + name);
    }
}

bool is_file(const fs::path& path) {
    std::error_code fault;
    return fs::is_regular_file(path, fault);
}

std::vector<fs::path> default_files() {
    std::vector<fs::path> files;
    std::vector<fs::path> folders = program_folders();
    std::error_code gone;
    folders.push_back(fs::current_path(gone));
    for (const fs::path& folder : folders) {
        for (const char* name : {"skills.txt", "data/skills.txt", "dist/skills.txt", "dist/data/skills.txt",
                                 "content/skills/skills.txt"}) {
            fs::path file = folder / name;
            if (is_file(file) && std::ranges::find(files, file) == files.end()) files.push_back(std::move(file));
        }
    }
    return files;
}

auto richness(const SkilltreeCatalog& catalog) {
    return std::tuple(catalog.sections.size(), catalog.abilities.size(), catalog.statuses.size());
}

SkilltreeCatalog load_richest() {
    std::optional<SkilltreeCatalog> best;
    for (const fs::path& file : default_files()) {
        SkilltreeCatalog catalog = load_file(file);
        if (!best || richness(catalog) > richness(*best)) best = std::move(catalog);
    }
    SkilltreeCatalog packed = load_packed("skills.txt");
    return best && richness(packed) <= richness(*best) ? std::move(*best) : std::move(packed);
}

SkilltreeCatalog load_named(const fs::path& path) {
    if (!is_file(path) && !path.filename().empty()) {
        SkilltreeCatalog packed = load_packed(path.filename().string());
        if (richness(packed) > richness({})) return packed;
    }
    return load_file(path);
}

// By the path asked for; the game's own under the empty one.
std::unordered_map<std::string, SkilltreeCatalogPtr>& loaded_catalogs() {
    static std::unordered_map<std::string, SkilltreeCatalogPtr> catalogs;
    return catalogs;
}

} // namespace

const AbilitySpec* SkilltreeCatalog::find(std::string_view name, std::string_view section,
                                          std::string_view kind) const {
    const auto entry = by_name.find(normalize_name(name));
    if (entry == by_name.end()) return nullptr;
    const std::string section_key = normalize_name(section);
    for (const std::size_t place : entry->second) {
        const AbilitySpec& spec = abilities[place];
        if (!section.empty() && normalize_name(spec.section) != section_key) continue;
        if (kind.empty() || spec.kind == kind) return &spec;
    }
    return nullptr;
}

SkilltreeCatalog parse_skilltree_workup_text(std::string_view text, std::string_view source_path) {
    SkilltreeCatalog catalog;
    catalog.source_path = source_path;
    const Lines lines = split_lines(text);
    read_statuses(lines, catalog);
    AbilityReader(catalog).read(lines);
    return catalog;
}

SkilltreeCatalogPtr load_skilltree_catalog(const std::string& path, bool force_reload) {
    SkilltreeCatalogPtr& catalog = loaded_catalogs()[path];
    if (!catalog || force_reload) {
        catalog = std::make_shared<const SkilltreeCatalog>(path.empty() ? load_richest() : load_named(path));
    }
    return catalog;
}

void use_skilltree_catalog(SkilltreeCatalogPtr catalog) { loaded_catalogs()[{}] = std::move(catalog); }

std::shared_ptr<const AbilitySpec> find_workup_ability(std::string_view name, std::string_view section,
                                                       std::string_view kind) {
    if (name.empty()) return nullptr;
    const SkilltreeCatalogPtr catalog = load_skilltree_catalog();
    const AbilitySpec* spec = catalog->find(name, section, kind);
    return spec ? std::shared_ptr<const AbilitySpec>(catalog, spec) : nullptr;
}

} // namespace qm
