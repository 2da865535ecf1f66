// What would change if a character wore an item, told before he does.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "characters/player.h"
#include "characters/surroundings.h"

namespace qm {

struct GearComparison {
    struct Row {
        std::string stat;
        std::int64_t offered, current;
    };

    GearSlot slot;
    std::string displaced;                // the name of what he would take off; empty when nothing
    std::int64_t set_pieces = 0;          // of the item's set, that he would wear then
    std::vector<std::string> broken_sets; // complete now, and no longer then
    // The usual stats first. What whole sets give isn't among it, and a slot that only shows has none.
    std::vector<Row> rows;
};

// What would change if the player wore the item; nothing when it can't be worn.
std::optional<GearComparison> compare_gear(const Player& player, const Item& item, const PaperDoll* paper_doll);

} // namespace qm
