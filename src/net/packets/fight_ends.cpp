#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "battle/battle.h"
#include "battle/status_effects.h"
#include "characters/levelling.h"
#include "net/packets/fight_packets.h"

namespace qm {
namespace {

// Who has fallen stands up again.
void take_strength(Player& player, const Actor& fighter) {
    player.hp = bound<std::int64_t>(fighter.hp, 1, player.max_hp);
    player.mp = bound<std::int64_t>(fighter.mp, 0, player.max_mp);
}

// Where the server has the leader: the map that shows him has stood still since the fight began.
std::optional<Place> place_of_leader(const Incoming& in, const Battle& battle) {
    const Standing* leader = in.picture.roster.standing(battle.leader_id());
    if (battle.leads() || !leader || !in.picture.party.names(battle.leader_id())) return std::nullopt;
    return Place{MapId(leader->player->map), leader->walks_to.value_or(tile_of(*leader->player))};
}

// The map that he is on isn't loaded again: that would wake the boss on whose tile he stands.
bool go_to(const Incoming& in, const Place& place) {
    const PlayerPtr player = in.picture.roster.local();
    if (!place.map.empty() && place.map != MapId(player->map))
        return place_local_player(in, place, Arrival::with_leader);
    place_player(in, player, place);
    return true;
}

// What every end has. After a defeat his hit points are the server's, and nothing is reported before they have come.
void leave_fight(const Incoming& in, FightEnd how, const std::optional<Place>& place, std::string why = {}) {
    FightPicture over = std::exchange(in.picture.fight, {});
    over.battle->end(how, in.now, std::move(why));
    // The next fight may be on its way.
    in.picture.fight = {.reserves = std::move(over.reserves),
                        .announced = std::move(over.announced),
                        .last_id = over.last_id,
                        .say = over.battle->say(),
                        .awaits_revival = how == FightEnd::defeat};
    log_line("[BATTLE][END] {}", over.last_id);

    Player& player = *in.picture.roster.local();
    player.in_combat = player.pending_battle = false;
    fill_barriers(player);
    if (how != FightEnd::defeat) report_progress(in, {.stats = true, .in_combat = false});
    if (place && go_to(in, *place)) {
        report_arrival(in);
    } else {
        look_around(in);
    }
    in.world.fight_ended(how);
    in.fight_events.fight_ends(how);
    for (json::object& packet : over.pending_levelup_fx) in.link.celebrate_level_up(player, std::move(packet));
}

// Who has fallen or dropped out hasn't fled.
std::string farewell(const Incoming& in, const Battle& battle) {
    const std::string id = text_or(in.packet, "player_id", "");
    if (!bool_or(in.packet, "has_left", false)) return "The party has fled!";
    if (in.picture.roster.is_local(id)) return "You have left the fight.";
    const Fighter* who = battle.fighters().find(id);
    return fmt::format("{} has left, and so the fight is over.", who ? (*who)->name : "Its leader");
}

} // namespace

void handle_battle_victory(const Incoming& in) {
    Battle* battle = battle_meant(in, "[VICTORY][STALE]");
    // The server waits until he has closed his recap, also when he sees none.
    if (!in.picture.fight.battle)
        in.send({{"type", "victory_dismiss"}, {"battle_id", text_or(in.packet, "battle_id", "")}});
    if (!battle) return;
    if (battle->recap()) return log_line("[VICTORY][DEDUP] already applied to battle_id={}", battle->id());
    Player& player = *in.picture.roster.local();
    const Spoils spoils = read_spoils(in.packet, player.id);
    battle->win(spoils, in.now);

    take_strength(player, *battle->local());
    end_all_statuses(player);
    if (!spoils.monster_kills.empty()) player.monster_kills = spoils.monster_kills;
    const Recap::Share& share = *battle->recap()->share_of(player.id);
    player.gold += share.gold;
    for (const Item& item : spoils.loot) {
        player.inventory.add(item);
        log_line("[{}][LOOT] {} receives {}", battle->leads() ? "APPLY" : "FOLLOWER", player.name, item.name);
    }
    gain_exp(player, share.exp, {.random = in.random, .link = &in.link});
    in.world.fight_won();
    report_progress(in, {.stats = true, .equipment = true, .inventory = true, .magic = true, .skills = true});
}

void close_recap(const Incoming& in) {
    leave_fight(in, FightEnd::victory, place_of_leader(in, *in.picture.fight.battle));
}

// The leader goes on. Whoever still reads his own recap closes it himself, and the server waits for him.
void handle_victory_dismiss(const Incoming& in) {
    if (const Battle* battle = battle_meant(in, "[VICTORY_DISMISS][STALE]"))
        log_line("[VICTORY_DISMISS] {} has closed the recap of battle_id={}", battle->leader_id(), battle->id());
}

void handle_battle_end(const Incoming& in) {
    const Battle* battle =
        battle_meant(in, in.picture.fight.battle ? "[SYNC][BATTLE_END][STALE]" : "[SYNC][BATTLE_END][LATE]");
    if (!battle) return;
    if (!bool_or(in.packet, "defeat", false)) {
        if (!battle->recap()) leave_fight(in, FightEnd::victory, place_of_leader(in, *battle));
        return;
    }
    end_all_statuses(*in.picture.roster.local());
    leave_fight(in, FightEnd::defeat, std::nullopt);
}

void report_revival(const Incoming& in) {
    if (!std::exchange(in.picture.fight.awaits_revival, false)) return;
    // Without hit points and mana: the server's own follow the teleport, and may be fewer than this client thinks full.
    report_progress(in, {.in_combat = false});
}

void handle_battle_flee(const Incoming& in) {
    const Battle* battle = battle_meant(in, "[FLEE][NET]");
    if (!battle || battle->recap()) return;

    Player& player = *in.picture.roster.local();
    take_strength(player, *battle->local());
    end_all_statuses(player);
    for (const auto& [status, turns] : battle->local()->statuses) player.statuses.set(status, turns);

    const PlayerPtr runner = in.picture.roster.find(text_or(in.packet, "player_id", ""));
    const Player& anchor = runner ? *runner : player;
    const Place place{MapId(text_or(in.packet, "map", anchor.map)),
                      {int_or(in.packet, "x", anchor.x), int_or(in.packet, "y", anchor.y)}};
    log_line("[FLEE][NET] {} has fled, to {} ({},{})", anchor.name, place.map.text(), place.tile.x, place.tile.y);
    leave_fight(in, FightEnd::flight, place, farewell(in, *battle));
}

void handle_battle_member_left(const Incoming& in) {
    if (Battle* battle = battle_meant(in, "[SYNC][LEFT]"))
        battle->take_leave(text_or(in.packet, "player_id", ""), in.now);
    update_fight(in);
}

} // namespace qm
