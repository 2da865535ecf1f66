#include "rules/skilltree_system.h"

#include <algorithm>
#include <optional>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "base/numbers.h"
#include "base/text.h"
#include "rules/scan.h"
#include "rules/skilltree_catalog.h"

namespace qm {
namespace {

// A map that is searched with any kind of text.
struct TextHash {
    using is_transparent = void;
    std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
};
template <class Value>
using ByText = std::unordered_map<std::string, Value, TextHash, std::equal_to<>>;

// ---- Classes and sections -------------------------------------------------------------------------------------------

struct ClassSections {
    std::string_view jobclass;
    std::vector<std::string_view> keys;
};

// What a class may use where the catalogue names no owner.
const std::vector<ClassSections>& class_sections() {
    static const std::vector<ClassSections> table = {
        {"warrior",
         {"shield", "swordsman", "paladin", "bluntweapon", "berserker", "shieldswordsman", "swordsmanpaladin",
          "paladinbluntweapon", "bluntweaponberserker"}},
        {"mage",
         {"earth", "fire", "lightning", "ice", "wind", "earthfire", "firelightning", "lightningice", "icewind",
          "windearth"}},
        {"cleric",
         {"support", "healing", "charisma", "bloodbender", "supporthealing", "healingcharisma", "charismabloodbender",
          "bloodbendersupport"}},
        {"thief",
         {"poison", "dagger", "thief", "luck", "trap", "poisondagger", "daggerthief", "thiefluck", "lucktrap"}},
        {"lancer", {"lancer", "spear"}},
        {"archer", {"archer", "bowman", "bow"}},
        {"beastmaster", {"beastmaster", "dragon", "phoenix", "worldturtle", "leviathan", "griffin"}},
    };
    return table;
}

// "Beast Master" is "beastmaster"; an unknown class is its own key.
std::string jobclass_key(std::string_view jobclass) {
    std::string key = normalize_name(jobclass);
    return key == "bowman" ? "archer" : key;
}

// "Shield/Swordsman Combo" is "shieldswordsman".
std::string section_key(std::string_view section) {
    std::string key = normalize_name(section);
    const auto drop = [&key](std::string_view ending) {
        if (!key.ends_with(ending)) return false;
        key.resize(key.size() - ending.size());
        return true;
    };
    for (const std::string_view ending : {"line", "combo", "form", "tree", "trees"}) {
        if (drop(ending)) break;
    }
    drop("tree");
    return key;
}

// Without an entry for the class there is no answer.
std::optional<bool> table_allows(std::string_view section, std::string_view jobclass) {
    const auto& table = class_sections();
    const auto row = std::ranges::find(table, jobclass, &ClassSections::jobclass);
    if (row == table.end()) return std::nullopt;
    return std::ranges::count(row->keys, section_key(section)) > 0;
}

// ---- The wording of requirements ------------------------------------------------------------------------------------

struct NumberList {
    std::vector<std::int64_t> numbers;
    std::size_t end;
};

// "1/2/3" from its first digit on.
NumberList read_list(std::string_view text, std::size_t place, std::string_view separators) {
    NumberList list{{read_number(text, place)}, place};
    while (true) {
        std::size_t next = skip_blanks(text, list.end);
        if (next == text.size() || !contains(separators, text.substr(next, 1))) return list;
        next = skip_blanks(text, next + 1);
        if (next == text.size() || !is_digit(text[next])) return list;
        list.numbers.push_back(read_number(text, next));
        list.end = next;
    }
}

bool in_word(std::string_view text, std::size_t place) {
    return place < text.size() && (is_letter_or_digit(text[place]) || text[place] == '_');
}

// "1/2/3 SP"
std::vector<std::int64_t> costs_before_unit(std::string_view text) {
    std::vector<std::int64_t> costs;
    for (std::size_t place = find_digit(text, 0); place < text.size(); place = find_digit(text, place)) {
        const NumberList list = read_list(text, place, "/,");
        place = list.end;
        const std::size_t unit = skip_blanks(text, place);
        for (const std::string_view name : {"sp", "skp"}) {
            if (!text.substr(unit).starts_with(name) || in_word(text, unit + name.size())) continue;
            costs.insert(costs.end(), list.numbers.begin(), list.numbers.end());
        }
    }
    return costs;
}

// "SP 1/2/3"
std::vector<std::int64_t> costs_after_unit(std::string_view text) {
    for (std::size_t place = 0; place < text.size(); ++place) {
        for (const std::string_view name : {"sp", "skp"}) {
            if (!text.substr(place).starts_with(name)) continue;
            const std::size_t number = skip_blanks(text, place + name.size());
            if (number < text.size() && is_digit(text[number])) return read_list(text, number, "/,").numbers;
        }
    }
    return {};
}

// The longest "1/2/3" that is no part of a word.
std::vector<std::int64_t> longest_bare_list(std::string_view text) {
    std::vector<std::int64_t> longest;
    for (std::size_t place = find_digit(text, 0); place < text.size(); place = find_digit(text, place)) {
        NumberList list = read_list(text, place, "/");
        if (place > 0 && in_word(text, place - 1)) list.numbers.erase(list.numbers.begin());
        if (in_word(text, list.end) && !list.numbers.empty()) list.numbers.pop_back();
        if (list.numbers.size() > std::max<std::size_t>(1, longest.size())) longest = std::move(list.numbers);
        place = list.end;
    }
    return longest;
}

std::vector<std::int64_t> rank_costs(std::string_view requirements) {
    const std::string text = lower(requirements);
    std::vector<std::int64_t> costs = costs_before_unit(text);
    if (costs.empty()) costs = costs_after_unit(text);
    if (costs.empty()) costs = longest_bare_list(text);
    std::erase_if(costs, [](std::int64_t cost) { return cost <= 0; });
    return costs;
}

// Finds the abilities that a requirement names. All names are in one table, and the text is looked up in it from every
// word on; trying each name on each text would take minutes for a large catalogue.
class NameFinder {
public:
    explicit NameFinder(const SkilltreeCatalog& catalog) {
        for (const AbilitySpec& spec : catalog.abilities) {
            const std::string_view name = trim(spec.base_name);
            std::string text = lower(name);
            lengths_.insert(text.size());
            sections_.insert(spec.section + '\n' + text);
            names_.try_emplace(std::move(text), Name{name, normalize_name(name), names_.size()});
        }
    }

