// What a node of the map gives and what it asks: a season, a tool, a master nearby, a level.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>

#include "model/item.h"
#include "model/map_document.h"

namespace qm {

// How one of the seven professions is practised.
struct Practice {
    // What a node gives that doesn't say so itself. The professions that work at a station have no item.
    struct Usual {
        std::string_view item{};
        std::int64_t xp = 0;
        double difficulty = 0;
    };
    // Something that the player can't do without, if it has a label.
    struct Need {
        std::string_view label{};
        std::array<std::string_view, 3> words{};
    };

    std::string_view name;
    Usual usual;
    Need tool;              // by a part of its name, or by a tag
    Need master;            // by his role
    std::string_view swung; // what the figure holds meanwhile

    bool gathers() const { return !usual.item.empty(); }
    bool is_tool(const Item& item) const;
    bool is_master(std::string_view role) const;
};
// How far away a master may be, in steps from the player.
inline constexpr std::int64_t MASTERS_REACH = 6;
// Nobody keeps the others from a node for longer than this, whatever his client says. A swing takes two seconds.
inline constexpr std::chrono::milliseconds LONGEST_WORK{5'000};

// How a skill, in any letter case, is practised; nullptr for what is no profession.
const Practice* practice_of(std::string_view skill);

// The profession that gathers the item, as in SKILLS; empty for what grows nowhere.
std::string_view gathered_by(std::string_view item);

// Why the node gives nothing in this season; empty when it does. A season that nobody knows is winter.
std::string season_refusal(const NodeCell& node, std::string_view season);

// What there is to win at a node.
struct Yield {
    std::string skill; // as in SKILLS
    std::string item, rarity;
    std::int64_t xp = 0;
    double difficulty = 0;
    std::int64_t least_level = 1;

    // A failure teaches something too.
    std::int64_t xp_of_failure() const;
};
Yield yield_of(const NodeCell& node, const Practice& practice);

// The catalogue's item of that name, else a plain material.
Item profession_reward_item(std::string_view name, std::string_view rarity);

// The row of its profession's icons that a node shows.
std::int64_t icon_row_of(const NodeCell& node);

} // namespace qm
