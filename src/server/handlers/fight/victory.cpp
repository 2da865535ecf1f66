#include "server/handlers/fight/victory.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "model/tally.h"
#include "server/handlers/fight/packets.h"
#include "server/handlers/quests.h"
#include "server/handlers/request.h"
#include "server/realm/loot.h"

namespace qm {
namespace {

// The names are the leader's word, and must not fill up the records of the others.
constexpr std::size_t MOST_KINDS_KILLED = 1000;

// Nothing when it is there but no number.
std::optional<std::int64_t> reward_of(const json::object& enemy, std::string_view key) {
    const json::value* value = find(enemy, key);
    const auto number = value ? as_int(*value) : 0;
    if (!number) return std::nullopt;
    return std::clamp<std::int64_t>(*number, 0, LARGEST_AMOUNT);
}

Winnings add_up(const json::array& enemies) {
    Winnings total;
    for (const json::value& entry : enemies) {
        const json::object* enemy = entry.if_object();
        const auto exp = enemy ? reward_of(*enemy, "exp") : std::nullopt;
        const auto gold = enemy ? reward_of(*enemy, "gold") : std::nullopt;
        if (!exp || !gold) {
            log_line("[SERVER][VICTORY][WARN] bad enemy data: its reward is no number");
            continue;
        }
        const bool summoned = bool_or(*enemy, "is_reinforcement", false);
        total.exp += summoned ? std::max<std::int64_t>(1, *exp / 2) : *exp;
        total.gold += summoned ? *gold / 2 : *gold;
    }
    log_line("[SERVER][VICTORY][CALC] total_exp={}, total_gold={} (reinforcements included)", total.exp, total.gold);
    return total;
}

// By how many it is divided: by those who stand. The fallen get as much as they.
std::int64_t count_parts(const GameServer& server, const Fight& fight) {
    const std::vector<std::string>& members = fight.members();
    const std::int64_t standing = std::count_if(members.begin(), members.end(), [&](const std::string& member) {
        const PlayerRecord* player = server.players.find(member);
        return !player || player->hp() > 0;
    });
    return standing > 0 ? standing : std::ssize(members);
}

Tally count_kinds(const json::array& enemies) {
    Tally kinds;
    for (const json::value& entry : enemies) {
        if (!entry.is_object()) break;
        for (const char* key : {"name", "monster", "id"}) {
            const std::string name(trim(text_or(entry.get_object(), key, "")));
            if (name.empty()) continue;
            kinds.add(name, 1);
            break;
        }
    }
    return kinds;
}

void count_kills(PlayerRecord& player, std::int64_t kills, const Tally& kinds) {
    player.set("kills", player.whole("kills", player.whole("kill_count")) + kills);
    json::object& known = player.edit_object("monster_kills");
    for (const auto& [name, count] : kinds) {
        if (known.size() >= MOST_KINDS_KILLED && !known.contains(name)) continue;
        const std::int64_t before = int_or(known, name, 0);
        known[name] = before + count;
    }
}

json::object kills_of(const PlayerRecord& player) {
    json::object kills;
    if (const json::object* known = find_object(player.fields(), "monster_kills")) {
        for (const auto& [name, count] : *known) {
            if (!name.empty()) kills[name] = as_int(count).value_or(0);
        }
    }
    return kills;
}

void reward(const Request& request, Fight& fight, const json::array& enemies) {
    GameServer& server = request.server;
    const Winnings total = add_up(enemies);
    const std::int64_t parts = count_parts(server, fight);
    const Tally kinds = count_kinds(enemies);
    const Loot loot(enemies, server.monsters, server.settings.premium_drop_multiplier, request.now.tick);
    json::object exp_by_member, loot_by_member;
    for (const std::string& member : fight.members()) {
        const auto part_of = [&](std::int64_t all) {
            return all / parts + (member == fight.leader() ? all % parts : 0);
        };
        const double raised = static_cast<double>(part_of(total.exp)) * server.settings.premium_exp_multiplier;
        Winnings share{static_cast<std::int64_t>(std::min(raised, static_cast<double>(LARGEST_AMOUNT))),
                       part_of(total.gold), loot.roll(member, server.random)};
        exp_by_member[member] = share.exp;
        loot_by_member[member] = share.loot;
        server.unreported_winnings[member] = std::move(share);
    }
    log_line("[SERVER][VICTORY] from={} party={} exp={} gold={}", fight.leader(), join(fight.members(), ","), total.exp,
             total.gold);

    fight.turn = {};
    for (const std::string& member : fight.members()) {
        json::object packet{{"type", "broadcast_battle_victory"},
                            {"leader_id", fight.leader()},
                            {"battle_id", fight.id()},
                            {"exp", total.exp},
                            {"exp_by_member", exp_by_member},
                            {"gold", total.gold},
                            {"loot", loot_by_member.at(member)},
                            {"enemies", enemies}};
        if (PlayerRecord* player = server.players.find(member)) {
            count_kills(*player, std::ssize(enemies), kinds);
            if (!kinds.empty()) {
                guarded("[QUEST][SERVER][ERR] credit/persist failed:",
                        [&] { credit_kills(server, *player, kinds, request.now); });
            }
            if (json::object kills = kills_of(*player); !kills.empty()) packet["monster_kills"] = std::move(kills);
        }
        if (member == fight.leader()) packet["loot_by_member"] = loot_by_member;
        fight.victories[member] = EncodedPacket(std::move(packet)).line;
    }
}

} // namespace

void handle_battle_victory(const Request& request) {
    Fight* fight = led_fight(request);
    if (!fight) return;
    if (fight->won()) {
        log_line("[SERVER][VICTORY][DEDUP] duplicate submit for leader={} -> replaying cached payloads when available",
                 request.id());
    } else {
        reward(request, *fight, enemy_list(request.packet, {"final_enemies", "enemies"}));
    }
    for (const std::string& member : fight->members()) {
        request.server.outbox.send_to(member, EncodedPacket(fight->victories.at(member), false));
    }
}

} // namespace qm