    // Those of the same section first, then the longest first.
    std::vector<std::string> prerequisites_of(const AbilitySpec& spec) const {
        const std::string requirements = lower(spec.requirements);
        const std::string_view text = requirements;
        std::vector<Found> found;
        std::unordered_set<const Name*> seen;
        for (std::size_t start = 0; start < text.size(); ++start) {
            if (is_blank(text[start]) || (start > 0 && is_letter_or_digit(text[start - 1]))) continue;
            for (const std::size_t length : lengths_) {
                if (length > LONGEST_NAME || start + length > text.size()) break;
                if (start + length < text.size() && is_letter_or_digit(text[start + length])) continue;
                const auto entry = names_.find(text.substr(start, length));
                if (entry == names_.end() || !seen.insert(&entry->second).second) continue;
                found.push_back({!sections_.contains(spec.section + '\n' + entry->first), &entry->second});
            }
        }
        std::ranges::sort(found, [](const Found& a, const Found& b) {
            if (a.elsewhere != b.elsewhere) return b.elsewhere;
            if (a.name->text.size() != b.name->text.size()) return a.name->text.size() > b.name->text.size();
            return a.name->order < b.name->order;
        });

        std::unordered_set<std::string_view> taken;
        const std::string own_key = normalize_name(spec.base_name);
        taken.insert(own_key);
        taken.insert("");
        std::vector<std::string> names;
        for (const Found& one : found) {
            if (taken.insert(one.name->key).second) names.emplace_back(one.name->text);
        }
        return names;
    }

private:
    static constexpr std::size_t LONGEST_NAME = 64;

    struct Name {
        std::string_view text;
        std::string key;
        std::size_t order;
    };
    struct Found {
        bool elsewhere;
        const Name* name;
    };

