/*
 * Builds the list of a skill's recipes once, sorted by level range with a header row before each
 * range, then marks and describes those rows for a player. The choice is an index into the rows
 * that rests on a recipe whenever there are any, and the list of a default constructor stays
 * empty. Verdicts start as lacking materials, so judge has to run before label and card can speak
 * for a player, and again when his level or stacks change.
 */
#include "panels/professions/recipe_list.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "characters/work.h"
#include "model/item_catalogue.h"

namespace qm {
namespace {

using Lines = std::vector<std::string>;

// A heading without anything under it is left out.
void add_section(Lines& lines, std::string_view heading, const Lines& entries) {
    if (entries.empty()) return;
    lines.emplace_back(heading);
    lines.insert(lines.end(), entries.begin(), entries.end());
}

// One line for each bonus: 5 becomes "+5" before its key and -2 stays "-2". The sign is taken from
// the first character of the joined text, so a list gets one plus in front of all its values.
Lines stats_of(const Item& item) {
    Lines stats;
    for (const auto& bonus : item.bonus) {
        Lines values; // what a potion cures is a list
        const json::array* list = bonus.value().if_array();
        for (const json::value& value : list ? *list : json::array(1, bonus.value())) {
            values.push_back(as_text(value).value_or(""));
        }
        const std::string amount = join(values, ", ");
        stats.push_back(fmt::format("{}{} {}", amount.starts_with('-') ? "" : "+", amount, std::string(bonus.key())));
    }
    return stats;
}

} // namespace

RecipeList::RecipeList(std::string_view skill) : skill_(skill) {
    std::vector<Row> recipes;
    for (const Recipe& recipe : recipes_of(skill)) recipes.push_back({&recipe, level_range_of(recipe)});
    // Recipes of equal range keep the order of recipes_of. Ranges 1-5, 1-5 and 6-10 give header,
    // recipe, recipe, header, recipe: sorting first is what lets a comparison with the last row
    // alone find where a header is due.
    std::stable_sort(recipes.begin(), recipes.end(), [](const Row& a, const Row& b) {
        return std::pair(a.levels.low, a.levels.high) < std::pair(b.levels.low, b.levels.high);
    });
    for (const Row& row : recipes) {
        if (rows_.empty() || rows_.back().levels != row.levels) rows_.push_back({nullptr, row.levels});
        rows_.push_back(row);
    }
    // Row 0 is a header, so this moves the choice to row 1.
    step(1);
}

bool RecipeList::judge(const Player& player) {
    const std::int64_t level = profession_level(player, skill_);
    bool changed = false;
    for (Row& row : rows_) {
        if (!row.recipe) continue;
        // Level comes before materials, so a recipe that is too hard says so even when everything
        // for it is in the bag.
        const Verdict verdict = level < row.levels.low                                ? Verdict::level_too_low
                                : has_materials(player.inventory.stacks, *row.recipe) ? Verdict::craftable
                                                                                      : Verdict::lacks_materials;
        // The new verdict is stored before the comparison, and the loop runs on after the first
        // change, so every recipe is up to date on return.
        if (std::exchange(row.verdict, verdict) != verdict) changed = true;
    }
    return changed;
}

void RecipeList::step(int way) {
    if (rows_.empty()) return;
    do {
        // Going up from row 1 passes the header at 0, then -1 wraps to the last row. The loop ends
        // because every header has a recipe after it.
        chosen_ = floor_mod(chosen_ + way, int(rows_.size()));
    } while (!rows_[std::size_t(chosen_)].recipe);
}

// The first row is a header and the last one is none, so a recipe is never further than one row from the target.
void RecipeList::jump(int by) {
    if (rows_.empty() || by == 0) return;
    chosen_ = std::clamp(chosen_ + by, 1, int(rows_.size()) - 1);
    // In header, recipe, recipe, header, recipe, a jump of 2 from row 1 hits the header at 3 and
    // moves on to 4. It steps the way of the jump, so it cannot wrap.
    if (!rows_[std::size_t(chosen_)].recipe) step(by > 0 ? 1 : -1);
}

std::string RecipeList::label(const Row& row) const {
    const auto [low, high] = row.levels;
    if (!row.recipe)
        return fmt::format("{} Lv {}{}", skill_, low, high >= LevelRange::OPEN ? "+" : fmt::format("-{}", high));
    if (row.verdict == Verdict::level_too_low) return fmt::format("{} (lvl {}+)", row.recipe->item, low);
    return row.recipe->item;
}

// Takes a recipe's row, not a header's. An item that the catalogue lacks still gets a card, with
// the recipe's own rarity and without slot, level and stats.
std::vector<std::string> RecipeList::card(const Row& row, const Player& player) const {
    const Recipe& recipe = *row.recipe;
    const Item* item = catalogue_item(recipe.item);
    Lines lines{fmt::format("{} [{}]", recipe.item, title_case(item ? item->rarity : recipe.rarity))};
    if (item) {
        lines.push_back("SLOT: " + capitalize(item->slot.empty() ? item->type : item->slot));
        lines.push_back(fmt::format("LEVEL REQ: {}", item->level_req));
    }
    if (row.levels.low > 1) lines.push_back(fmt::format("{} LVL REQ: {}+", upper(skill_), row.levels.low));
    if (item) add_section(lines, "STATS:", stats_of(*item));
    lines.push_back(fmt::format("CRAFT: {} XP - Diff {}", recipe.xp, format_difficulty(recipe)));

    Lines needed, missing, byproducts;
    for (const Ingredient& ingredient : recipe.ingredients) {
        const std::string names = join(ingredient.names, " or ");
        needed.push_back(fmt::format("- {}x {}", ingredient.quantity, names));
        const std::int64_t gap = shortfall(player.inventory.stacks, ingredient);
        if (gap > 0) missing.push_back(fmt::format("- {}x {} missing", gap, names));
    }
    for (const auto& [name, quantity] : recipe.byproducts)
        byproducts.push_back(fmt::format("- {}x {}", quantity, name));
    add_section(lines, "Requires:", needed);
    add_section(lines, "Byproducts:", byproducts);
    add_section(lines, "Missing:", missing);
    // This relies on the last judge, while the gaps above are counted afresh from the stacks.
    if (row.verdict == Verdict::craftable) lines.emplace_back("Ready to craft");
    return lines;
}

} // namespace qm
