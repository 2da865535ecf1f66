#include "battle/report_taking.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "base/text.h"
#include "battle/status_effects.h"
#include "rules/status.h"

namespace qm {
namespace {

// A report without the new hit points may name a healing by its amount alone.
std::int64_t amount_of(const Report& report) {
    const bool heals = contains_any(lower(report.name), {"heal", "potion"}) ||
                       contains_any(lower(report.text), {" heals ", " restores ", " cures "});
    return !report.target_hp && heals ? -std::abs(report.damage) : report.damage;
}

void take_statuses(Actor& target, const Report& report) {
    if (report.statuses.empty()) {
        if (contains(lower(report.text), "resist")) return;
        for (const AppliedStatus& status : report.applied_statuses) apply_status(target, status);
        return;
    }
    for (const auto& [status, turns] : report.statuses) target.statuses.set(status, turns);
    target.taunt_target_ids.clear();
    if (target.has_status("taunted") && !report.taunter.empty()) target.taunt_target_ids = {report.taunter};
}

void take_target(Fighter& target, const Report& report, BattleEvents& events) {
    const auto say = [&](std::string word) { events.pops_up({target.id(), Popup::Kind::word, 0, std::move(word)}); };
    const std::int64_t hp = target->hp, mp = target->mp, amount = amount_of(report);
    target->hp = bound<std::int64_t>(report.target_hp.value_or(hp - amount), 0, target->max_hp);
    target->mp = std::min(report.target_mp.value_or(mp), target->max_mp);
    target->barriers.physical = report.physical_barrier.value_or(target->barriers.physical);
    target->barriers.magic = report.magic_barrier.value_or(target->barriers.magic);
    take_statuses(*target, report);

    if (const std::int64_t shown = amount != 0 ? amount : hp - target->hp; shown != 0) {
        events.pops_up({target.id(), Popup::Kind::damage, shown});
    } else if (contains(report.text, " misses ")) {
        say("MISS");
    } else if (contains(report.text, " dodges ")) {
        say("DODGE");
    }
    if (target->mp > mp) events.pops_up({target.id(), Popup::Kind::mana, target->mp - mp});
    for (const std::string& word : report.words) say(word);
}

void take_actor(Fighter& actor, const Report& report) {
    actor->mp = std::min(report.actor_mp.value_or(actor->mp), actor->max_mp);
    actor.boost_points = report.actor_bp.value_or(actor.boost_points);
    if (report.shadowstep_turns) set_shadow_step(*actor, *report.shadowstep_turns);
    // A charge waits through a tick and a lost turn, and ends with any action.
    if (report.charge || (!report.is_tick() && !report.is_skip())) actor.charge = report.charge;
}

} // namespace

void take_report(Fighters& fighters, const Report& report, BattleEvents& events) {
    if (Fighter* target = fighters.find(report.target_id)) take_target(*target, report, events);
    if (Fighter* actor = fighters.find(report.actor_id)) take_actor(*actor, report);
    if (report.gold_delta > 0 && fighters.find(report.gold_target_id)) {
        events.pops_up({report.gold_target_id, Popup::Kind::word, 0, fmt::format("G+{}", report.gold_delta)});
    }
    // Whether a member stands is the server's word alone.
    for (const std::string& id : report.drop_ids) {
        if (Fighter* fallen = fighters.find(id); fallen && !fallen->is_member()) (*fallen)->hp = 0;
    }
}

void take_status_update(Fighters& fighters, const StatusUpdate& update) {
    Fighter* actor = fighters.find(update.actor_id);
    if (!actor) return;
    for (const auto& [status, turns] : update.effects) {
        if (turns > 0) (*actor)->statuses.set(status, turns);
    }
    clear_statuses(**actor, update.clear);
}

} // namespace qm