    ByText<Name> names_;                       // by the name in lower case
    std::unordered_set<std::string> sections_; // "section\nname"
    std::set<std::size_t> lengths_;
};

// ---- The nodes ------------------------------------------------------------------------------------------------------

using Nodes = std::vector<const SkillTreeNode*>;

SkillTreeNode make_node(const AbilitySpec& spec, const NameFinder& finder) {
    SkillTreeNode node{.id = spec.id,
                       .name = spec.name,
                       .base_name = spec.base_name,
                       .section = spec.section,
                       .tree_owner = spec.tree_owner,
                       .scale_hint = spec.scale_hint,
                       .kind = spec.kind,
                       .passive = spec.passive,
                       .max_ranks = spec.max_ranks,
                       .requirements = spec.requirements,
                       .sp_costs = rank_costs(spec.requirements),
                       .prerequisite_names = finder.prerequisites_of(spec),
                       .requires_all_previous = contains(lower(spec.requirements), "all previous")};
    if (!node.sp_costs.empty()) node.sp_cost = node.sp_costs.front();
    return node;
}

class NodeTable {
public:
    explicit NodeTable(const SkilltreeCatalog& catalog) {
        const NameFinder finder(catalog);
        nodes_.reserve(catalog.abilities.size()); // the maps point into it
        for (const AbilitySpec& spec : catalog.abilities) {
            const auto known = by_id_.find(spec.id);
            if (known == by_id_.end()) {
                enter(nodes_.emplace_back(make_node(spec, finder)));
            } else { // the same ability written twice: the later text counts
                *known->second = make_node(spec, finder);
            }
        }
    }

    const std::vector<SkillTreeNode>& nodes() const { return nodes_; }

    const SkillTreeNode* by_id(std::string_view id) const {
        const auto node = by_id_.find(id);
        return node == by_id_.end() ? nullptr : node->second;
    }
    const Nodes& by_name(std::string_view name) const { return list(by_name_, normalize_name(name)); }
    const Nodes& in_section(std::string_view section) const { return list(by_section_, normalize_name(section)); }

private:
    void enter(SkillTreeNode& node) {
        by_id_.emplace(node.id, &node);
        by_section_[normalize_name(node.section)].push_back(&node);
        for (const std::string& name : {node.name, node.base_name, node.id}) {
            Nodes& same_name = by_name_[normalize_name(name)];
            if (same_name.empty() || same_name.back() != &node) same_name.push_back(&node);
        }
    }

    static const Nodes& list(const ByText<Nodes>& map, const std::string& key) {
        static const Nodes none;
        const auto entry = map.find(key);
        return entry == map.end() ? none : entry->second;
    }

