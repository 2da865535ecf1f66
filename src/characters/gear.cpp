/*
 * Turns gear slots into names and back, and finds which vanity slot a loosely written name means.
 * Exact names share one table indexed by the slot's number, so that both directions agree. Vanity
 * names go through `underscored` first and are then looked up in a second table of aliases. The
 * `Gear` method at the end compares two slots to tell whether the weapon in hand and the one on
 * show are the same item.
 */
#include "characters/gear.h"

#include <algorithm>

#include "base/words.h"

namespace qm {
namespace {

// In the order of GearSlot.
constexpr std::array<std::string_view, GEAR_SLOT_COUNT> NAMES{
    "weapon",      "offhand",       "helmet",         "chest",      "gloves",      "legs",
    "boots",       "lantern",       "accessory1",     "accessory2", "vanity_head", "vanity_body",
    "vanity_legs", "vanity_weapon", "vanity_offhand", "vanity_cape"};

struct VanityNames {
    GearSlot slot;
    std::array<std::string_view, 6> names;
};
constexpr VanityNames VANITY_NAMES[] = {
    {GearSlot::vanity_head, {"head", "vanity_head", "head_vanity", "vhead"}},
    {GearSlot::vanity_body, {"body", "torso", "vanity_body", "body_vanity", "vbody"}},
    {GearSlot::vanity_legs, {"legs_vanity", "vanity_legs", "vlegs"}},
    {GearSlot::vanity_cape, {"cape", "cloak", "back", "vanity_cape", "cape_vanity"}},
    {GearSlot::vanity_weapon, {"weapon_vanity", "vanity_weapon", "weapon_cosmetic", "cosmetic_weapon", "vweapon"}},
    {GearSlot::vanity_offhand,
     {"offhand_vanity", "shield_vanity", "vanity_offhand", "offhand_cosmetic", "cosmetic_offhand", "voffhand"}},
};

} // namespace

std::string_view gear_slot_name(GearSlot slot) { return NAMES[static_cast<std::size_t>(slot)]; }

std::optional<GearSlot> gear_slot_named(std::string_view name) {
    const auto* place = std::find(NAMES.begin(), NAMES.end(), name);
    if (place == NAMES.end()) return std::nullopt;
    // The position in NAMES is the enum's value: "helmet" stands at index 2, which is
    // GearSlot::helmet.
    return static_cast<GearSlot>(place - NAMES.begin());
}

std::optional<GearSlot> canonical_vanity_slot(std::string_view name) {
    const std::string key = underscored(name);
    // Rows with fewer than six names are filled up with empty ones, so an empty key would match
    // the first row and give vanity_head.
    if (key.empty()) return std::nullopt;
    for (const VanityNames& row : VANITY_NAMES) {
        if (std::find(row.names.begin(), row.names.end(), key) != row.names.end()) return row.slot;
    }
    return std::nullopt;
}

bool Gear::weapon_is_vanity_weapon() const {
    const auto& in_hand = (*this)[GearSlot::weapon];
    const auto& shown = (*this)[GearSlot::vanity_weapon];
    // Two empty slots don't count as the same weapon: both must hold something.
    return in_hand && shown && items_equivalent(*in_hand, *shown);
}

} // namespace qm
