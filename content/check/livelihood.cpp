#include <algorithm>
#include <map>

#include "check/world.h"
#include "model/item_catalogue.h"
#include "rules/gathering.h"
#include "rules/professions.h"
#include "rules/recipes.h"

namespace check {
namespace {

// In halves of a gold piece, since shops pay half the price.
using Costs = std::map<std::string, long, std::less<>>;

long earned_by(std::string_view item) {
    const qm::Item* known = qm::catalogue_item(item);
    return known ? 2 * (known->price / 2) : 0;
}

// What a shop pays for all that a recipe gives.
long earned_by(const qm::Recipe& recipe) {
    long sum = earned_by(recipe.item);
    for (const auto& [item, quantity] : recipe.byproducts) sum += earned_by(item) * quantity;
    return sum;
}

// And for what goes into it; of alternatives the dearest.
long given_up_for(const qm::Recipe& recipe) {
    long sum = 0;
    for (const qm::Ingredient& need : recipe.ingredients) {
        long most = 0;
        for (const std::string& name : need.names) most = std::max(most, earned_by(name));
        sum += most * need.quantity;
    }
    return sum;
}

// What the materials cost at least. Nothing when one of them can't be had for gold.
std::optional<long> cost_of(const qm::Recipe& recipe, const Costs& costs) {
    long sum = 0;
    for (const qm::Ingredient& need : recipe.ingredients) {
        std::optional<long> least;
        for (const std::string& name : need.names)
            if (const auto known = costs.find(name); known != costs.end())
                least = std::min(least.value_or(known->second), known->second);
        if (!least) return std::nullopt;
        sum += *least * need.quantity;
    }
    return sum;
}

bool is_covered(const qm::Recipe& recipe, const std::set<std::string, std::less<>>& had) {
    return std::ranges::all_of(recipe.ingredients, [&](const qm::Ingredient& need) {
        return std::ranges::any_of(need.names, [&](const std::string& name) { return had.contains(name); });
    });
}

// What a beginner can have without leaving the town and the first road: bought, gathered, or made of such things.
std::set<std::string, std::less<>> had_by_beginners(const World& world) {
    std::set<std::string, std::less<>> had;
    for (const Person& person : world.people()) had.insert(person.wares.begin(), person.wares.end());
    for (const char* nearby : {"wendlemoor", "route1"})
        for (const auto& [x, y, cell] : world.map(nearby)->document.interactive())
            if (const qm::NodeCell* node = cell.node()) {
                const qm::Practice* practice = qm::practice_of(node->skill);
                if (!practice || !practice->gathers()) continue;
                const qm::Yield yield = qm::yield_of(*node, *practice);
                if (yield.least_level <= 1) had.insert(yield.item);
            }
    for (std::size_t before = 0; before != had.size();) {
        before = had.size();
        for (const std::string_view profession : qm::SKILLS)
            for (const qm::Recipe& recipe : qm::recipes_of(profession))
                if (qm::level_range_of(recipe).low <= 1 && is_covered(recipe, had)) {
                    had.insert(recipe.item);
                    for (const auto& [item, quantity] : recipe.byproducts) had.insert(item);
                }
    }
    return had;
}

// Whether somebody who has only just begun can do any of it. Whoever has begun gets further by doing it again.
bool is_for_beginners(std::string_view profession, const World& world, const std::set<std::string, std::less<>>& had) {
    const qm::Practice& practice = *qm::practice_of(profession);
    if (practice.gathers()) {
        for (const auto& [id, map] : world.maps())
            for (const auto& [x, y, cell] : map.document.interactive())
                if (const qm::NodeCell* node = cell.node();
                    node && qm::practice_of(node->skill) == &practice && qm::yield_of(*node, practice).least_level <= 1)
                    return true;
        return false;
    }
    return std::ranges::any_of(qm::recipes_of(profession), [&](const qm::Recipe& recipe) {
        return qm::level_range_of(recipe).low <= 1 && is_covered(recipe, had);
    });
}

} // namespace

void check_trade(const World& world, Report& report) {
    for (const char* profession : {"Smithing", "Crafting", "Cooking"})
        for (const qm::Recipe& recipe : qm::recipes_of(profession)) {
            const qm::Item* made = qm::catalogue_item(recipe.item);
            if (!made || made->type != "equipment") continue;
            if (made->name == "Arcane Lantern") continue; // the ring in it is worth more
            if (earned_by(recipe) <= given_up_for(recipe))
                report.add("whoever makes ", recipe.item, " gets no more for it than for what goes in");
        }
    Costs costs;
    for (const Person& person : world.people())
        for (const std::string& ware : person.wares)
            if (const qm::Item* item = qm::catalogue_item(ware)) costs[ware] = 2 * item->price;
    std::set<std::string> told;
    for (bool cheaper = true; cheaper;) {
        cheaper = false;
        for (const char* profession : {"Smithing", "Crafting", "Cooking"})
            for (const qm::Recipe& recipe : qm::recipes_of(profession)) {
                const std::optional<long> cost = cost_of(recipe, costs);
                if (!cost) continue;
                if (earned_by(recipe) > *cost && told.insert(recipe.item).second)
                    report.add("whoever buys the materials of ", recipe.item, " and sells it makes gold from nothing");
                const auto [known, is_new] = costs.try_emplace(recipe.item, *cost);
                if (!is_new && *cost >= known->second) continue;
                known->second = *cost;
                cheaper = told.size() < 100; // else it could go on for ever
            }
    }
}

void check_gathering(const World& world, Report& report) {
    constexpr double SWING_S = 2, TOO_LONG_S = 10; // for one piece, on the average
    for (const auto& [id, map] : world.maps())
        for (const auto& [x, y, cell] : map.document.interactive()) {
            const qm::NodeCell* node = cell.node();
            const qm::Practice* practice = node ? qm::practice_of(node->skill) : nullptr;
            if (!practice || !practice->gathers()) continue;
            const qm::Yield yield = qm::yield_of(*node, *practice);
            const double chance = qm::success_chance(yield.least_level, yield.difficulty);
            const double wait_s = SWING_S / chance + (1 / chance - 1) * double(node->failure_ms) / 1000;
            if (wait_s > TOO_LONG_S)
                report.add(id, Point{int(x), int(y)}, " gives ", yield.item, " only after a long wait");
            if (qm::gathered_by(yield.item) != practice->name)
                report.add("nobody is told that ", yield.item, " comes from ", practice->name);
        }
}

void check_professions(const World& world, Report& report) {
    std::set<std::string, std::less<>> had = things_found(world);
    std::set<std::string_view> begun;
    for (std::size_t before = 1; before != begun.size();) {
        before = begun.size();
        for (const std::string_view profession : qm::SKILLS) {
            if (begun.contains(profession) || !is_for_beginners(profession, world, had)) continue;
            begun.insert(profession);
        }
        for (const std::string_view profession : begun)
            for (const qm::Recipe& recipe : qm::recipes_of(profession)) {
                had.insert(recipe.item);
                for (const auto& [item, quantity] : recipe.byproducts) had.insert(item);
            }
    }
    for (const std::string_view profession : qm::SKILLS)
        if (!begun.contains(profession)) report.add("nobody can begin with ", profession);

    constexpr std::ptrdiff_t FIRST_THINGS = 3;
    const std::set<std::string, std::less<>> nearby = had_by_beginners(world);
    for (const std::string_view profession : {"Smithing", "Crafting", "Cooking"}) {
        std::set<std::string_view> made;
        for (const qm::Recipe& recipe : qm::recipes_of(profession))
            if (qm::level_range_of(recipe).low <= 1 && is_covered(recipe, nearby)) made.insert(recipe.item);
        if (std::ssize(made) < FIRST_THINGS)
            report.add("a beginner finds nearby what ", std::to_string(made.size()), " things of ", profession, " need");
    }
}

} // namespace check
