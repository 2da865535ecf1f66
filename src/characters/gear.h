// Where things are worn: ten slots that count towards the stats, and six that only show.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string_view>

#include "model/item.h"

namespace qm {

enum class GearSlot {
    weapon,
    offhand,
    helmet,
    chest,
    gloves,
    legs,
    boots,
    lantern,
    accessory1,
    accessory2,
    vanity_head,
    vanity_body,
    vanity_legs,
    vanity_weapon,
    vanity_offhand,
    vanity_cape,
};
inline constexpr std::size_t GEAR_SLOT_COUNT = 16;
inline constexpr std::size_t GAMEPLAY_SLOT_COUNT = 10;

std::string_view gear_slot_name(GearSlot slot);
std::optional<GearSlot> gear_slot_named(std::string_view name);
constexpr bool is_vanity(GearSlot slot) { return static_cast<std::size_t>(slot) >= GAMEPLAY_SLOT_COUNT; }

// "cloak", "back" and "Vanity Cape" all mean vanity_cape. The bare names of gameplay slots mean none.
std::optional<GearSlot> canonical_vanity_slot(std::string_view name);

class Gear {
public:
    std::optional<Item>& operator[](GearSlot slot) { return items_[static_cast<std::size_t>(slot)]; }
    const std::optional<Item>& operator[](GearSlot slot) const { return items_[static_cast<std::size_t>(slot)]; }

    // The vanity weapon is also the weapon in hand, as long as no other one is. Then there is one item, not two.
    bool weapon_is_vanity_weapon() const;

    bool operator==(const Gear&) const = default;

private:
    std::array<std::optional<Item>, GEAR_SLOT_COUNT> items_;
};

} // namespace qm
