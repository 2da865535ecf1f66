/*
 * Works out what a turn does without changing the fighters it is given: all happens on copies, and
 * the result is a list of reports. work_out finds the targets, asks obstacle whether the action is
 * possible, and hands it to a Deed. That meets each target in turn, finishes the actor, then
 * describes each copy against its original and signs the reports. Ticks, skipped turns and
 * charging take shorter ways with one report at most.
 */
#include "battle/outcome.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "battle/status_effects.h"
#include "rules/status.h"

namespace qm {
namespace {

StatusUpdate count_down_of(const Fighter& actor) {
    Fighter later = actor;
    // Counts down on a copy and compares: what is still on goes into effects with its new number
    // of turns, what has run out into clear.
    count_down(later);
    StatusUpdate update{.actor_id = actor.id()};
    for (const auto& [status, turns] : actor->statuses) {
        if (turns <= 0 || status == "bleed_stacks") continue;
        if (later->has_status(status)) {
            update.effects.set(status, later->statuses[status]);
        } else {
            update.clear.push_back(status);
        }
    }
    return update;
}

// A turn in which nobody is touched.
Outcome idle_turn(const Fighter& actor, std::string type, std::string text) {
    Report report{.actor_id = actor.id(), .action_type = std::move(type), .text = std::move(text)};
    // No Deed runs in such a turn, so the step is counted down here: 2 turns left are reported as
    // 1.
    if (actor->shadowstep_turns > 0) report.shadowstep_turns = actor->shadowstep_turns - 1;
    return {.count_down = count_down_of(actor), .reports = {std::move(report)}};
}

// The target as he is afterwards. The server takes the damage from his hit points, so only a deadly blow may be more
// than he lost.
void describe(Report& report, const Actor& before, const Actor& after) {
    report.target_id = after.player_id();
    // For a survivor this is the difference in hit points, so healing from 10 to 25 gives -15. For
    // the fallen the full blow stays: 30 damage against 12 hit points is reported as 30.
    report.damage = after.is_alive() ? before.hp - after.hp : std::max(report.damage, before.hp);
    report.target_hp = after.hp;
    report.target_mp = after.mp;
    report.physical_barrier = after.barriers.physical;
    report.magic_barrier = after.barriers.magic;
    report.statuses = after.statuses;
    if (!after.taunt_target_ids.empty()) report.taunter = after.taunt_target_ids.front();
}

// The amount stands behind this word: in most lines "for", and "drains" before what the victim loses by it.
void correct_number(std::string& line, std::string_view word, std::int64_t written, std::int64_t real) {
    const std::string old = fmt::format(" {} {}", word, written);
    // Searches from the end, where the amount stands, so that the same words earlier in the line
    // stay. A line without them is left as it is.
    const std::size_t place = line.rfind(old);
    if (place != std::string::npos) line.replace(place, old.size(), fmt::format(" {} {}", word, real));
}

std::int64_t times(std::int64_t amount, double factor) {
    // Never less than 1: 4 points at a factor of 0.1 still count as 1.
    return bound<std::int64_t>(round_even(static_cast<double>(amount) * factor), 1, balance::MOST_POINTS);
}

// One action on its way from target to target.
class Deed {
public:
    Deed(const Fighter& actor, const Choice& choice, const FighterList& targets, Random& random)
        : actor_(actor),
          choice_(choice),
          targets_(targets),
          ability_(actor.ability_for(choice)),
          item_(item_for(actor, choice)),
          boost_(item_ ? 0 : std::min({choice.boost, actor.boost_points, balance::MOST_BOOST})),
          random_(random) {
        // Room for the actor and all targets, so that adding a copy doesn't move those to which a
        // reference is held.
        copies_.reserve(targets.size() + 1);
        // The actor has to be the first, because user() takes the front.
        copies_.push_back(actor);
    }

