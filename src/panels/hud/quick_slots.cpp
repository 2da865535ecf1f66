/*
 * Chooses what the quick slots hold, and remembers items by name rather than by their place in the
 * bag. `follow` renews the names; a slot is turned into a place when somebody asks for it, so the
 * answer is right even after the bag has shifted. Spells are picked afresh from the player's list,
 * with nothing remembered.
 */
#include "panels/hud/quick_slots.h"

#include <algorithm>

#include "base/text.h"
#include "model/item_kinds.h"
#include "rules/field_spells.h"

namespace qm {
namespace {

// In a hurry one wants hit points, then mana.
int urgency_of(const Item& item) {
    const std::string type = lower(item.type);
    return type == "healing" || type == "consumable" ? 0 : type == "mana" ? 1 : 2;
}

} // namespace

std::vector<std::size_t> quick_items(const Player& player) {
    std::vector<std::size_t> places;
    const std::vector<StackedItem>& bag = player.inventory.stacks;
    for (std::size_t place = 0; place < bag.size(); ++place) {
        const Item& item = bag[place].item;
        // A slip of the finger must not cost him his skills, or what only the fallen need.
        if (item.type == "skill_respec" || item.type == "revive") continue;
        if (inv_category(item) == ItemCategory::consumables) places.push_back(place);
    }
    std::ranges::stable_sort(places, {}, [&](std::size_t place) { return urgency_of(bag[place].item); });
    // The smaller of the two, because resizing a short list to 3 would pad it with place 0, a real
    // place in the bag.
    places.resize(std::min(places.size(), QUICK_SLOTS));
    return places;
}

void QuickShelf::follow(const Player& player, Tick now) {
    constexpr auto STAYS_EMPTY = 1500ms;
    const std::vector<StackedItem>& bag = player.inventory.stacks;
    const bool has_gap = std::ranges::any_of(names_, [&](const std::string& name) { return !place_of(player, name); });
    // Set when a gap is first seen: one seen at 10.0 s closes at 11.5 s, and a second gap
    // meanwhile does not prolong the wait. Without a gap the names are renewed in each call.
    if (has_gap && !closes_) closes_ = now + STAYS_EMPTY;
    if (has_gap && now < *closes_) return;
    closes_.reset();
    names_.clear();
    for (const std::size_t place : quick_items(player)) names_.push_back(bag[place].item.name);
}

std::optional<std::size_t> QuickShelf::place_in_bag(const Player& player, std::size_t slot) const {
    return slot < names_.size() ? place_of(player, names_[slot]) : std::nullopt;
}

std::optional<std::size_t> QuickShelf::place_of(const Player& player, std::string_view name) {
    const std::vector<StackedItem>& bag = player.inventory.stacks;
    const auto stack = std::ranges::find_if(bag, [name](const StackedItem& one) { return one.item.name == name; });
    return stack == bag.end() ? std::nullopt : std::optional(std::size_t(stack - bag.begin()));
}

std::vector<AbilityPtr> quick_spells(const Player& player) {
    std::vector<AbilityPtr> spells;
    for (const AbilityPtr& spell : player.magic) {
        if (spells.size() < QUICK_SLOTS && spell_ok_outside(*spell)) spells.push_back(spell);
    }
    return spells;
}

} // namespace qm
