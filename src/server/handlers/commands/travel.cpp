/*
 * Moves players about for the staff: to a tile, to another player, to an NPC, or into jail and out
 * of it. Each move goes through place_by_staff, and the reports are mostly built afterwards from
 * the record, so they show where the player stands now. Jailing does more than move: it takes the
 * player out of his fight before the move and out of his party after it. NPCs are found by part of
 * their name through the server's residents.
 */
#include "server/handlers/commands/travel.h"

#include <algorithm>

#include "base/text.h"
#include "server/common/map_names.h"
#include "server/handlers/commands/command.h"
#include "server/handlers/fight/endings.h"
#include "server/handlers/parties.h"
#include "server/handlers/placing.h"

namespace qm {
namespace {

constexpr Tile CELL{4, 4}; // in the jail
constexpr std::size_t MOST_MATCHES = 10;

// `player` is the one who moves, and `host` only lends his map and tile. Going to somebody and
// bringing somebody differ just in the order of these two.
void move_to(const Command& command, PlayerRecord& player, const PlayerRecord& host) {
    place_by_staff(command.server, player, host.map(), {host.x(), host.y()}, command.now);
}

std::string place_of(const PlayerRecord& player) {
    return fmt::format("({},{} on {})", player.x(), player.y(), player.map());
}

// The exact name is the shortest of those that begin with it. False when nobody is called anything like that.
bool go_to_resident(const Command& command, const std::string& typed) {
    const std::vector<const Resident*> matches = command.server.residents.named_like(typed);
    if (matches.empty()) return false;
    // Takes the first match that begins with the typed text, ignoring case, and otherwise the
    // first match of all. For "smi", with Blacksmith before Smith among the matches, Smith is
    // chosen. front() is valid because an empty list has returned above.
    const auto begins = std::find_if(matches.begin(), matches.end(),
                                     [&](const Resident* one) { return lower(one->name).starts_with(lower(typed)); });
    const Resident& resident = begins == matches.end() ? *matches.front() : **begins;
    place_by_staff(command.server, command.player, resident.map, resident.tile, command.now);
    command.report(fmt::format("Teleported to NPC '{}' {}.", resident.name, place_of(command.player)));
    return true;
}

// A real fight goes on wherever he is put.
void clear_stale_combat(const GameServer& server, PlayerRecord& player) {
    // The flag is cleared only when the server knows of no fight for him. In a real fight it has
    // to stay, since it is true.
    if (!server.fights.of(player.name())) player.set("in_combat", false);
}

// Both directions share the same steps. Release doesn't bring him back to where he was caught: he
// is put on the town square of the start map.
void set_jailed(const Command& command, bool jailed) {
    PlayerRecord* target = command.target(command.rest());
    if (!target) return;
    // Comes before the move, so that he is out of the fight when he is put in the cell. It may
    // also hand him a victory that was already decided.
    if (jailed) leave_fight(command.server, target->name(), command.now);
    target->set("jailed", jailed);
    place_by_staff(command.server, *target, jailed ? JAIL : START_MAP, jailed ? CELL : TOWN_SQUARE, command.now);
    clear_stale_combat(command.server, *target);
    // Or he would take his party along, or be fetched out by it.
    if (jailed) leave_party(command.server, target->name());

    const std::string_view deed = jailed ? "JAILED" : "UNJAILED";
    command.report(
        fmt::format("{} {} to ({},{}) on {}.", deed, target->name(), target->x(), target->y(), target->map()));
    command.server.outbox.send_to(target->name(), staff_line(fmt::format("You have been {} by a GM.", deed)));
}

} // namespace

// Expects the name, x, y and perhaps a map. "Ann 5 7" moves her on the map she is on, and a fourth
// word names another one.
void run_teleport(const Command& command) {
    GameServer& server = command.server;
    const Tile tile{command.number(1), command.number(2)};
    PlayerRecord* target = server.players.find(command.words[0]);
    if (!target) return;
    const bool other_map = command.words.size() > 3;
    const std::string map = other_map ? canonical_map_path(command.words[3]) : target->map();
    // Only a typed map is checked, for whether it may exist and for the length of its key. The
    // player's own map is taken as it is.
    if (other_map && (!server.maps.may_exist(map, command.now.tick) || map_key(map).size() > LONGEST_MAP_NAME)) {
        // Thrown before anything was changed, so the target stays where he is. The caller has to
        // catch it.
        throw std::runtime_error("there is no map " + map);
    }
    place_by_staff(server, *target, map, tile, command.now);
    command.report(fmt::format("Teleported {} to {},{} ({}).", target->name(), target->x(), target->y(), map));
}

void run_goto(const Command& command) {
    const std::string& typed = command.words[0];
    // Players come before NPCs, so an NPC who shares a player's name can't be reached this way.
    // The NPC command skips this lookup and takes the whole text instead of the first word.
    if (const PlayerRecord* host = command.server.players.find(typed)) {
        move_to(command, command.player, *host);
        return command.report(fmt::format("Teleported to {} {}.", host->name(), place_of(command.player)));
    }
    if (!go_to_resident(command, typed)) command.report("Target '" + typed + "' not found (player or NPC).");
}

void run_goto_npc(const Command& command) {
    if (!go_to_resident(command, command.rest())) command.report("NPC '" + command.rest() + "' not found.");
}

void run_find_npc(const Command& command) {
    std::vector<std::string> names;
    for (const Resident* resident : command.server.residents.named_like(command.rest())) {
        // The list is cut after MOST_MATCHES names, and the answer doesn't say that there were
        // more.
        if (names.size() < MOST_MATCHES) names.push_back(resident->name);
    }
    command.report("Matches: " + (names.empty() ? "(none)" : join(names, ", ")));
}

void run_bring(const Command& command) {
    PlayerRecord* target = command.server.players.find(command.words[0]);
    if (!target) return;
    move_to(command, *target, command.player);
    command.report(fmt::format("Brought {} to your location {}.", target->name(), place_of(*target)));
}

void run_summon_all(const Command& command) {
    const PlayerRecord& host = command.player;
    int summoned = 0;
    for (const auto& other : command.server.players.all()) {
        // The sender stays where he is, and prisoners stay in jail. Of four players, with the
        // sender and one prisoner among them, two are moved and counted.
        if (other.get() == &host || other->flag("jailed")) continue;
        move_to(command, *other, host);
        clear_stale_combat(command.server, *other);
        ++summoned;
    }
    command.report(
        fmt::format("Summoned {} player(s) to your tile ({},{}) on {}.", summoned, host.x(), host.y(), host.map()));
}

void run_jail(const Command& command) { set_jailed(command, true); }

void run_unjail(const Command& command) { set_jailed(command, false); }

} // namespace qm
