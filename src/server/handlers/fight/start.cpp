/*
 * Opens a fight from the enemies that a leader names, and lines it up again when more arrive.
 * handle_battle_start reads and checks the packet, ends the fights its party is still in, begins
 * the new one, enrols the members and announces the order with the first to act. Reinforcements
 * use the same reading of enemies and the same line_up on the running fight. Enrolment settles hit
 * points in the player records, and the order is drawn from those records, so it has to come
 * first.
 */
#include "server/handlers/fight/start.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "model/fight_limits.h"
#include "rules/status.h"
#include "server/handlers/fight/endings.h"
#include "server/handlers/fight/packets.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

using Names = std::vector<std::string>;
using Entrants = std::vector<Fight::Entrant>;

constexpr std::int64_t USUAL_SPEED = 5;
constexpr std::size_t LONGEST_BATTLE_ID = 100;

// The sender and those who follow him; nobody when he follows somebody himself.
Names led_party(const Request& request) {
    // An empty list means that he is in no party and fights alone. Otherwise the leader stands in
    // front.
    const Names& party = request.server.parties.members(request.id());
    if (party.empty()) return {request.id()};
    return party.front() == request.id() ? party : Names();
}

// A speed of 0 counts as not told. With "SPD" 0 in "stats" and 8 under the other key the result is
// 8; with neither it is USUAL_SPEED.
std::int64_t speed_of(const json::object& fighter, std::string_view other_key) {
    const json::object* stats = find_object(fighter, "stats");
    for (const std::int64_t speed : {stats ? int_or(*stats, "SPD", 0) : 0, int_or(fighter, other_key, 0)}) {
        if (speed != 0) return speed;
    }
    return USUAL_SPEED;
}

// ---- The enemies ----------------------------------------------------------------------------------------------------

// Clients know an enemy by his "id" alone, so each gets his own there. Who has none, or would pass for a member or for
// another enemy, stays out.
json::array read_enemies(const Request& request, std::initializer_list<std::string_view> keys, const Names& members) {
    json::array enemies;
    // Starts with the members, so that no enemy can take a member's name, and grows with each
    // enemy accepted. Since case and outer spaces don't count, "wolf " after "Wolf" stays out.
    Names taken = members;
    for (const json::value& entry : enemy_list(request.packet, keys)) {
        if (!entry.is_object()) throw std::runtime_error("an enemy is no object");
        const std::string id(trim(fighter_id(&entry)));
        const auto is_his = [&](const std::string& other) { return equal_ignoring_case(other, id); };
        if (id.empty() || std::ranges::any_of(taken, is_his)) continue;
        enemies.push_back(entry);
        // Writes the id that was checked into the copy, whichever field it came from: an entry
        // with only "enemy_id" gets an "id" as well.
        enemies.back().get_object()["id"] = id;
        taken.push_back(id);
    }
    return enemies;
}

// An enemy without "hp" counts as living. The entrants point into `enemies`, so the array must
// stay in place until they have been lined up.
Entrants living_enemies(const json::array& enemies) {
    Entrants living;
    for (const json::value& entry : enemies) {
        const json::object& enemy = entry.get_object();
        if (int_or(enemy, "hp", 1) <= 0) continue;
        living.push_back({text_or(enemy, "id", ""), speed_of(enemy, "speed"), &enemy});
    }
    return living;
}

json::object enemies_packet(const std::string& leader, json::array enemies) {
    return {{"type", "battle_enemies"}, {"enemies", std::move(enemies)}, {"leader_id", leader}};
}

// ---- The members ----------------------------------------------------------------------------------------------------

Entrants living_members(const GameServer& server, const Fight& fight) {
    Entrants living;
    for (const std::string& member : fight.members()) {
        const PlayerRecord* player = server.players.find(member);
        // A fallen member gets no turn but still belongs to the fight and hears what is told in
        // it.
        if (player && player->hp() > 0) living.push_back({.id = member, .speed = speed_of(player->fields(), "spd")});
    }
    return living;
}

