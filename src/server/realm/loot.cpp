/*
 * Decides which items a member gets from the monsters beaten in one victory. Each roll draws
 * twice: dropped() settles what the monsters leave, and a second draw for each of those items
 * settles whether the member keeps it. A single boss among the beaten sets the keep chance for the
 * items of the others too.
 */
#include "server/realm/loot.h"

#include <algorithm>

#include "base/log.h"

namespace qm {
namespace {

constexpr double KEEP_CHANCE = 0.3, KEEP_CHANCE_WITH_BOSS = 0.2;
constexpr double LEAST_WEIGHT = 0.0001;

const json::object* pick_one(const std::vector<Bounty::Drop>& drops, Random& random) {
    double total = 0;
    for (const Bounty::Drop& drop : drops) total += std::max(LEAST_WEIGHT, drop.chance);
    double rest = random.unit() * total;
    for (const Bounty::Drop& drop : drops) {
        rest -= std::max(LEAST_WEIGHT, drop.chance);
        // With weights 1 and 3 and a draw of 0.5, rest starts at 2, falls to 1 and then to -2, so
        // the second drop is picked. The last drop is taken even if rounding leaves rest at 0 or
        // above; nullptr comes only from an empty list.
        if (rest < 0 || &drop == &drops.back()) return &drop.item;
    }
    return nullptr;
}

} // namespace

Loot::Loot(std::vector<const Bounty*> beaten, double multiplier) : beaten_(std::move(beaten)) {
    const bool with_boss = std::any_of(beaten_.begin(), beaten_.end(), [](const Bounty* one) { return one->boss; });
    // A multiplier of 2 gives 0.6 without a boss and 0.4 with one; the cap keeps it a probability.
    keep_chance_ = std::min(1.0, (with_boss ? KEEP_CHANCE_WITH_BOSS : KEEP_CHANCE) * multiplier);
}

json::array Loot::dropped(Random& random) const {
    json::array items;
    for (const Bounty* one : beaten_) {
        if (one->leaves_one_item) {
            if (const json::object* item = pick_one(one->drops, random)) items.push_back(*item);
            continue;
        }
        for (const Bounty::Drop& drop : one->drops) {
            if (random.chance(drop.chance)) items.push_back(drop.item);
        }
    }
    return items;
}

json::array Loot::roll(const std::string& member, Random& random) const {
    const json::array items = dropped(random);
    json::array kept;
    for (const json::value& item : items) {
        if (random.chance(keep_chance_)) kept.push_back(item);
    }
    if (kept.empty() && !items.empty()) {
        log_line("[SERVER][LOOT] gate kept none for {}; granting fallback 1/{} item at p={:.3f}", member, items.size(),
                 keep_chance_);
        kept.push_back(items[static_cast<std::size_t>(random.whole(0, std::ssize(items) - 1))]);
    }
    return kept;
}

} // namespace qm
