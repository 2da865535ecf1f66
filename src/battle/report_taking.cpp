#include "battle/report_taking.h"

#include <fmt/format.h>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "battle/report_wording.h"
#include "battle/status_effects.h"
#include "rules/status.h"
#include "rules/status_list.h"

namespace qm {
namespace {

void take_statuses(Actor& target, const Report& report) {
    if (report.statuses.empty()) {
        for (const AppliedStatus& status : statuses_meant(report)) apply_status(target, status);
        return;
    }
    for (const auto& [status, turns] : report.statuses) target.statuses.set(status, turns);
    target.taunt_target_ids.clear();
    if (target.has_status("taunted") && !report.taunter.empty()) target.taunt_target_ids = {report.taunter};
}

// Says whether the report hurt the target.
bool take_target(Fighter& target, const Fighter* actor, const Report& report, BattleEvents& events) {
    const auto say = [&](std::string word) { events.pops_up({target.id(), Popup::Kind::word, 0, std::move(word)}); };
    const std::int64_t hp = target->hp, mp = target->mp;
    const Barriers barriers = target->barriers;
    const std::int64_t amount = amount_meant(report, actor ? &**actor : nullptr, *target);
    target->hp = bound<std::int64_t>(report.target_hp.value_or(hp - amount), 0, target->max_hp);
    target->mp = std::min(report.target_mp.value_or(mp), target->max_mp);
    target->barriers.physical = report.physical_barrier.value_or(target->barriers.physical);
    target->barriers.magic = report.magic_barrier.value_or(target->barriers.magic);
    take_statuses(*target, report);

    const std::int64_t shown = amount != 0 ? amount : hp - target->hp;
    if (shown < 0) log_line("[RESOLVE][HEAL] +{}HP {}->{} (eff_max={})", -shown, hp, target->hp, target->max_hp);
    log_line("[RESOLVE] {} HP {} -> {} (delta={}, popup={}, healish={}, pkt_dmg={})", target->name, hp, target->hp,
             target->hp - hp, shown, shown < 0, report.damage);
    if (shown != 0) {
        events.pops_up({target.id(), Popup::Kind::damage, shown});
    } else if (contains(report.text, " misses ")) {
        say("MISS");
    } else if (contains(report.text, " dodges ")) {
        say("DODGE");
    }
    if (target->mp > mp) events.pops_up({target.id(), Popup::Kind::mana, target->mp - mp});
    if (target->barriers.physical > barriers.physical || target->barriers.magic > barriers.magic) say("BARRIER");
    for (const std::string& word : report.words) say(word);
    for (const AppliedStatus& status : report.applied_statuses) say(upper(status_label(status.name)));
    return shown > 0;
}

// What the report leaves out of a running charge stays.
void take_charge(Fighter& actor, const Report& report) {
    Charge charge = *report.charge;
    if (const auto& running = actor.charge) {
        if (report.charge_counts_down) charge.remaining = std::max<std::int64_t>(0, running->remaining - 1);
        if (charge.action.type == ActionType::pass) charge.action = running->action;
        if (charge.label.empty()) charge.label = running->label;
    }
    if (charge.label.empty()) charge.label = "Action";
    actor.charge = std::move(charge);
}

void take_shadow_step(Actor& actor, std::int64_t turns) {
    if (turns > 0) log_line("[RESOLVE][SHADOWSTEP] {} turns={}", actor.name, turns);
    if (turns == 0 && actor.shadowstep_turns > 0) log_line("[STATUS][SHADOWSTEP] {} fades back into view.", actor.name);
    set_shadow_step(actor, turns);
}

void take_actor(Fighter& actor, const Report& report) {
    if (report.actor_mp) {
        actor->mp = std::min(*report.actor_mp, actor->max_mp);
        log_line("[RESOLVE] {} MP -> {}", actor->name, actor->mp);
    }
    actor.boost_points = report.actor_bp.value_or(actor.boost_points);
    if (report.shadowstep_turns) take_shadow_step(*actor, *report.shadowstep_turns);
    // A charge waits through a tick and a lost turn, and ends with any action.
    if (!report.is_tick() && !report.is_skip()) actor.charge.reset();
    if (report.charge) take_charge(actor, report);
}

} // namespace

bool take_report(Fighters& fighters, const Report& report, BattleEvents& events) {
    Fighter* actor = fighters.find(report.actor_id);
    bool hurts = false;
    if (Fighter* target = fighters.find(report.target_id)) {
        hurts = take_target(*target, actor, report, events);
    } else if (!report.target_id.empty()) {
        log_line("[RESOLVE][WARN] target not found ({}); dropping.", report.target_id);
    }
    if (actor) take_actor(*actor, report);
    if (report.gold_delta > 0 && fighters.find(report.gold_target_id)) {
        events.pops_up({report.gold_target_id, Popup::Kind::word, 0, fmt::format("G+{}", report.gold_delta)});
    }
    // Whether a member stands is the server's word alone.
    for (const std::string& id : report.drop_ids) {
        if (Fighter* fallen = fighters.find(id); fallen && !fallen->is_member()) (*fallen)->hp = 0;
    }
    return hurts;
}

void take_status_update(Fighters& fighters, const StatusUpdate& update) {
    Fighter* fighter = fighters.find(update.actor_id);
    if (!fighter) return log_line("[NET][STATUS] actor '{}' not found; dropping", update.actor_id);
    Actor& actor = **fighter;
    for (const auto& [status, turns] : update.effects) {
        if (turns <= 0) continue;
        log_line("[NET][STATUS] {0}:{1} {2}->{3} on {0}", update.actor_id, status, actor.statuses[status], turns);
        actor.statuses.set(status, turns);
    }
    for (const std::string& status : clear_statuses(actor, update.clear)) {
        log_line("[NET][STATUS][FX] stopped {} for {} (broadcast=False)", status, update.actor_id);
        if (status == "sleep") log_line("[STATUS][SLEEP] {} woke up.", actor.name);
        if (status == "stun") log_line("[STATUS][STUN] {} recovered from stun.", actor.name);
    }
}

// A snapshot changes nothing on a sound follower, so every line here tells of a screen that had gone astray.
void take_vitals(Fighters& fighters, const Vitals& vitals) {
    Fighter* fighter = fighters.find(fighters.id_meant_by(vitals.id));
    if (!fighter) {
        if (!vitals.id.starts_with("enemy_")) {
            log_line("[SYNC] Party member not found in battle roster: {}", vitals.id);
        } else if (vitals.hp != 0) { // the beaten fade on each screen by its own clock
            log_line("[SYNC] Enemy ID not matched during sync: {}", vitals.id);
        }
        return;
    }
    const Actor& actor = **fighter;
    const std::int64_t hp = actor.hp, mp = actor.mp, max_hp = actor.max_hp;
    fighter->take(vitals);
    if (actor.max_hp != max_hp)
        log_line("[SYNC][LIFT_MAX] {} max_hp {} -> {} (packet)", actor.name, max_hp, actor.max_hp);
    if (actor.hp == hp && actor.mp == mp) return;
    if (!fighter->is_member()) {
        return log_line("[SYNC] Enemy {} HP {} -> {}, MP {} -> {}", actor.name, hp, actor.hp, mp, actor.mp);
    }
    log_line("[SYNC] {} HP {}->{}/{}  MP {}->{}/{}", actor.name, hp, actor.hp, actor.max_hp, mp, actor.mp,
             actor.max_mp);
}

} // namespace qm