    std::vector<SkillTreeNode> nodes_;
    ByText<SkillTreeNode*> by_id_;
    ByText<Nodes> by_name_, by_section_;
};

std::unique_ptr<const NodeTable>& table_slot() {
    static std::unique_ptr<const NodeTable> table;
    return table;
}

const NodeTable& table() {
    auto& slot = table_slot();
    if (!slot) slot = std::make_unique<const NodeTable>(*load_skilltree_catalog());
    return *slot;
}

const SkillTreeNode* first_in_section(const Nodes& nodes, std::string_view section) {
    const std::string key = normalize_name(section);
    const auto node = std::ranges::find_if(nodes, [&](const auto* one) { return normalize_name(one->section) == key; });
    return node == nodes.end() ? nullptr : *node;
}

template <class Ranks, class ReadRank>
Tally clean_ranks(const Ranks& ranks, ReadRank read_rank) {
    Tally clean;
    for (const auto& [key, value] : ranks) {
        const SkillTreeNode* node = get_node_by_id(key);
        if (!node) node = find_node(key);
        if (!node) continue;
        const std::int64_t rank = bound<std::int64_t>(read_rank(value), 0, node->max_ranks);
        if (rank > clean.get(node->id)) clean.set(node->id, rank);
    }
    return clean;
}

} // namespace

std::vector<std::string> sections_for_jobclass(std::string_view jobclass) {
    std::vector<std::string> sections;
    for (const CatalogSection& section : load_skilltree_catalog()->sections) sections.push_back(section.name);
    return sections_for_jobclass(jobclass, sections);
}

std::vector<std::string> sections_for_jobclass(std::string_view jobclass, const std::vector<std::string>& sections) {
    std::vector<std::string> all;
    for (const std::string& section : sections) {
        if (const std::string_view name = trim(section); !name.empty()) all.emplace_back(name);
    }
    const std::string key = jobclass_key(jobclass);
    if (key.empty()) return all;

    const auto seen_when = [&all](auto allowed) {
        std::vector<std::string> seen;
        std::ranges::copy_if(all, std::back_inserter(seen), allowed);
        return seen;
    };
    // The first node with an owner decides for its section.
    std::vector<std::string> own = seen_when([&key](const std::string& section) {
        for (const SkillTreeNode* node : table().in_section(section)) {
            if (node->section != section || node->tree_owner.empty()) continue;
            return jobclass_key(node->tree_owner) == key;
        }
        return false;
    });
    if (!own.empty()) return own;
    return seen_when([&key](const std::string& section) { return table_allows(section, key).value_or(true); });
}

bool section_allowed_for_jobclass(std::string_view section, std::string_view jobclass) {
    const std::string key = jobclass_key(jobclass);
    if (key.empty()) return true;
    bool owned = false;
    for (const SkillTreeNode* node : table().in_section(section)) {
        if (node->tree_owner.empty()) continue;
        if (jobclass_key(node->tree_owner) == key) return true;
        owned = true;
    }
    return !owned && table_allows(section, key).value_or(true);
}

const SkillTreeNode* get_node_by_id(std::string_view id) { return table().by_id(id); }

std::vector<const SkillTreeNode*> list_nodes(std::string_view section) {
    if (!section.empty()) return table().in_section(section);
    Nodes all;
    for (const SkillTreeNode& node : table().nodes()) all.push_back(&node);
    return all;
}

const SkillTreeNode* find_node(std::string_view reference, std::string_view section) {
    reference = trim(reference);
    if (reference.empty()) return nullptr;
    if (const SkillTreeNode* node = get_node_by_id(reference)) {
        return section.empty() || normalize_name(node->section) == normalize_name(section) ? node : nullptr;
    }
    const Nodes& candidates = table().by_name(reference);
    if (candidates.empty()) return nullptr;
    const SkillTreeNode* here = section.empty() ? nullptr : first_in_section(candidates, section);
    return here ? here : candidates.front();
}

Tally normalize_tree_ranks(const Tally& ranks) {
    return clean_ranks(ranks, [](std::int64_t rank) { return rank; });
}

Tally normalize_tree_ranks(const json::value& ranks) {
    if (!ranks.is_object()) return {};
    return clean_ranks(ranks.get_object(), [](const json::value& rank) { return as_int(rank).value_or(0); });
}

std::int64_t spent_points(const Tally& ranks) {
    constexpr std::int64_t MOST = std::int64_t{1} << 53;
    std::int64_t points = 0;
    for (const auto& [id, rank] : normalize_tree_ranks(ranks)) {
        const SkillTreeNode& node = *get_node_by_id(id);
        const auto listed = bound<std::int64_t>(rank, 0, static_cast<std::int64_t>(node.sp_costs.size()));
        for (std::int64_t i = 0; i < listed; ++i) points += next_rank_cost(node, i);
        points = std::min(MOST, points + (rank - listed) * next_rank_cost(node, rank));
    }
    return points;
}

std::int64_t next_rank_cost(const SkillTreeNode& node, std::int64_t rank) {
    if (node.sp_costs.empty()) return std::max<std::int64_t>(1, node.sp_cost);
    return node.sp_costs[static_cast<std::size_t>(
        bound<std::int64_t>(rank, 0, static_cast<std::int64_t>(node.sp_costs.size()) - 1))];
}

PrerequisiteCheck prerequisites_met(const SkillTreeNode& node, const Tally& ranks) {
    const Tally owned = normalize_tree_ranks(ranks);
    const auto has = [&owned](const SkillTreeNode* one) { return owned.get(one->id) > 0; };
    for (const std::string& name : node.prerequisite_names) {
        // The same name in another section counts only when this section has none of that name.
        const Nodes& everywhere = table().by_name(name);
        const std::string section = normalize_name(node.section);
        Nodes here;
        std::ranges::copy_if(everywhere, std::back_inserter(here),
                             [&](const auto* one) { return normalize_name(one->section) == section; });
        const Nodes& required = here.empty() ? everywhere : here;
        if (!required.empty() && std::ranges::none_of(required, has)) return {false, "requires " + name};
    }
    if (node.requires_all_previous) {
        for (const SkillTreeNode* previous : table().in_section(node.section)) {
            if (previous->id == node.id) break;
            if (!has(previous)) return {false, "requires all previous " + node.section + " nodes"};
        }
    }
    return {true, {}};
}

void refresh_cache() { table_slot().reset(); }

} // namespace qm
