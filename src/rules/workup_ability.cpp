/*
 * Makes a usable Ability out of an ability spec of the catalogue. The spec's wording drives
 * WorkupAbility::use, which pays the MP, rolls for success, picks a roll variant, strikes, heals,
 * raises barriers, cleanses and applies statuses, in that order. The damage done decides who
 * receives the healing and barriers and which sentence is returned. Barrier breaks are only
 * reported in the extras and change no barrier here.
 */
#include "rules/workup_ability.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "base/words.h"
#include "model/actor.h"
#include "rules/scan.h"
#include "rules/status.h"

namespace qm {
namespace {

AbilityFacts facts_of(const AbilitySpec& spec) {
    // A passive ability counts as a skill even if its kind is "spell", and then shows no damage
    // among its facts.
    const bool spell = !spec.passive && spec.kind == "spell";
    return {.name = spec.name,
            .kind = spell ? AbilityKind::spell : AbilityKind::skill,
            .cost = spec.resource_cost,
            .description = spec.description,
            .passive = spec.passive,
            .target_group = spec.target_group,
            .damage = spell ? spec.base_damage_value : 0,
            .anim = underscored(spec.name),
            .cast_time = spec.cast_time};
}

struct Blow {
    std::int64_t damage = 0, hits = 0;
};

// Each hit meets the target's defence for itself.
Blow strike(Actor& target, const HitWords& words, std::int64_t bonus, std::string_view channel) {
    // Without a base there is no blow at all; a scaling bonus alone does not make one.
    if (words.base <= 0) return {};
    // A target that does not bleed is still hit once.
    const std::int64_t hits = words.per_bleed_stack
                                  ? bound(target.statuses["bleed_stacks"], std::int64_t{1}, LARGEST_WRITTEN_NUMBER)
                                  : words.hits;
    // The bonus goes into each hit before mitigation: with base 10, bonus 4 and 3 hits,
    // mitigate_damage gets 14 and its result counts three times.
    const std::int64_t one =
        std::min(mitigate_damage(target.stats, words.base + bonus, channel), LARGEST_WRITTEN_NUMBER);
    const std::int64_t damage = std::min(one * hits, LARGEST_WRITTEN_NUMBER);
    // HP stop at 0, but the full damage is returned: 12 damage against 5 HP leaves 0 and reports
    // 12.
    target.hp = std::max<std::int64_t>(0, target.hp - damage);
    return {damage, hits};
}

std::int64_t heal_amount(const AbilitySpec& spec, const Actor& caster, std::int64_t bonus, std::int64_t damage) {
    const AbilityWording& wording = spec.wording;
    // Without a heal value, only an ability that mentions healing and did no damage goes on.
    if (spec.base_heal_value <= 0 && (!wording.mentions_heal || damage > 0)) return 0;
    // Rounded down: 25 percent of 45 damage heals 11.
    if (wording.heal_percent && damage > 0) return damage * *wording.heal_percent / 100;
    // It grows faster than all others: the whole INT counts, and not a part of it.
    if (equal_ignoring_case(trim(spec.name), "healing light")) {
        // Without a value of its own it starts from 30, so INT 12 heals 42. A negative INT takes
        // nothing away.
        return (spec.base_heal_value == 0 ? 30 : spec.base_heal_value) + std::max<std::int64_t>(0, caster.stats["INT"]);
    }
    // Only half the bonus counts, rounded toward zero: 20 with a bonus of 7 heals 23.
    return spec.base_heal_value + bonus / 2;
}

} // namespace

// The spec must not be null. The base class is set up before the members, so facts_of reads the
// spec before it is moved away.
WorkupAbility::WorkupAbility(std::shared_ptr<const AbilitySpec> spec, std::int64_t rank)
    : Ability(facts_of(*spec)), spec_(std::move(spec)), rank_(std::max<std::int64_t>(1, rank)) {}

ActionResult WorkupAbility::use(Actor& user, Actor* given_target, Random& random) const {
    const AbilityWording& wording = spec_->wording;
    if (facts().passive) {
        return {fmt::format("{} has {} (Passive).", user.name, name()), 0, {.workup_ability = true}};
    }
    if (facts().cost > user.mp) return {fmt::format("{} doesn't have enough MP for {}!", user.name, name())};
    // A negative cost gives no MP back. The MP are paid before the success roll, so a failed
    // attempt costs them too.
    user.mp -= std::max<std::int64_t>(0, facts().cost);

    Actor& target = given_target ? *given_target : user;
    ActionExtras extras{.cast_time = spec_->cast_time, .workup_ability = true};
    // The random source is asked only if the wording names a chance. A chance of 100 cannot fail,
    // as the number drawn does not exceed 100.
    if (wording.success_percent && random.real(0, 100) > static_cast<double>(*wording.success_percent)) {
        return {fmt::format("{} uses {}, but it fails!", user.name, name()), 0, std::move(extras)};
    }
    HitWords hits = wording.damage;
    std::string roll;
    if (wording.rolls.any()) {
        const RollVariant variant = pick_roll_variant(wording.rolls, random.real(0, 100));
        hits = variant.hits;
        roll = fmt::format(" ({} Roll)", variant.label);
    }

    const std::int64_t bonus = scale_bonus(user.stats, wording.scaling);
    const Blow blow = strike(target, hits, bonus, spec_->damage_channel);
    // What an ability gives besides its damage is for the one who strikes, not for the one who is struck.
    Actor& receiver = blow.damage > 0 ? user : target;
    const std::int64_t heal = std::max<std::int64_t>(0, heal_amount(*spec_, user, bonus, blow.damage));
    // Only missing HP are filled: at 45 of 50, a heal of 12 gives 5. Somebody above the maximum
    // gains nothing and loses nothing.
    const std::int64_t healed = std::min(heal, std::max<std::int64_t>(0, receiver.max_hp - receiver.hp));
    receiver.hp += healed;
    // Asked before cleansing and before new statuses, so a "brittle" that this same use takes away
    // still blocks the barrier, and one that it brings does not.
    if (!receiver.has_status("brittle")) {
        receiver.barriers.physical += wording.barrier_gain.physical;
        receiver.barriers.magic += wording.barrier_gain.magic;
    }
    if (wording.barrier_break.any()) {
        extras.barrier_break = BarrierBreak{wording.barrier_break.physical, wording.barrier_break.magic};
    }

    // Cleansing comes first, so that a status which the ability both removes and applies is there
    // afterwards. The strike has already counted the bleed stacks by now.
    extras.cleared_statuses = clear_statuses(target, wording.cleansed);
    for (const AppliedStatus& status : wording.statuses) apply_status(target, status);
    extras.applied_statuses = wording.statuses;
    if (!wording.statuses.empty()) {
        // Only the first status is named here, with the duration as written, even if a longer one
        // was already running.
        extras.special = canonical_status_name(wording.statuses.front().name);
        extras.duration = wording.statuses.front().duration;
    }

    const bool cleansed = !extras.cleared_statuses.empty();
    const std::string cleansed_too = cleansed ? fmt::format(" {} is cleansed.", target.name) : "";
    if (blow.damage > 0) {
        extras.hit_count = blow.hits;
        return {fmt::format("{} uses {} on {} for {} damage!{}{}", user.name, name(), target.name, blow.damage, roll,
                            cleansed_too),
                blow.damage, std::move(extras)};
    }
    // Decided by the heal and not by what it filled, so a target at full health reads "for 0 HP".
    // Healing is returned as a negative amount, damage as a positive one.
    if (heal > 0) {
        return {
            fmt::format("{} uses {} and heals {} for {} HP!{}", user.name, name(), target.name, healed, cleansed_too),
            -healed, std::move(extras)};
    }
    const std::string deed = cleansed ? fmt::format(" and cleanses {}!", target.name) : "!";
    const std::string affected = wording.statuses.empty() ? "" : fmt::format(" {} is affected.", target.name);
    return {fmt::format("{} uses {}{}{}", user.name, name(), deed, affected), 0, std::move(extras)};
}

json::object WorkupAbility::to_dict() const {
    json::object object{{"name", name()}, {"description", facts().description}, {"cost", facts().cost}};
    if (is_spell()) {
        object["damage"] = facts().damage;
    } else {
        object["skill_type"] = facts().passive ? "passive" : "active";
    }
    object["source"] = "workup";
    object["spec_id"] = spec_->id;
    object["base_name"] = spec_->base_name;
    object["section"] = spec_->section;
    object["tree_owner"] = spec_->tree_owner;
    object["rank"] = rank_;
    object["kind"] = is_spell() ? "spell" : "skill";
    object["target_group"] = spec_->target_group;
    return object;
}

AbilityPtr create_workup_ability(std::string_view name, std::int64_t rank, std::string_view section,
                                 std::string_view kind) {
    auto spec = find_workup_ability(name, section, kind);
    // An ability that is not found gives null, so callers have to check.
    return spec ? std::make_shared<const WorkupAbility>(std::move(spec), rank) : nullptr;
}

} // namespace qm
