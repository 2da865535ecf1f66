/*
 * Runs a fight for the leader, one turn at a time. update() is called over and over and takes the
 * turn through its steps: what the actor suffers, what hinders him, his choice, the report.
 * Results go out through send(), which remembers the id of the last report; until relayed() sees
 * that id again, update() only looks for the end of the fight. A reported turn stays closed until
 * turn_began() opens the next. What reports tell isn't written into the fighters here, only what
 * they leave out.
 */
#include "battle/referee.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "battle/monster_choice.h"
#include "battle/status_effects.h"

namespace qm {
namespace {

// Keeps what no report tells, since only the leader, who works actions out, needs to know it.
void keep_untold(Fighter& fighter, const Fighter& copy) {
    // Blows go by STR, for which `atk` only stands in: without this a howl would announce a rise and change nothing.
    if (copy->atk > fighter->atk && fighter->stats.has("STR")) fighter->stats.add("STR", copy->atk - fighter->atk);
    // Comes after the STR line, which needs the old value: 10 here and 14 in the copy add 4 to
    // STR. A fall in `atk` leaves STR alone.
    fighter->atk = copy->atk;
    fighter->atk_buffed = copy->atk_buffed;
    fighter->howl_cooldown = copy->howl_cooldown;
    fighter->steal_taken = copy->steal_taken;
    fighter->gold = copy->gold;
}

// A charge that is ready strikes whom a status has named meanwhile, as a plain attack where it can't be aimed at him.
Choice turned_to(const Fighter& target, const Fighters& fighters, const Fighter& actor, Choice charged) {
    const FighterList within_reach = candidates(fighters, actor, charged);
    // Addresses are compared, so the target has to be the one in `fighters`, not a copy.
    if (std::ranges::find(within_reach, &target) == within_reach.end()) {
        charged = {.type = ActionType::attack, .target_group = "any"};
    }
    charged.target_id = target.id();
    return charged;
}

} // namespace

Referee::Referee(Table table, std::vector<Monster> reserves) : table_(table), reserves_(std::move(reserves)) {
    std::erase_if(reserves_, [](const Monster& one) { return one.is_boss(); });
    for (const Fighter& enemy : table_.fighters.enemies()) took_part_.push_back(enemy.monster()->to_dict());
}

void Referee::turn_began() {
    step_ = Step::suffering;
    choice_.reset();
    awaited_id_.clear();
}

// The id is noted before the turn is checked, so a choice that comes out of turn can't be sent
// again under the same id. Within a turn the first choice stands, and waits in choice_ until
// update() reaches that step.
void Referee::chosen(const std::string& actor_id, const Choice& choice) {
    const bool is_new = choice.action_id.empty() || known_choices_.insert(choice.action_id).second;
    if (!is_new) return log_line("[NET][LEADER][DEDUP] action_id={} already processed.", choice.action_id);
    if (!choice_ && !table_.turn.spent && actor_id == table_.turn.actor_id) choice_ = choice;
}

// The snapshot takes the points as they stand at this call.
void Referee::relayed(const Report& report) {
    if (awaited_id_.empty() || report.action_id != awaited_id_) return;
    awaited_id_.clear();
    send_snapshot();
}

const Fighter* Referee::update(Tick now) {
    if (table_.fighters.one_side_is_down()) {
        report_end(now);
        return nullptr;
    }
    if (table_.turn.spent || awaits_order_ || !awaited_id_.empty() || step_ == Step::reported) return nullptr;

    Fighter* actor = table_.fighters.find(table_.turn.actor_id);
    // Asked again after a tick has come back, since the actor may have died of it.
    if (!actor || !(*actor)->is_alive()) {
        skip_the_dead(now);
        return nullptr;
    }
    if (step_ == Step::suffering) {
        // Moved on before sending, so that the tick is worked out once a turn. If there is one,
        // the hindrances wait for its return; if not, they follow in this same pass.
        step_ = Step::hindrances;
        send(work_out_tick(*actor), {}, now);
        if (!awaited_id_.empty()) return nullptr;
    }
    // A status may be a matter of chance. Leaving the step once the actor is found free keeps it
    // from being rolled again on each pass while a player thinks.
    if (step_ == Step::hindrances && !is_hindered(*actor, now)) step_ = Step::choosing;
    if (step_ == Step::choosing) {
        if (actor->is_member() && choice_) begin_action(*actor, *choice_, now);
        if (!actor->is_member() && now - table_.turn.began >= balance::ENEMY_ACTION_DELAY) play_monster(*actor, now);
    }
    // act() may have set this just above, for a choice or for a charge. Clearing it on reading
    // makes one howl call once.
    return std::exchange(howled_, false) ? call_reinforcement() : nullptr;
}

// A victory is told until it is answered, a defeat once.
void Referee::report_end(Tick now) {
    // With both sides down this counts as a victory.
    const bool won = table_.fighters.living_enemies().empty();
    if (told_end_ && (!won || now - *told_end_ < balance::VICTORY_REPEAT)) return;
    told_end_ = now;
    json::object packet{{"type", won ? "battle_victory" : "battle_end"},
                        {"battle_id", table_.battle_id},
                        {"player_id", table_.leader_id}};
    if (won) {
        packet["final_enemies"] = took_part_;
    } else {
        packet["defeat"] = true;
    }
    table_.link.send(std::move(packet));
}

void Referee::skip_the_dead(Tick now) {
    const std::string& id = table_.turn.actor_id;
    log_line("[SYNC][SKIP] Server selected *dead* actor {}; attempting to skip...", id);
    send({.reports = {{.actor_id = id, .action_type = "skip_dead", .drop_ids = {id}}}}, {}, now);
}

// Reports the turn when the actor has no say in it.
bool Referee::is_hindered(const Fighter& actor, Tick now) {
    if (const auto status = lost_turn(*actor, table_.random)) {
        send(work_out_skip(actor, *status), {}, now);
        return true;
    }
    if (!actor.charge) return false;
    Charge charge = *actor.charge;
    // With 2 remaining, this turn reports 1 and the next one strikes. Only the copy is lowered
    // here.
    if (--charge.remaining > 0) {
        send(work_out_charging(actor, std::move(charge)), {}, now);
    } else {
        const Fighter* forced = forced_target(table_.fighters, actor, table_.random);
        if (forced) charge.action = turned_to(*forced, table_.fighters, actor, std::move(charge.action));
        // Makes send() draw a new id; the strike could otherwise go out under that of the choice
        // that began the charge.
        charge.action.action_id.clear();
        act(actor, charge.action, now);
    }
    return true;
}

void Referee::play_monster(Fighter& monster, Tick now) {
    log_line("[AI][GO] Running enemy AI for {}", monster.id());
    // Lowered before work_out() makes its copies, because keep_untold() writes the copy's value
    // back.
    if (monster->howl_cooldown > 0) --monster->howl_cooldown;
    const bool heard_howl = last_howl_ && now - *last_howl_ < balance::BETWEEN_HOWLS;
    const Choice choice = choose_for_monster(table_.fighters, monster, heard_howl, table_.random);
    if (choice.name == HOWL) last_howl_ = now;
    begin_action(monster, choice, now);
}

// A forced target leaves nothing of the choice but its id: an ability becomes a plain attack, and
// its charge is never begun.
void Referee::begin_action(const Fighter& actor, const Choice& chosen, Tick now) {
    const Fighter* forced = forced_target(table_.fighters, actor, table_.random);
    Choice choice = chosen;
    if (forced) choice = {.type = ActionType::attack, .target_id = forced->id(), .action_id = chosen.action_id};
    if (choice.type == ActionType::attack) choice.target_group = forced ? "any" : "enemy";
    const Ability* ability = actor.ability_for(choice);
    const std::int64_t turns = charge_turns(actor, choice);
    // An ability that is refused goes straight to act(), where it becomes a pass, instead of
    // charging for turns first.
    if (turns > 0 && (!ability || refusal(*actor, *ability).empty())) {
        send(work_out_charging(actor, {choice, turns, choice.label()}), {}, now);
    } else {
        act(actor, choice, now);
    }
}

void Referee::act(const Fighter& actor, const Choice& choice, Tick now) {
    Outcome outcome = work_out(table_.fighters, actor, choice, table_.random);
    // Goes by the report, not the choice, so a howl that was turned into an attack calls nobody.
    // It needs work_out() to give at least one report.
    howled_ = !actor.is_member() && outcome.reports.front().name == HOWL;
    for (const Fighter& copy : outcome.afterwards) keep_untold(*table_.fighters.find(copy.id()), copy);
    send(std::move(outcome), choice.action_id, now);
}

void Referee::send(Outcome outcome, std::string action_id, Tick now) {
    if (outcome.reports.empty()) return;
    if (action_id.empty()) action_id = table_.ids.next(table_.turn.actor_id, now);
    if (!outcome.count_down.empty()) table_.link.send(to_packet(outcome.count_down));
    for (Report& report : outcome.reports) {
        // Action a7 on x and y goes out as a7:x and a7:y, and a7:y is then awaited. A single
        // report keeps the bare id.
        report.action_id = outcome.reports.size() == 1 ? action_id : action_id + ":" + report.target_id;
        table_.link.send(to_packet(report));
    }
    awaited_id_ = outcome.reports.back().action_id;
    if (!outcome.reports.back().is_tick()) step_ = Step::reported;
}

const Fighter* Referee::call_reinforcement() {
    // took_part_ keeps the dead, so its size limits the enemies of the whole fight, while the
    // first test limits those alive at once.
    const bool has_room = table_.fighters.living_enemies().size() < balance::MOST_LIVING_ENEMIES &&
                          took_part_.size() < balance::MOST_FIGHTERS;
    if (reserves_.empty() || !has_room) return nullptr;
    Monster called = one_of(reserves_, table_.random).clone_for_record(true);
    // A reserve stays in the list and can be drawn again, so each one called needs an id of his
    // own.
    called.id = random_id("enemy_", 32, table_.random);
    Fighter* newcomer = table_.fighters.add(Fighter(std::move(called)));
    if (!newcomer) return nullptr;
    newcomer->is_reinforcement = true;

    json::object entry = newcomer->monster()->to_dict();
    entry["is_reinforcement"] = true;
    took_part_.push_back(entry);
    json::array living;
    for (const Fighter* enemy : table_.fighters.living_enemies()) living.push_back(enemy->monster()->to_dict());
    table_.link.send({{"type", "battle_reinforce"},
                      {"enemies", json::array{json::value(std::move(entry))}},
                      {"all_enemies", std::move(living)},
                      {"leader_id", table_.leader_id},
                      {"battle_id", table_.battle_id}});
    // While this is set, update() takes no further step in a turn.
    awaits_order_ = true;
    return newcomer;
}

void Referee::send_snapshot() {
    json::array enemies, party;
    // The fallen are listed too, so that their points are told as well.
    for (const Fighter& enemy : table_.fighters.enemies()) {
        enemies.push_back({{"id", enemy.id()}, {"hp", enemy->hp}, {"mp", enemy->mp}});
    }
    for (const Fighter& member : table_.fighters.members()) {
        party.push_back({{"player_id", member.id()},
                         {"hp", member->hp},
                         {"mp", member->mp},
                         {"max_hp", member->max_hp},
                         {"max_mp", member->max_mp}});
    }
    table_.link.send({{"type", "battle_sync"},
                      {"battle_id", table_.battle_id},
                      {"player_id", table_.leader_id},
                      {"victory", false},
                      {"enemies", std::move(enemies)},
                      {"party", std::move(party)}});
}

} // namespace qm
