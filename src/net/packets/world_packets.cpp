/*
 * Handles the packets about the surroundings: doors, townsmen, time, weather, encounters, bosses
 * and gathering. Where the WorldMirror keeps the fact, it reads the packet first and the world is
 * told afterwards, so the world finds the new state in the mirror when it is called. Boss
 * cooldowns, sparks and falling trees go straight to the world, with nothing kept here. Encounters
 * and locked nodes take the other way: they are only written to the mirror, and no event follows.
 */
#include "base/log.h"
#include "base/numbers.h"
#include "net/packets/packet_handlers.h"
#include "net/picture/readers.h"

namespace qm {
namespace {

using NodeFact = WorldMirror::NodeFact;

// These numbers come from another player's client, which may want to stall everybody on the map.
constexpr std::int64_t STRONGEST_SPARKS = 8;
constexpr std::chrono::milliseconds LONGEST_FALL = 5s;
constexpr double WIDEST_ANGLE = 360, WIDEST_SLIDE = 4; // degrees; quarters of a tile

// A missing number counts as 0, and the limit holds in both directions: with a limit of 360, 500
// becomes 360 and -500 becomes -360.
double real_within(const json::object& packet, std::string_view key, double limit) {
    return bound(real_or(packet, key, 0), -limit, limit);
}

// The function returned holds a reference to the world, so it may be used only as long as that
// world lives.
WorldMirror::LongestRest nodes_of(const WorldEvents& world) {
    return [&world](const std::string& key) { return world.longest_rest(key); };
}

} // namespace

void handle_door_state(const Incoming& in) {
    if (const auto door = in.picture.world.read_door(in.packet))
        in.world.door_changed(door->map, door->tile, door->open);
}

void handle_npc_snapshot(const Incoming& in) {
    const json::array* states = find_array(in.packet, "npcs");
    if (!states) return;
    // Forgetting comes after the check for the list: a packet without "npcs" leaves the townsmen
    // as they were, while an empty list clears them.
    in.picture.world.forget_townsmen();
    for (const json::value& state : *states) {
        if (const auto townsman = in.picture.world.read_townsman(state)) in.world.townsman_changed(*townsman);
    }
}

void handle_npc_state(const Incoming& in) {
    const json::value* state = find(in.packet, "npc");
    const auto townsman = state ? in.picture.world.read_townsman(*state) : std::nullopt;
    if (townsman) in.world.townsman_changed(*townsman);
}

void handle_world_time(const Incoming& in) {
    if (in.picture.world.read_clock(in.packet, in.now)) in.world.time_told(*in.picture.world.clock());
}

void handle_weather_state(const Incoming& in) {
    in.picture.world.read_weather(in.packet, in.now);
    in.world.weather_changed(*in.picture.world.weather());
}

void handle_encounter_state(const Incoming& in) { in.picture.world.read_encounters(in.packet); }

// Nothing is kept for a later world: it asks for itself.
void handle_boss_cooldown_sync(const Incoming& in) {
    const json::object* cooldowns = find_object(in.packet, "cooldowns");
    // Without a list the world still gets a call, with an empty object.
    in.world.bosses_told(cooldowns ? *cooldowns : json::object());
    log_line("[NET][BOSS][SYNC] applied {} cooldowns immediately", cooldowns ? cooldowns->size() : 0);
}

void handle_prof_cooldown(const Incoming& in) {
    // The key that read_node returns decides whether the world hears of it; without one, the
    // mirror is all that the packet can have touched.
    const auto key = in.picture.world.read_node(in.packet, NodeFact::empty, in.now, in.wall, nodes_of(in.world));
    if (key) in.world.node_emptied(*key);
}

void handle_prof_lock(const Incoming& in) {
    in.picture.world.read_node(in.packet, NodeFact::taken, in.now, in.wall, nodes_of(in.world));
}

void handle_prof_snapshot(const Incoming& in) {
    in.picture.world.read_nodes(in.packet, in.now, in.wall, nodes_of(in.world));
}

void handle_prof_anim(const Incoming& in) {
    const PlayerPtr player = in.picture.roster.find(text_or(in.packet, "player_id", ""));
    if (!player) return;
    // Written before the world is called, so that it finds him facing his work. Without a readable
    // direction he faces down.
    player->direction = direction_in(in.packet).value_or(Direction::down);
    in.world.gathers(player, {text_or(in.packet, "skill", ""), text_or(in.packet, "tool", ""),
                              within_a_day(int_or(in.packet, "duration", 1'000))});
}

void handle_prof_spark(const Incoming& in) {
    const auto tile = tile_in(in.packet, "tx", "ty");
    if (!tile) return;
    // Without a number the strength is 1; 50 is cut to 8, and -3 is raised to 0.
    const std::int64_t strength = bound<std::int64_t>(int_or(in.packet, "strength", 1), 0, STRONGEST_SPARKS);
    in.world.sparks_fly(MapId(text_or(in.packet, "map", "")), *tile, strength);
}

void handle_prof_fall(const Incoming& in) {
    const auto tile = tile_in(in.packet, "tx", "ty");
    if (!tile) return;
    // The duration is bounded twice, first by within_a_day and then by LONGEST_FALL: 60'000 ms
    // become 5 s, while the default of 800 ms stays as it is.
    const FallingTree tree{*tile,
                           real_within(in.packet, "angle", WIDEST_ANGLE),
                           real_within(in.packet, "vx", WIDEST_SLIDE),
                           real_within(in.packet, "vy", WIDEST_SLIDE),
                           std::min(within_a_day(int_or(in.packet, "duration", 800)), LONGEST_FALL),
                           int_or(in.packet, "icon_idx", 0)};
    in.world.tree_falls(MapId(text_or(in.packet, "map", "")), tree);
}

} // namespace qm
