#include "panels/menu/skills/star_details.h"

#include <fmt/format.h>

#include "app/typefaces.h"
#include "base/text.h"
#include "panels/menu/rows.h"
#include "rules/skilltree_catalog.h"
#include "rules/status.h"

namespace qm {
namespace {

constexpr int MARGIN = 8, BOX_PADDING = 6, LEAST_BOX = 34;
constexpr int LEAST_ROWS = 5; // of a longer description

std::vector<std::string> missing_skills(const Constellation& sky, const SkillTreeNode& node, const Tally& ranks) {
    std::vector<std::string> missing = node.prerequisite_names;
    std::erase_if(missing, [&](const std::string& name) {
        return std::ranges::any_of(sky.called(name), [&](auto star) { return ranks[sky.stars[star].node.id] > 0; });
    });
    return missing;
}

// "2 x (4 + STR/5)": two blows, each of which grows with the stat by which the ability goes.
std::string blows(const HitWords& words, ScalingStat by) {
    constexpr std::string_view GROWTH[] = {"STR/5", "INT/5", "SPD/5", "LCK/5", "(SPD + LCK)/6"};
    const std::string one = fmt::format("{} + {}", words.base, GROWTH[static_cast<std::size_t>(by)]);
    if (words.per_bleed_stack) return one + " for each open wound";
    return words.hits > 1 ? fmt::format("{} x ({})", words.hits, one) : one;
}

// Whether a fight lists it under Magic or under Skills, what it costs, and what it takes before the target's defence.
std::string in_numbers(const AbilitySpec& spec) {
    const AbilityWording& does = spec.wording;
    std::vector<std::string> numbers{spec.kind == "spell" ? "Spell" : "Skill",
                                     fmt::format("{} MP", spec.resource_cost)};
    if (spec.cast_time > 0)
        numbers.push_back(fmt::format("charges {} turn{}", spec.cast_time, spec.cast_time == 1 ? "" : "s"));
    std::vector<std::string> damage;
    for (const auto& roll : {does.rolls.low, does.rolls.high, does.rolls.jackpot}) {
        if (roll) damage.push_back(blows(*roll, does.scaling));
    }
    if (damage.empty() && does.damage.base > 0) damage.push_back(blows(does.damage, does.scaling));
    if (!damage.empty()) numbers.push_back("damage " + join(damage, " or "));
    if (spec.base_heal_value > 0 && damage.empty()) numbers.push_back(fmt::format("heals {}", spec.base_heal_value));
    return spec.passive ? "" : join(numbers, ", ");
}

// What the ability does, in words and in numbers, and then what each status means that it names.
std::vector<std::string> description_of(const SkillTreeNode& node) {
    const SkilltreeCatalogPtr catalogue = load_skilltree_catalog();
    const auto spec = std::ranges::find(catalogue->abilities, node.id, &AbilitySpec::id);
    if (spec == catalogue->abilities.end()) return {};
    std::vector<std::string> paragraphs{std::string(trim(spec->description)), in_numbers(*spec)};
    for (const AppliedStatus& named : spec->wording.statuses) {
        for (const auto& [key, status] : catalogue->statuses) {
            if (canonical_status_name(status.name) != canonical_status_name(named.name)) continue;
            paragraphs.push_back(fmt::format("{}: {}", status.name, status.description));
        }
    }
    return paragraphs;
}

} // namespace

StarDetails::StarDetails(const Constellation& sky, const Outlook& outlook, const Typefaces& type, int width)
    : small_(type.small), width_(width), box_top_(2 * MARGIN) {
    const SkillTreeNode& node = sky.stars[outlook.selected].node;
    const std::int64_t rank = outlook.ranks[node.id];

    const std::vector<std::string> missing = missing_skills(sky, node, outlook.ranks);
    add_line(type.menu, fmt::format("Selected: {} [{}/{}]", node.base_name, rank, node.max_ranks), {230, 236, 255}, 2);
    add_list("Requirements", {node.requirements.empty() ? "No requirements" : node.requirements}, {210, 210, 210});
    add_list("Prereq skills", node.prerequisite_names, {196, 216, 246});
    if (rank < node.max_ranks) add_list("Missing skills", missing, {235, 178, 178});
    add_state(node, outlook, missing);
    add_line(small_, "Mouse hover targets node. Left-click spends SP on hovered node.", {170, 195, 230}, 4);
    for (const std::string& paragraph : description_of(node)) {
        if (paragraph.empty()) continue;
        const std::vector<std::string> lines = wrap_words(small_, paragraph, width - 2 - 2 * MARGIN);
        description_.insert(description_.end(), lines.begin(), lines.end());
    }
}

void StarDetails::add_line(const Font& font, std::string_view text, Rgb colour, int gap) {
    lines_.push_back({ellipsize(font, text, width_), &font, colour, box_top_});
    box_top_ += font.line_step() + gap;
}

void StarDetails::add_list(std::string_view title, const std::vector<std::string>& entries, Rgb colour) {
    constexpr std::size_t MOST_LINES = 4;
    if (entries.empty()) return;
    const std::vector<std::string> lines =
        wrap_words(small_, fmt::format("{}: {}", title, join(entries, ", ")), width_ - MARGIN);
    for (std::size_t i = 0; i < std::min(lines.size(), MOST_LINES); ++i) add_line(small_, lines[i], colour, 1);
    if (lines.size() > MOST_LINES) add_line(small_, "...", {170, 190, 220}, 1);
}

void StarDetails::add_state(const SkillTreeNode& node, const Outlook& outlook, std::vector<std::string> missing) {
    constexpr std::size_t MOST_NAMES = 3;
    constexpr Rgb LOCKED{235, 170, 170};
    const auto say = [this](const std::string& text, Rgb colour) { add_line(small_, text, colour, 2); };
    const std::int64_t rank = outlook.ranks[node.id], cost = price_of(node, rank);
    const PrerequisiteCheck check = prerequisites_met(node, outlook.ranks);

    if (rank >= node.max_ranks) return say("Node is max rank.", {170, 230, 170});
    if (check.met) {
        return say(fmt::format("Press Enter/Space to spend {} SP.", cost),
                   outlook.points >= cost ? Rgb{190, 230, 255} : Rgb{235, 190, 150});
    }
    if (missing.empty()) return say("Locked: " + check.reason, LOCKED);
    const std::string more = missing.size() > MOST_NAMES ? fmt::format(" +{} more", missing.size() - MOST_NAMES) : "";
    missing.resize(std::min(missing.size(), MOST_NAMES));
    say("Locked: missing " + join(missing, ", ") + more, LOCKED);
}

int StarDetails::step() const { return small_.line_step() + 1; }

int StarDetails::least_height() const {
    const int rows = std::min(int(description_.size()), LEAST_ROWS);
    return box_top_ + std::max(LEAST_BOX, rows * step() + 2 * BOX_PADDING) + MARGIN;
}

// When not all rows of the description fit, the hint takes the last one.
int StarDetails::description_rows(int height) const {
    const int rows = (height - box_top_ - MARGIN - 2 * BOX_PADDING) / step(), lines = int(description_.size());
    return lines <= std::max(1, rows) ? lines : std::max(1, rows - 1);
}

int StarDetails::last_scroll(int height) const { return int(description_.size()) - description_rows(height); }

void StarDetails::draw(Canvas& canvas, const Rect& room, int scroll) const {
    canvas.fill({room.x, room.y + MARGIN, room.w, 1}, WHITE);
    for (const Line& line : lines_) menu::write(canvas, *line.font, line.text, {room.x, room.y + line.y}, line.colour);
    if (description_.empty()) return;

    const Rect box{room.x, room.y + box_top_, room.w - 2, std::max(LEAST_BOX, room.h - box_top_ - MARGIN)};
    canvas.fill_round(box, {20, 28, 44}, 8);
    canvas.frame(box, {78, 104, 150}, 1, 8);
    const int rows = description_rows(room.h), total = int(description_.size());
    for (int row = 0; row < rows && scroll + row < total; ++row) {
        menu::write(canvas, small_, description_[std::size_t(scroll + row)],
                    {box.x + MARGIN, box.y + BOX_PADDING + row * step()}, {220, 220, 220});
    }
    if (rows == total) return;
    menu::write(canvas, small_, fmt::format("{}-{}/{}  PgUp/PgDn or Wheel", scroll + 1, scroll + rows, total),
                {box.x + MARGIN, box.bottom() - small_.line_step() - 2}, {170, 190, 220});
}

} // namespace qm