// For somebody of whom the leader says nothing.
json::object entry_from_record(const PlayerRecord& player) {
    const Maxima full = maxima_of(player);
    json::object entry{{"id", player.name()},
                       {"player_id", player.name()},
                       {"name", text_or(player.fields(), "name", player.name())},
                       {"mp", player.whole("mp")},
                       {"max_hp", full.hp},
                       {"max_mp", full.mp},
                       {"level", std::max<std::int64_t>(1, player.whole("level"))},
                       {"spd", speed_of(player.fields(), "spd")}};
    for (const auto& [key, value] : player.fields()) {
        // A status that is no number becomes 0, so that clients find a number in each of these
        // fields.
        if (key.starts_with(STATUS_PREFIX)) entry[key] = as_int(value).value_or(0);
        if (key == "jobclass" || key == "skill_tree_ranks" || key == "skill_points_total") entry[key] = value;
    }
    return entry;
}

void take_vitals(PlayerRecord& player, const json::object& entry) {
    for (const char* key : {"hp", "mp"}) {
        // The -1 stands for a missing value. That and numbers outside the range are ignored, not
        // limited, and the player keeps what he had.
        const std::int64_t value = int_or(entry, key, -1);
        if (value >= 0 && value <= balance::MOST_POINTS) player.set(key, value);
    }
    // His maxima are what he has been given, whatever the leader says: he keeps them for good.
    const Maxima full = maxima_of(player);
    player.set("max_hp", full.hp);
    player.set("max_mp", full.mp);
    // The leader may not have heard yet that somebody stood up after the last fight.
    if (player.hp() <= 0) player.set("hp", 1);
}

// One for each member, so that all clients begin with the hit points that the server counts from.
json::array enrol_members(const Request& request, const Fight& fight) {
    const json::array* told = find_array(request.packet, "party_members");
    if (!told || told->empty()) told = find_array(request.packet, "party");

    json::array entries;
    // Whoever is still in here has not been enrolled yet. It begins with all members and shrinks
    // as the leader's entries are used.
    Names missing = fight.members();
    const auto enrol = [&](PlayerRecord& player, json::object entry) {
        player.set("in_combat", true);
        // Taken from the record and not from the entry, since take_vitals may have refused or
        // raised the leader's number.
        entry["hp"] = player.hp();
        const Maxima full = maxima_of(player);
        if (entry.contains("max_hp")) entry["max_hp"] = full.hp;
        if (entry.contains("max_mp")) entry["max_mp"] = full.mp;
        entries.push_back(std::move(entry));
    };
    for (std::size_t i = 0; told && i < told->size(); ++i) {
        const json::value& entry = (*told)[i];
        PlayerRecord* player = entry.is_object() ? request.server.players.find(fighter_id(&entry)) : nullptr;
        // Nothing is erased for somebody outside the fight or already enrolled, so strangers and
        // second entries are skipped. If ann and cid are the members and the leader lists ann, ann
        // and bob, then ann is enrolled once, bob is not, and cid follows below from his record.
        if (!player || std::erase(missing, player->name()) == 0) continue;
        take_vitals(*player, entry.get_object());
        enrol(*player, entry.get_object());
    }
    for (const std::string& member : missing) {
        if (PlayerRecord* player = request.server.players.find(member)) enrol(*player, entry_from_record(*player));
    }
    return entries;
}

// ---- The order ------------------------------------------------------------------------------------------------------

// `full_order` holds what is told beside it.
void line_up(GameServer& server, Fight& fight, Entrants enemies, json::object full_order, Tick now) {
    fight.line_up(living_members(server, fight), std::move(enemies));
    fight.moved_at = now;
    for (const char* key : {"turn_queue", "entries"}) full_order[key] = json::value_from(fight.order());
    for (const char* key : {"party", "party_ids"}) full_order[key] = json::value_from(fight.members());
    full_order["leader_id"] = fight.leader();
    full_order["battle_id"] = fight.id();
    tell_members(server, fight, std::move(full_order));
    if (fight.order().empty()) return;
    fight.turn.announced = true;
    tell_members(server, fight, {{"type", "battle_active_turn"}, {"current_actor", fight.actor()}});
}