    Outcome carry_out() {
        std::vector<Report> reports;
        // All targets are met before any is described: the actor may be one of them, and
        // finish_actor still changes him. Report i belongs to target i throughout.
        for (const Fighter* target : targets_) reports.push_back(meet(copy_of(*target)));
        finish_actor(reports);
        for (std::size_t i = 0; i < targets_.size(); ++i) describe(reports[i], **targets_[i], *copy_of(*targets_[i]));

        const bool is_target = std::ranges::find(targets_, &actor_) != targets_.end();
        // An actor outside his own targets gets a report only for changed hit points or barriers,
        // as after a drain. His mana is in each report anyway, through sign.
        if (!is_target && (user()->hp != actor_->hp || user()->barriers != actor_->barriers)) {
            // This report has neither a name nor a line: nothing new happens, and no effect plays.
            describe(reports.emplace_back(), *actor_, *user());
        }
        for (Report& report : reports) sign(report);
        // Has to follow sign, which sets this to true for each report. There is at least one,
        // since obstacle turns away an action without targets.
        reports.back().turn_continues = false;
        for (const Fighter& copy : copies_) {
            // The fallen are named in the last report, after everything that was done to the
            // targets has been told.
            if (!copy->is_alive()) reports.back().drop_ids.push_back(copy.id());
        }
        return {count_down_of(actor_), std::move(reports), std::move(copies_)};
    }

private:
    Fighter& user() { return copies_.front(); }

    Fighter& copy_of(const Fighter& fighter) {
        // Found by id, so an actor who is his own target shares the copy that user() returns, and
        // both changes meet there.
        const auto copy = std::ranges::find(copies_, fighter.id(), &Fighter::id);
        return copy == copies_.end() ? copies_.emplace_back(fighter) : *copy;
    }

    Report meet(Fighter& target) {
        Report report{.name = choice_.name, .anim = ability_ ? ability_->facts().anim : ""};
        if (ability_) user()->mp = actor_->mp; // an ability for all takes its mana once
        if (std::string line = evade(target); !line.empty()) {
            // The ability isn't used on a target who evades, so its cost is taken here. A cost
            // below 0 gives no mana back.
            if (ability_) user()->mp -= std::max<std::int64_t>(0, ability_->facts().cost);
            report.text = std::move(line);
            return report;
        }
        has_met_ = true;
        // Kept because use and attack change the copies directly; the hit points are worked out
        // again from these values.
        const std::int64_t hp = target->hp, own_hp = user()->hp;
        const Tally statuses = target->statuses;
        // Taken before the action, which may change the target's statuses.
        const double factor = damage_factor(*actor_, *target);
        ActionResult result = item_      ? item_->use(*target)
                              : ability_ ? ability_->use(*user(), &*target, random_)
                                         : user()->attack(*target, random_);
        // What the actor gains from a blow on somebody else, as by a drain, grows with the boost
        // too. If he is the target himself, the branches below do this.
        if (&target != &user() && user()->hp > own_hp) restore(*user(), own_hp, user()->hp - own_hp);
        if (result.damage > 0) {
            // What the action itself took, read before the hit points are set anew; the line has
            // this number behind "drains".
            const std::int64_t lost = hp - target->hp;
            report.damage = times(result.damage, factor * boost_factor());
            // Starts from the old hit points, in place of what the action took. Raw damage of 20
            // at a factor of 1.5 makes 30; a target with 25 hit points falls to 0, "for 20"
            // becomes "for 30", and "drains" names 25.
            target->hp = std::max<std::int64_t>(0, hp - report.damage);
            correct_number(result.text, "for", result.damage, report.damage);
            correct_number(result.text, "drains", lost, hp - target->hp);
        } else if (result.damage < 0) {
            // Damage below 0 is healing. 40 points for somebody at 80 of 100 restore 20, and the
            // line says so.
            correct_number(result.text, "for", -result.damage, restore(*target, hp, -result.damage));
        }
        report.text = std::move(result.text);
        take_extras(report, result.extras, target, statuses);
        return report;
    }

    // The line that says how an attack or a skill failed, if it did.
    std::string evade(const Fighter& target) {
        // Spells and items can't be evaded, nor can anything that comes from one's own side.
        const bool aimed = choice_.type == ActionType::attack || choice_.type == ActionType::skill;
        if (!aimed || target.is_member() == actor_.is_member()) return {};
        const auto failed = evasion(*actor_, *target, random_);
        if (!failed) return {};
        return *failed == Evasion::miss ? fmt::format("{} misses {}!", actor_->name, target->name)
                                        : fmt::format("{} dodges {}!", target->name, actor_->name);
    }

