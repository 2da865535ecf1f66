#include <algorithm>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/ids.h"
#include "characters/snapshot.h"
#include "net/packets/fight_packets.h"

namespace qm {
namespace {

// The roster's player, overlaid with what the start says of him. Somebody unknown fights under his id.
Fighter member_named(const std::string& id, const Lineup& lineup, const Roster& roster) {
    const auto told = std::ranges::find(lineup.members, id, &Vitals::id);
    const Vitals vitals = told == lineup.members.end() ? Vitals() : *told;
    PlayerPtr player = roster.find(id);
    if (!player) {
        player = std::make_shared<Player>(0, 0, vitals.name.empty() ? id : vitals.name);
        player->id = id;
    }
    if (vitals.max_hp && vitals.max_mp && (vitals.hp > vitals.max_hp || vitals.mp > vitals.max_mp)) {
        log_line("[SYNC][MAXFIX] {} {} HP {}/{} MP {}/{}", roster.is_local(id) ? "LOCAL" : "REMOTE", id,
                 vitals.hp.value_or(0), *vitals.max_hp, vitals.mp.value_or(0), *vitals.max_mp);
    }
    return Fighter(player, vitals);
}

MapId map_of(const std::string& leader_id, const Roster& roster) {
    const PlayerPtr leader = roster.find(leader_id);
    return MapId(leader && !leader->map.empty() ? leader->map : roster.local()->map);
}

} // namespace

bool ask_for_fight(const Incoming& in, const std::vector<Monster>& enemies, std::vector<Monster> reserves) {
    FightPicture& fight = in.picture.fight;
    const PlayerPtr player = in.picture.roster.local();
    if (!player || enemies.empty() || fight.is_on()) return false;
    const Party& party = in.picture.party.party();
    const bool alone = !party.is_member(player);
    if (!alone && !party.is_leader(*player)) return false;

    fight.asked = in.now;
    fight.reserves = std::move(reserves);
    player->in_combat = true;
    json::object snapshot = to_dict(*player);
    snapshot["map_epoch"] = in.picture.roster.epoch(player->id);
    json::array records, members;
    for (const Monster& enemy : enemies) records.push_back(enemy.to_dict());
    for (const PlayerPtr& member : alone ? std::vector{player} : party.members())
        members.push_back(member_entry(*member));

    in.send({{"type", "player_update"}, {"player_id", player->id}, {"data", std::move(snapshot)}});
    in.send({{"type", "battle_enemies"}, {"enemies", records}});
    in.send({{"type", "battle_start"},
             {"force", true},
             {"battle_id", random_id("b_", 12, in.random)},
             {"player_id", player->id},
             {"map_name", MapId(player->map).wire_path()},
             {"leader_id", player->id},
             {"enemies", std::move(records)},
             {"party_members", std::move(members)}});
    return true;
}

void begin_fight(const Incoming& in, const Lineup& lineup) {
    FightPicture& fight = in.picture.fight;
    const Roster& roster = in.picture.roster;
    const PlayerPtr player = roster.local();
    const bool takes_part = player && std::ranges::find(lineup.party, player->id) != lineup.party.end();
    if (!takes_part || fight.announced.empty()) {
        return log_line("[BATTLE][START][DROP] {} has no enemies, or is other people's", lineup.battle_id);
    }
    if (fight.battle && fight.battle->recap()) close_recap(in);

    BattleSetup setup{.id = lineup.battle_id,
                      .local_id = player->id,
                      .map = map_of(lineup.party.front(), roster),
                      .enemies = std::move(fight.announced),
                      .reserves = fight.reserves,
                      .say = fight.battle ? fight.battle->say() : fight.say};
    for (const std::string& id : lineup.party) setup.members.push_back(member_named(id, lineup, roster));
    auto battle = std::make_shared<Battle>(std::move(setup), in.link, in.random, in.now, in.wall);
    if (fight.battle) fight.battle->end(FightEnd::never_began, in.now);
    const bool reported = fight.asked.has_value();
    // On a line that stalled he may have asked twice: the second fight then replaces this one, and needs the reserves.
    fight = {.battle = battle, .reserves = std::move(fight.reserves), .last_id = lineup.battle_id};
    log_line("[BATTLE][START] {} members={} enemies={} turns={} map={} {}", battle->id(),
             battle->fighters().members().size(), battle->fighters().enemies().size(), lineup.order.size(),
             battle->map().text(), battle->leads() ? "leader" : "follower");

    player->in_combat = true;
    if (!reported) report_progress(in, {.in_combat = true});
    in.world.fight_began();
    in.fight_events.fight_begins(battle);
    battle->tell(&in.fight_events);
}

void give_up_fight(const Incoming& in) {
    log_line("[BATTLE][START][WARN] no answer from the server");
    in.picture.fight.asked.reset();
    in.picture.roster.local()->in_combat = false;
    report_progress(in, {.in_combat = false});
    in.world.fight_ended(FightEnd::never_began);
}

} // namespace qm
