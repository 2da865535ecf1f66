/*
 * Remembers how touched doors stand, up to a limit, and tells the players on a map when one
 * changes. `set` finds the door through `touch`, notes an opening, turns away whoever shuts it too
 * early, and otherwise stores and broadcasts the new state. `describe` and `is_open` read the same
 * lists through `on_map`.
 */
#include "server/realm/doors.h"

#include <algorithm>

namespace qm {
namespace {

json::object door_state(std::string_view map_key, const Doors::Door& door) {
    return {{"type", "door_state"}, {"map", map_key}, {"x", door.tile.x}, {"y", door.tile.y}, {"open", door.open}};
}

} // namespace

void Doors::Touched::note_opening(const std::string& player, Tick now) {
    // Somebody who opens twice in a row only renews his own entry. After A, B and A again the
    // entries are A and B, so B's opening still counts against A.
    if (openings[0].player != player) openings[1] = openings[0];
    openings[0] = {player, now};
}

bool Doors::Touched::is_held_open_against(const std::string& player, Tick now) const {
    return std::ranges::any_of(openings, [&](const Opening& one) {
        return one.when != Tick{} && one.player != player && now - one.when < TIME_TO_WALK_IN;
    });
}

// nullptr: there is no room for another one.
Doors::Touched* Doors::touch(std::string_view map_key, const Door& door) {
    const auto map = doors_.find(std::string(map_key));
    if (map != doors_.end()) {
        const auto known = std::ranges::find(map->second, door.tile, &Door::tile);
        if (known != map->second.end()) return &*known;
    }
    if (count_ >= MOST) return nullptr;
    ++count_;
    // A new entry starts with the opposite of what is asked for, so that `set` sees a change and
    // broadcasts it.
    return &doors_[std::string(map_key)].emplace_back(Touched{{door.tile, !door.open}, {}});
}

void Doors::set(std::string_view map_key, const Door& door, const std::string& player, Tick now) {
    Touched* known = touch(map_key, door);
    // Without room the change is still broadcast but not remembered, so `describe` and `is_open`
    // won't know of it.
    if (!known) return outbox_.broadcast_to_map(map_key, door_state(map_key, door));
    if (door.open) known->note_opening(player, now);
    if (!door.open && known->is_held_open_against(player, now)) {
        outbox_.send_to(player, door_state(map_key, *known));
        return;
    }
    // What changes nothing is no news. It would shut the door before somebody who has opened it, but whom the server
    // hasn't heard yet.
    if (std::exchange(known->open, door.open) != door.open) {
        outbox_.broadcast_to_map(map_key, door_state(map_key, *known));
    }
}

void Doors::describe(const PlayerRecord& player) const {
    for (const Door& door : on_map(player.map_key()))
        outbox_.send_to(player.name(), door_state(player.map_key(), door));
}

const std::vector<Doors::Touched>& Doors::on_map(std::string_view map_key) const {
    static const std::vector<Touched> none;
    const auto map = doors_.find(std::string(map_key));
    return map == doors_.end() ? none : map->second;
}

std::optional<bool> Doors::is_open(std::string_view map_key, const MapGround& ground, Tile tile) const {
    const std::optional<bool> at_first = ground.door(tile);
    if (!at_first) return std::nullopt;
    // What somebody did to the door outranks the map, but a touched tile without a door still
    // gives nothing.
    const std::vector<Touched>& touched = on_map(map_key);
    const auto door = std::ranges::find(touched, tile, &Door::tile);
    return door == touched.end() ? at_first : door->open;
}

} // namespace qm