    double boost_factor() const { return 1 + balance::BOOST_GAIN * static_cast<double>(boost_); }

    // Returns what was really restored.
    std::int64_t restore(Actor& healed, std::int64_t from, std::int64_t amount) const {
        // Counts from the hit points before the action, so healing that the action has already
        // done isn't added twice.
        healed.hp = std::min(healed.max_hp, from + times(amount, boost_factor()));
        return healed.hp - from;
    }

    void take_extras(Report& report, const ActionExtras& extras, Fighter& target, const Tally& statuses_before) {
        report.hit_count = extras.hit_count;
        if (extras.theft && extras.theft->success) {
            report.gold_delta = extras.theft->gold_delta;
            report.gold_target_id = extras.theft->gold_target_id;
        }
        // One target is enough; later ones don't take it back.
        steps_into_shadow_ |= extras.shadowstep_turns > 0;
        // The fallen keep no statuses and get no new ones.
        if (!target->is_alive()) return end_all_statuses(*target);

        // The ability has put its statuses on unhindered. They are taken back, to go the fight's own way.
        for (const auto& [status, turns] : Tally(target->statuses))
            target->statuses.set(status, statuses_before[status]);
        // Comes after the old statuses are back, or else they would return with them what was just
        // cured.
        clear_statuses(*target, extras.cleared_statuses);
        // A blow wakes the target before new statuses are put on, so that a sleep brought by the
        // same blow lasts.
        if (report.damage > 0) target->statuses.set("sleep", 0);
        if (const auto& broken = extras.barrier_break) {
            target->barriers.physical = std::max<std::int64_t>(0, target->barriers.physical - broken->physical);
            target->barriers.magic = std::max<std::int64_t>(0, target->barriers.magic - broken->magic);
        }
        for (const AppliedStatus& status : extras.applied_statuses) put_on(target, status, report);
        // The special status counts only when the ability lists no statuses of its own.
        if (extras.applied_statuses.empty() && !extras.special.empty()) {
            put_on(target, {extras.special, extras.duration}, report);
            // A fixed ability says how many turns are left now, also when that is fewer than before.
            if (report.words.empty()) target->statuses.set(extras.special, extras.duration);
        }
        // When at least one status took hold, the line stays as the ability wrote it.
        if (report.applied_statuses.empty() && !report.words.empty()) say_who_stopped_it(report, *target);
    }

    // Says what stopped a status, in place of what the line claims that it has done.
    void say_who_stopped_it(Report& report, const Actor& target) const {
        std::string& line = report.text;
        // Without damage the line has nothing to tell but the status, so it is written anew.
        if (report.damage == 0) line = fmt::format("{} uses {}!", actor_->name, report.name);
        // Cuts off the claim, from the last " Wolf is " on. If there is none, rfind gives npos,
        // and substr keeps the whole line.
        line = line.substr(0, line.rfind(fmt::format(" {} is ", target.name)));
        // Only the first reason is told, even if several statuses were stopped for different ones.
        const bool was_barrier = report.words.front() == Report::BLOCKED;
        line += fmt::format(fmt::runtime(was_barrier ? " {}'s barrier holds." : " {} shakes it off."), target.name);
    }

    void put_on(Fighter& target, const AppliedStatus& status, Report& report) {
        const auto [taken, word] = afflict(target, status, random_);
        if (!taken) {
            // Each reason is listed once, however many statuses it stopped.
            if (std::ranges::find(report.words, word) == report.words.end()) report.words.emplace_back(word);
            return;
        }
        // Replaces any earlier taunt: the target is now bound to this actor alone.
        if (taken->name == "taunted") target->taunt_target_ids = {actor_.id()};
        report.applied_statuses.push_back(*taken);
    }

    void finish_actor(const std::vector<Report>& reports) {
        const auto own = std::ranges::find(targets_, &actor_);
        // What the actor has just put on himself is handed over separately, so that count_down can
        // tell it from older statuses.
        count_down(user(), own == targets_.end()
                               ? std::vector<AppliedStatus>()
                               : reports[static_cast<std::size_t>(own - targets_.begin())].applied_statuses);
        // A step into the shadow that began with this action doesn't lose a turn at once.
        if (!steps_into_shadow_ && user()->shadowstep_turns > 0) --user()->shadowstep_turns;
    }

