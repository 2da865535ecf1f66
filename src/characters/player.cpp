/*
 * Sets up a new character with base stats and full health, keeps his bag in stacks, and works out
 * his plain blow. The maxima are computed from level and class, so the level has to be set before
 * them. Of the two fighters a blow changes only the target's hp, and the result tells the damage
 * as rolled, even if fewer hp were left.
 */
#include "characters/player.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "characters/hair.h"
#include "characters/skill_points.h"
#include "model/job_class.h"

namespace qm {

void Inventory::add(const Item& item, std::int64_t quantity) {
    const auto same = std::find_if(stacks.begin(), stacks.end(),
                                   [&](const StackedItem& stack) { return stack.item.name == item.name; });
    if (same == stacks.end()) {
        stacks.push_back({item, quantity});
    } else {
        // The stack keeps the item it began with; other fields of the new one are dropped.
        same->quantity += quantity;
    }
}

void Inventory::set_aside(const json::value& item) {
    // A weapon that is also the vanity weapon comes twice.
    const json::value entry{{"item", item}, {"quantity", 1}};
    if (std::find(unreadable.begin(), unreadable.end(), entry) == unreadable.end()) unreadable.push_back(entry);
}

void Inventory::take_one(std::size_t index) {
    // `at` throws for a bad index before anything is changed. Erasing moves the later stacks down
    // by one.
    if (--stacks.at(index).quantity < 1) stacks.erase(stacks.begin() + static_cast<std::ptrdiff_t>(index));
}

Player::Player(std::int64_t tile_x, std::int64_t tile_y, std::string called)
    : id(called), uuid(new_uuid()), x(tile_x), y(tile_y) {
    name = std::move(called);
    level = 1;
    gold = 1;
    stats = BASE_STATS;
    const Maxima maxima = compute_max_hp_mp(level, jobclass);
    hp = max_hp = maxima.hp;
    mp = max_mp = maxima.mp;
    barriers = {1, 1, 1, 1};
    look.hair_style = DEFAULT_HAIR_STYLE;
}

ActionResult Player::attack(Actor& target, Random& random) {
    const std::int64_t base = 5 + stats.get("STR", 5);
    const bool critical = random.chance(static_cast<double>(stats["LCK"]) / 100.0);
    const double variance = random.real(0.85, 1.15);
    const double varied = static_cast<double>(base) * (critical ? 2.0 : 1.0) * variance;
    const std::int64_t mitigation = floor_div<std::int64_t>(target.stats["DEF"], 2);
    // With STR 5, DEF 5 and a variance of 1.0 this is 10 - 2 = 8, or 20 - 2 = 18 when critical.
    // However strong the defence, 1 gets through.
    const std::int64_t damage = std::max<std::int64_t>(1, round_even(varied - static_cast<double>(mitigation)));
    target.hp = std::max<std::int64_t>(0, target.hp - damage);
    log_line("[ATK] {} -> {}: base={} crit={} variance={:.3f} varied={:.2f} mitigation={} dmg={} target_hp={}", name,
             target.name, base, critical, variance, varied, mitigation, damage, target.hp);
    return ActionResult(fmt::format("{} hits {} for {}!{}", name, target.name, damage, critical ? " (CRITICAL!)" : ""),
                        damage);
}

// Without `qm::` the name would find this very method and not the free function.
std::optional<ActionResult> Player::respec_skill_tree() { return qm::respec_skill_tree(*this); }

} // namespace qm
