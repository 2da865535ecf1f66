/*
 * Casts spells that have no code of their own: the cost is paid first, then the target, or the
 * caster if there is none, takes damage or is healed through heal_by_spell.
 */
#include "rules/plain_ability.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/numbers.h"
#include "model/job_class.h"

namespace qm {

ActionResult PlainAbility::use(Actor& user, Actor* target, Random&) const {
    if (!is_spell()) return {fmt::format("{} uses {}!", user.name, name())};
    if (user.mp < facts().cost) return {fmt::format("{} doesn't have enough MP!", user.name)};
    Actor& receiver = target ? *target : user;
    user.mp -= facts().cost;
    if (facts().damage < 0) {
        const std::int64_t healed = heal_by_spell(receiver, -facts().damage);
        // Healing is reported as negative damage: 20 HP restored gives -20.
        return {fmt::format("{} casts {} and heals {} for {} HP!", user.name, name(), receiver.name, healed), -healed};
    }
    const std::int64_t damage =
        std::max<std::int64_t>(0, facts().damage + floor_div<std::int64_t>(user.stats["INT"], 3));
    receiver.hp = std::max<std::int64_t>(0, receiver.hp - damage);
    return {fmt::format("{} casts {} for {} damage!", user.name, name(), damage), damage};
}

std::int64_t heal_by_spell(Actor& target, std::int64_t amount) {
    // The current hit points are among the candidates, so the maximum can't lie below them. If the
    // class gives no more than 100, a heal of 30 restores 10 at 90 of 100, and 30 at 100 of 100.
    const std::int64_t most = std::max(
        {target.max_hp, target.hp, compute_max_hp_mp(std::max<std::int64_t>(1, target.level), target.jobclass).hp});
    const std::int64_t healed = most > target.hp ? std::min(amount, most - target.hp) : amount;
    target.hp += healed;
    return healed;
}

} // namespace qm
