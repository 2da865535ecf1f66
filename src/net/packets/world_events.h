#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

#include "base/clock.h"
#include "battle/fight_end.h"
#include "net/picture/place.h"
#include "net/picture/world_mirror.h"

namespace qm {

// One tile further, as the server accepted it. Packets can be joined on their way, so `to` may lie several tiles from
// the one before.
struct WalkedStep {
    Tile to;
    Direction facing = Direction::down;
    Tick heard;
    bool driven = false; // by the server, after a leader: walk it at once, without a buffer
};

enum class Arrival {
    teleport,    // by pad, by staff, or because the season changes the maps
    respawn,     // after a defeat, at the inn
    with_leader, // who went through a door
};

// What the world on the screen hears of the server. The network client has read and checked the packet by then, and
// written what it says into the Player or the WorldMirror, where the world finds all of it at any time. The calls come
// between two frames, one after the other.
//
// The tile on which somebody stands belongs to the world while one is bound: it moves him over the map, tile by tile.
// The network client writes tile and map itself only where `placed` says so. The season's "_winter" map is the world's
// own affair: here a map always has its plain name.
class WorldEvents {
public:
    virtual ~WorldEvents() = default;

    // Somebody whom this client doesn't steer walks on. Only `driven` steps can be the local player's.
    virtual void walk(const PlayerPtr& player, const WalkedStep& step) = 0;
    // The player stands where his `map`, `x`, `y` and `direction` say, at once. Forget the steps he was on, and those
    // waiting.
    virtual void placed(const PlayerPtr& player) = 0;
    // Shows the map, for the local player will stand there; `placed` follows. False when it can't be loaded: then all
    // stays as it was, and he stays too. It may be the map that is shown already.
    virtual bool travel(const Place& to, Arrival why) = 0;

    // From here on, a world leaves out what it has no use for.

    // The player is no longer among the known ones.
    virtual void left(const PlayerPtr&) {}
    // A sheet that somebody painted for his character has come, by the path that his `sprite_path` names.
    virtual void sheet_arrived(const std::string& /*sprite_path*/) {}
    // Somebody has reached a level: also the local player, whether he earned it here or the server raised him.
    virtual void levelled_up(const PlayerPtr&, std::int64_t /*level*/, Tile) {}

    // On every member's client. A victory is told once, before its recap and before the player's progress is reported.
    virtual void fight_began() {}
    virtual void fight_won() {}
    virtual void fight_ended(FightEnd) {}

    virtual void door_changed(const MapId&, Tile, bool /*open*/) {}
    virtual void townsman_changed(const TownsmanState&) {}
    virtual void time_told(const ClockReading&) {}
    virtual void weather_changed(const WeatherReport&) {}
    // Which bosses are away: by their keys, until when on the wall clock.
    virtual void bosses_told(const json::object& /*cooldowns*/) {}

    // Others at work, and the traces of it.
    virtual void gathers(const PlayerPtr&, const Gathering&) {}
    // Somebody else has just emptied a gathering node. What is only locked, or was empty before, is found in the
    // mirror.
    virtual void node_emptied(const std::string& /*key*/) {}
    // How long the gathering node with this key can give nothing, at most; nothing when the map has no such node. Where
    // no map is shown, any may be one.
    virtual std::optional<std::chrono::milliseconds> longest_rest(const std::string& /*key*/) const {
        return std::chrono::hours(24);
    }
    virtual void sparks_fly(const MapId&, Tile, std::int64_t /*strength*/) {}
    virtual void tree_falls(const MapId&, const FallingTree&) {}
};

} // namespace qm