std::string read_battle_id(const Request& request) {
    for (const char* key : {"battle_id", "id"}) {
        const std::string id(trim(text_or(request.packet, key, "")));
        if (id.size() > LONGEST_BATTLE_ID) throw std::runtime_error("the id of the fight is too long");
        if (!id.empty()) return id;
    }
    // Made from the leader's name and the time, as in "ann:1700", so a later start without an id
    // counts as a new fight and not as a repeat.
    return fmt::format("{}:{}", request.id(), request.now.ms());
}

} // namespace

// Shows the enemies to the party, the sender included, without beginning a fight.
void handle_battle_enemies(const Request& request) {
    const Names party = led_party(request);
    if (party.empty()) return;
    request.server.outbox.send_to_many(party, enemies_packet(request.id(), read_enemies(request, {"enemies"}, party)));
}

void handle_battle_start(const Request& request) {
    GameServer& server = request.server;
    const Names party = led_party(request);
    if (party.empty()) return;
    std::string id = read_battle_id(request);
    // Everything that can refuse the packet comes before the first change, so a bad list or one
    // without living enemies leaves an earlier fight running. The array must live to the end,
    // because `enemies` points into it.
    const json::array opponents = read_enemies(request, {"enemies"}, party);
    Entrants enemies = living_enemies(opponents);
    if (enemies.empty()) {
        return log_line("[SERVER][BATTLE_START][DROP] empty enemy roster from pid={0} leader={0}", request.id());
    }
    if (Fight* earlier = server.fights.of(request.id())) {
        // The same start sent twice must not throw away the fight that it began.
        if (earlier->id() == id) return;
        // The earlier fight is gone after this, so `earlier` must not be used again.
        close_fight(server, *earlier, request.now);
    }
    // Who still reads the recap of the last one, or has stayed in another.
    for (const std::string& member : party) leave_fight(server, member, request.now);

    Fight& fight = server.fights.begin(std::move(id), party);
    fight.began_at = {request.player.map(), {request.player.x(), request.player.y()}, request.now.tick};
    for (const std::string& member : party) {
        if (Session* session = server.sessions.of_player(member)) session->say.fight_begins(request.now.tick);
    }
    // A client shows no fight without enemies. The leader may have named others before, or none, or somebody may have
    // joined him since.
    tell_members(server, fight, enemies_packet(request.id(), opponents));
    // The members are enrolled while the arguments are made, before line_up looks for the living.
    // Somebody whom the leader reports with 0 hit points has been raised to 1 by then and gets his
    // turn.
    line_up(server, fight, std::move(enemies),
            {{"type", "battle_turn_queue"}, {"party_members", enrol_members(request, fight)}}, request.now.tick);
    log_line("[SERVER] battle_start leader-first queue={} party={}", join(fight.order(), ","), join(party, ","));
}

void handle_battle_reinforce(const Request& request) {
    Fight* fight = led_fight(request);
    if (!fight || fight->won()) return;
    // Without "all_enemies" both lists are read from "enemies" and are the same. The order below
    // is made from `all`, so that those who already stood in the fight are lined up beside the
    // newcomers.
    const json::array all = read_enemies(request, {"all_enemies", "enemies"}, fight->members());
    const json::array newcomers = read_enemies(request, {"enemies"}, fight->members());
    if (all.empty()) return;

    log_line("[SERVER][REINFORCE] from {} | new={} all={}", request.id(), newcomers.size(), all.size());
    // The leader is left out, as the news came from him; the new order goes to him too.
    tell_members(request.server, *fight,
                 {{"type", "battle_reinforce"},
                  {"all_enemies", all},
                  {"enemies", newcomers},
                  {"leader_id", fight->leader()},
                  {"battle_id", fight->id()}},
                 request.id());
    line_up(request.server, *fight, living_enemies(all), {{"type", "battle_turn_queue"}}, request.now.tick);
}

} // namespace qm