    void sign(Report& report) {
        report.actor_id = actor_.id();
        report.action_type = name_of(choice_.type);
        report.actor_mp = user()->mp;
        const std::int64_t spent = has_met_ ? boost_ : 0; // who misses everybody keeps his points
        // Counted from the original, since the copy's points aren't spent: 3 points with a boost
        // of 2 leave 1.
        if (actor_.is_member()) report.actor_bp = actor_.boost_points - spent;
        report.boost = spent;
        // Also reported when it has just run out, so that the 0 is told.
        if (steps_into_shadow_ || actor_->shadowstep_turns > 0) report.shadowstep_turns = user()->shadowstep_turns;
        report.turn_continues = true;
    }

    const Fighter& actor_;
    const Choice& choice_;
    const FighterList& targets_;
    const Ability* ability_;
    const Item* item_;
    const std::int64_t boost_;
    Random& random_;
    std::vector<Fighter> copies_; // the actor first
    bool has_met_ = false;        // at least one of the targets
    bool steps_into_shadow_ = false;
};

// Why a choice comes to nothing; empty when it can be carried out.
std::string obstacle(const Fighter& actor, const Choice& choice, const FighterList& targets) {
    if (!targets.empty()) {
        if (choice.type == ActionType::attack) return {};
        if (const Ability* ability = actor.ability_for(choice)) return refusal(*actor, *ability);
        // An item is judged by its first target. A choice that matches neither an ability nor an
        // item of the actor falls through to the lost turn.
        if (const Item* item = item_for(actor, choice)) return refusal(*item, **targets.front());
    }
    return fmt::format("{} loses the turn.", actor->name);
}

} // namespace

Outcome work_out(const Fighters& fighters, const Fighter& actor, const Choice& choice, Random& random) {
    FighterList targets = targets_of(fighters, actor, choice);
    if (std::string line = obstacle(actor, choice, targets); !line.empty()) {
        return idle_turn(actor, std::string(name_of(ActionType::pass)), std::move(line));
    }
    // An actor who is among his own targets comes last, since he may not live through it.
    std::ranges::stable_partition(targets, [&](const Fighter* target) { return target != &actor; });
    return Deed(actor, choice, targets, random).carry_out();
}

Outcome work_out_tick(const Fighter& actor) {
    const auto [damage, causes] = suffering_of(actor);
    // An outcome without reports: nothing hurts the fighter, so there is nothing to tell.
    if (damage == 0) return {};
    Fighter later = actor;
    later->hp = std::max<std::int64_t>(0, later->hp - damage);
    Report report{.actor_id = actor.id(),
                  .action_type = std::string(Report::TICK),
                  .text = fmt::format("{} suffers {} damage ({})!", actor->name, damage,
                                      title_case(replace_all(join(causes, ", "), "_", " "))),
                  .damage = damage};
    if (!later->is_alive()) {
        // Done before describe, so that the report shows the fallen without statuses.
        end_all_statuses(*later);
        report.drop_ids = {actor.id()};
    }
    // Replaces the damage by what was really lost, unless the tick kills: 12 damage at 5 hit
    // points stays 12.
    describe(report, *actor, *later);
    return {.reports = {std::move(report)}};
}

Outcome work_out_skip(const Fighter& actor, std::string_view status) {
    // Only these two need another form to fit behind "is"; other statuses are put there as they
    // are.
    const std::string_view state = status == "stun" ? "stunned" : status == "sleep" ? "asleep" : status;
    return idle_turn(actor, fmt::format("{}{}", Report::SKIP, status), fmt::format("{} is {}!", actor->name, state));
}

Outcome work_out_charging(const Fighter& actor, Charge charge) {
    // Makes its own copy of the label, since the charge is moved into the report further down.
    const std::string what = charge.action.type == ActionType::attack ? "an attack" : charge.label;
    Outcome outcome =
        idle_turn(actor, std::string(Report::CHARGING), fmt::format("{} is charging {}...", actor->name, what));
    // idle_turn makes exactly one report, so the front is the one that carries the charge.
    outcome.reports.front().charge = std::move(charge);
    return outcome;
}

} // namespace qm
