// What the tests of gathering and of crafting share.
#pragma once

#include <gmock/gmock.h>

#include "model/item_catalogue.h"
#include "play/play.h"
#include "tools/playground.h"
#include "world/world.h"

namespace qm {

// For `Playground::join`.
inline auto carrying(Tally items) {
    return [items = std::move(items)](Player& player) {
        for (const auto& [name, count] : items) player.inventory.add(*catalogue_item(name), count);
    };
}

inline std::int64_t count_of(Guest& guest, std::string_view item) {
    const std::vector<StackedItem>& stacks = guest.me().inventory.stacks;
    const auto found = std::ranges::find_if(stacks, [&](const StackedItem& one) { return one.item.name == item; });
    return found == stacks.end() ? 0 : found->quantity;
}

inline std::int64_t xp_of(Guest& guest, const std::string& skill) { return guest.me().professions.at(skill).xp; }

// His next roll succeeds or fails, however hard the work is.
inline void load_dice(Guest& guest, bool succeeds) {
    std::uint64_t seed = 0;
    while (succeeds ? Random(seed).unit() >= 0.3 : Random(seed).unit() < 0.98) ++seed;
    guest.play().around.random = Random(seed);
}

// Puts him before the first node of this skill on the map that he can reach, and says where it is.
inline Tile go_to_node(Guest& guest, std::string_view map, std::string_view skill) {
    const World& world = guest.play().world;
    if (world.map().id() != MapId(map)) guest.go_to(map, {10, 9});
    for (const auto& [x, y, cell] : world.map().document().interactive()) {
        if (!cell.node() || cell.node()->skill != skill) continue;
        for (const auto& [side, facing] :
             {std::pair(Direction::left, Direction::right), {Direction::down, Direction::up}}) {
            const Tile node{x, y}, beside = next_tile(node, side);
            if (world.ground().blocked(beside)) continue;
            guest.go_to(map, beside, facing);
            return node;
        }
    }
    throw std::runtime_error("there is no such node");
}

} // namespace qm
