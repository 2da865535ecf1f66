// What lies in the slots of the bottom bar. They fill themselves: from the bag with what heals, then with what gives
// mana, then with the rest; and from the beginning of the spells.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "characters/player.h"

namespace qm {

inline constexpr std::size_t QUICK_SLOTS = 3; // of each kind

// Places in the player's bag, good until the bag changes.
std::vector<std::size_t> quick_items(const Player& player);
std::vector<AbilityPtr> quick_spells(const Player& player);

// The items as they lie in their slots. What has been used up leaves its slot empty for a moment, so that whoever
// presses its key once more drinks nothing else.
class QuickShelf {
public:
    void follow(const Player& player, Tick now);
    std::optional<std::size_t> place_in_bag(const Player& player, std::size_t slot) const;

private:
    static std::optional<std::size_t> place_of(const Player& player, std::string_view name);

    std::vector<std::string> names_;
    std::optional<Tick> closes_; // the gap that something used up has left
};

} // namespace qm
