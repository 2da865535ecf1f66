/*
 * Gives the usual pace to everybody but the wearers of fast boots, who are known by the item's
 * name or by one of its tags, in upper or lower case.
 */
#include "world/pace.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"

namespace qm {
namespace {

constexpr double FASTER = 1.5;

} // namespace

bool wears_fast_boots(const Player& player) {
    const std::optional<Item>& boots = player.gear[GearSlot::boots];
    if (!boots) return false;
    if (equal_ignoring_case(trim(boots->name), "Bunny Slippers")) return true;
    return std::any_of(boots->tags.begin(), boots->tags.end(), [](const std::string& tag) {
        const std::string name = lower(tag);
        return name == "bunny" || name == "afterimage" || name == "bunny_slippers";
    });
}

Pace pace_of(const Player& player) {
    const Pace usual;
    if (!wears_fast_boots(player)) return usual;
    // Whole milliseconds, and never shorter than all four frames of the walk.
    const Milliseconds frame(std::floor(usual.frame.count() / FASTER));
    // With a usual step of 320 and frame of 80, the frame becomes 53 and the step 213, just above
    // four frames, 212.
    return {std::max(Milliseconds(std::floor(usual.step.count() / FASTER)), 4 * frame), frame};
}

} // namespace qm
