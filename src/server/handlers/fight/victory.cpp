/*
 * Settles a won battle: what the enemies were worth, who gets which part, whether a boss leaves
 * the map, and whose kills are counted. The leader's list of the fallen is first matched with the
 * monster table, and the later steps work from the matched rows alone. share_out must run before
 * the packets are built, as each packet takes its member's loot from it. The finished packets are
 * kept in fight.victories, so a victory reported twice is told again but not paid again.
 */
#include "server/handlers/fight/victory.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/boss_cooldown.h"
#include "model/fight_limits.h"
#include "model/tally.h"
#include "server/handlers/fight/packets.h"
#include "server/handlers/quests.h"
#include "server/handlers/request.h"
#include "server/realm/loot.h"

namespace qm {
namespace {

// An enemy as the leader names him, and his row of the monster table.
struct Beaten {
    // Refers into the array of the fallen, which win_fight keeps in a local copy for as long as
    // these are in use.
    const json::object& enemy;
    // Not null once it is in the list, since read_beaten adds only enemies whose row was found.
    const Bounty* bounty;
};

// Takes the first key that still holds something after trimming: with a blank "name", no "monster"
// and the "id" "wolf", the name is "wolf".
std::string name_of(const json::object& enemy) {
    for (const char* key : {"name", "monster", "id"}) {
        if (std::string name(trim(text_or(enemy, key, ""))); !name.empty()) return name;
    }
    return {};
}

// Whom no table knows, nobody has beaten. And no boss stands beside another.
std::vector<Beaten> read_beaten(GameServer& server, const Fight& fight, const json::array& fallen, Tick now) {
    std::vector<Beaten> beaten;
    bool met_boss = false;
    for (const json::value& entry : fallen) {
        const json::object& enemy = entry.get_object();
        const std::string name = name_of(enemy);
        const Bounty* bounty = server.monsters.find(name, now);
        // The exchange runs only for a boss, so ordinary monsters leave met_boss alone. Of a wolf
        // and two bosses, the wolf and the first boss count, and the second boss is logged and
        // left out.
        if (bounty && !(bounty->boss && std::exchange(met_boss, true))) {
            beaten.push_back({enemy, bounty});
        } else {
            log_line("[SERVER][VICTORY][WARN] {} can't have beaten '{}'", fight.leader(), name);
        }
    }
    return beaten;
}

// As the members hear of them, without what else the leader may say.
json::array to_json(const std::vector<Beaten>& beaten) {
    json::array enemies;
    for (const auto& [enemy, bounty] : beaten) {
        // The name is the one in the table, not the leader's spelling.
        json::object& told = enemies.emplace_back(json::object{{"name", bounty->name}}).get_object();
        for (const char* key : {"id", "exp", "gold", "tier", "is_reinforcement"}) {
            const json::value* value = find(enemy, key);
            // Lists and objects are not passed on, only plain values.
            if (value && !value->is_structured()) told[key] = *value;
        }
    }
    return enemies;
}

Winnings add_up(const std::vector<Beaten>& beaten) {
    Winnings total;
    for (const auto& [enemy, bounty] : beaten) {
        // What the leader claims for him, up to what there is to get.
        const std::int64_t exp = bound<std::int64_t>(int_or(enemy, "exp", 0), 0, bounty->exp);
        const std::int64_t gold = bound<std::int64_t>(int_or(enemy, "gold", 0), 0, bounty->gold);
        const bool summoned = bool_or(enemy, "is_reinforcement", false);
        // A summoned enemy is worth half, but at least 1 experience, while his gold may come to
        // nothing. With 30 exp in the table, a claim of 100 is cut to 30 and then halved to 15; 5
        // gold become 2.
        total.exp += summoned ? std::max<std::int64_t>(1, exp / 2) : exp;
        total.gold += summoned ? gold / 2 : gold;
    }
    log_line("[SERVER][VICTORY][CALC] total_exp={}, total_gold={} (reinforcements included)", total.exp, total.gold);
    return total;
}

// By how many it is divided: by those who stand. The fallen get as much as they.
std::int64_t count_parts(const GameServer& server, const Fight& fight) {
    const std::vector<std::string>& members = fight.members();
    const std::int64_t standing = std::count_if(members.begin(), members.end(), [&](const std::string& member) {
        const PlayerRecord* player = server.players.find(member);
        // A member without a record counts as standing here.
        return !player || player->hp() > 0;
    });
    // When nobody stands, all members are counted, so that share_out doesn't divide by zero.
    return standing > 0 ? standing : std::ssize(members);
}

void count_kills(PlayerRecord& player, const Tally& kinds) {
    // A record without "kills" goes on from its "kill_count". With 10 so far, three wolves make it
    // 13, and the wolf's own count rises by 3.
    std::int64_t kills = player.whole("kills", player.whole("kill_count"));
    json::object& known = player.edit_object("monster_kills");
    for (const auto& [name, count] : kinds) {
        kills += count;
        const std::int64_t before = int_or(known, name, 0);
        known[name] = before + count;
    }
    player.set("kills", kills);
}

// Whoever beats one boss again and again, or only says so, would keep him from the others for ever.
bool may_take_from_all(GameServer& server, const std::string& leader, const std::string& boss, Tick now) {
    const Session* session = server.sessions.of_player(leader);
    // The budget answers with the time still to wait, so zero means that the leader may send this
    // boss away for everybody.
    return server.budgets.bosses.spend(leader, session ? session->ip : "", now, boss) == 0ms;
}

// The boss of this kind who stands nearest to where the leader was: refused steps may have put that one back, while his
// client was already in the fight. Empty when there is none.
std::string key_of_boss(GameServer& server, const Fight& fight, const Bounty& bounty, Tick now) {
    std::string key;
    std::int64_t nearest = std::numeric_limits<std::int64_t>::max();
    for (const auto& [x, y, name] : server.maps.of(fight.began_at.map, now).bosses()) {
        const std::int64_t way = std::abs(x - fight.began_at.tile.x) + std::abs(y - fight.began_at.tile.y);
        // Compares rows of the table, not names, so the boss on the map must lead to the very row
        // that was beaten. Distance is counted in steps along x and y, and of two equally near the
        // first is kept.
        if (way >= nearest || server.monsters.find(name, now) != &bounty) continue;
        nearest = way;
        key = boss_key(MapId(fight.began_at.map), name, {x, y});
    }
    return key;
}

// Who is beaten is gone for everybody, or else for this party alone.
void send_boss_away(GameServer& server, const Fight& fight, const std::vector<Beaten>& beaten, Moment now) {
    // Nobody strikes as soon as he sees him.
    constexpr auto SHORTEST_FIGHT = std::chrono::seconds(2);
    // There is one at most, since read_beaten lets only the first through.
    const auto boss = std::ranges::find_if(beaten, [](const Beaten& one) { return one.bounty->boss; });
    // After too short a fight the boss stays on the map, though the winnings have already been
    // shared out.
    if (boss == beaten.end() || now.tick - fight.began_at.time < SHORTEST_FIGHT) return;
    const std::string key = key_of_boss(server, fight, *boss->bounty, now.tick);
    if (key.empty() || server.boss_cooldowns.is_away(key, now.tick)) return;
    if (may_take_from_all(server, fight.leader(), key, now.tick)) {
        server.boss_cooldowns.send_away(key, now);
        return server.outbox.broadcast(server.boss_cooldowns.packet(now));
    }
    // The party's packet is the common list with this one boss added. The server's own list isn't
    // touched, so for everybody else he is still there.
    json::object packet = server.boss_cooldowns.packet(now);
    packet["cooldowns"].as_object()[key] = now.ms_at(now.tick + BOSS_COOLDOWN);
    tell_members(server, fight, std::move(packet));
}

json::object kills_of(const PlayerRecord& player) {
    json::object kills;
    if (const json::object* known = find_object(player.fields(), "monster_kills")) {
        for (const auto& [name, count] : *known) {
            // A count that isn't a whole number is told as 0.
            if (!name.empty()) kills[name] = as_int(count).value_or(0);
        }
    }
    return kills;
}

// Until his client reports it, the share is the server's to pay.
void keep_until_reported(GameServer& server, const std::string& member, Winnings share) {
    const PlayerRecord* player = server.players.find(member);
    Session* session = player ? server.sessions.find(player->session) : nullptr; // also one that is closing
    if (!session) return;
    // The change itself is empty. It is there for its number, under which the winnings are filed
    // until they are reported.
    const PlayerChange& ahead = session->changes.add({});
    server.outbox.send(*session, to_packet(ahead));
    server.unreported_winnings.add(member, std::move(share), ahead.n);
}

// What there was to win, and what each member gets of it.
struct Spoils {
    Winnings total;
    json::object exp, loot;
};

Spoils share_out(GameServer& server, const Fight& fight, const std::vector<Beaten>& beaten) {
    Spoils spoils{.total = add_up(beaten)};
    const std::int64_t parts = count_parts(server, fight);
    std::vector<const Bounty*> bounties;
    for (const Beaten& one : beaten) bounties.push_back(one.bounty);
    const Loot loot(std::move(bounties), server.settings.premium_drop_multiplier);
    std::size_t items = 0;
    std::vector<std::string> items_of;
    for (const std::string& member : fight.members()) {
        const auto part_of = [&](std::int64_t all) {
            // What doesn't divide evenly goes to the leader: of 10 among three who stand, he gets
            // 4 and the others 3 each. If only two of the three stand, each of the three gets 5.
            return all / parts + (member == fight.leader() ? all % parts : 0);
        };
        const double raised = static_cast<double>(part_of(spoils.total.exp)) * server.settings.premium_exp_multiplier;
        // The limit is applied while the number is still a double, because converting one that
        // doesn't fit into 64 bits is undefined. Fractions are cut off: 3 points at a multiplier
        // of 1.5 give 4.
        Winnings share{static_cast<std::int64_t>(std::min(raised, static_cast<double>(balance::MOST_POINTS))),
                       part_of(spoils.total.gold), loot.roll(member, server.random)};
        spoils.exp[member] = share.exp;
        spoils.loot[member] = share.loot;
        items += share.loot.size();
        items_of.push_back(fmt::format("{}:{}", member, share.loot.size()));
        // Last in the loop, because it moves the share away.
        keep_until_reported(server, member, std::move(share));
    }
    log_line("[SERVER][VICTORY] from={} party={} exp={} gold={} loot_items={} per_member={}", fight.leader(),
             join(fight.members(), ","), spoils.total.exp, spoils.total.gold, items, join(items_of, ","));
    return spoils;
}

// Counts them for his books and his quests.
void credit(GameServer& server, PlayerRecord& member, const Tally& kinds, Moment now) {
    // Comes before the quests, so the kills are in the record whatever happens there.
    count_kills(member, kinds);
    if (kinds.empty()) return;
    guarded("[QUEST][SERVER][ERR] credit/persist failed:", [&] { credit_kills(server, member, kinds, now); });
}

json::object news_for(const std::string& member, const Fight& fight, const Spoils& spoils, const json::array& enemies) {
    json::object packet{{"type", "broadcast_battle_victory"},
                        {"leader_id", fight.leader()},
                        {"battle_id", fight.id()},
                        {"exp", spoils.total.exp},
                        {"exp_by_member", spoils.exp},
                        {"gold", spoils.total.gold},
                        {"loot", spoils.loot.at(member)},
                        {"enemies", enemies}};
    // Everybody hears how the experience was shared, but only the leader sees the others' loot.
    if (member == fight.leader()) packet["loot_by_member"] = spoils.loot;
    return packet;
}

// Sends the stored lines as they are, so a replay equals the first telling. Each member must have
// his line by then, or at() throws.
void tell_victory(GameServer& server, const Fight& fight) {
    for (const std::string& member : fight.members()) {
        server.outbox.send_to(member, EncodedPacket(fight.victories.at(member), false));
    }
}

} // namespace

void win_fight(GameServer& server, Fight& fight, Moment now) {
    const json::array fallen = fight.beaten();
    const std::vector<Beaten> beaten = read_beaten(server, fight, fallen, now.tick);
    const Spoils spoils = share_out(server, fight, beaten);
    send_boss_away(server, fight, beaten, now);

    Tally kinds;
    for (const Beaten& one : beaten) kinds.add(one.bounty->name, 1);
    const json::array enemies = to_json(beaten);
    for (const std::string& member : fight.members()) {
        if (Session* session = server.sessions.of_player(member)) session->say.fight_is_over(now.tick);
        json::object packet = news_for(member, fight, spoils, enemies);
        if (PlayerRecord* player = server.players.find(member)) {
            // Goes before kills_of, so that the packet shows the counts with this victory in them.
            // A member without a record still gets his packet, only without kills.
            credit(server, *player, kinds, now);
            if (json::object kills = kills_of(*player); !kills.empty()) packet["monster_kills"] = std::move(kills);
        }
        fight.victories[member] = EncodedPacket(std::move(packet)).line;
    }
    // Drops what the last turn left behind, such as a choice that still waited for its outcome.
    fight.turn = {};
    fight.moved_at = now.tick;
    // Only after the loop, when every member's line has been stored.
    tell_victory(server, fight);
}

void handle_battle_victory(const Request& request) {
    Fight* fight = led_fight(request);
    if (!fight) return;
    if (fight->won()) {
        log_line("[SERVER][VICTORY][DEDUP] duplicate submit for leader={} -> replaying cached payloads when available",
                 request.id());
        // Nothing is rolled, paid or counted a second time; the stored lines go out to the whole
        // party again.
        return tell_victory(request.server, *fight);
    }
    win_fight(request.server, *fight, request.now);
}

} // namespace qm
