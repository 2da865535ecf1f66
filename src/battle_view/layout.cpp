/*
 * Works out where everybody in a fight stands and how large he is, from the screen's size alone.
 * The constructor fixes the rail, the scene's lower edge and a patch of ground for each side. A
 * slot is a point in such a patch with a scale and a depth, and enemy_place() or member_place()
 * turns it into a rectangle that keeps clear of the scene's upper and lower edges. An enemy's slot
 * number comes from enemy_slot_number() first.
 */
#include "battle_view/layout.h"

#include <algorithm>
#include <iterator>

#include "base/numbers.h"

namespace qm::battle_view {
namespace {

// The offsets are parts of the cluster's size, from its anchor.
struct SlotPlan {
    double across, down, scale, depth;
};

// clang-format off
constexpr SlotPlan ENEMY_PLANS[Layout::ENEMY_SLOTS] = {
    {-0.34,  0.08, 1.00, 0.06},
    {-0.12,  0.00, 0.96, 0.18},
    { 0.08,  0.10, 1.02, 0.10},
    {-0.03, -0.26, 0.90, 0.48},
    { 0.23, -0.30, 0.86, 0.58},
    { 0.36, -0.18, 0.92, 0.40},
};
// A few enemies stand well apart. From five on they take the slots in order.
constexpr std::size_t SLOTS_OF_FEW[][4] = {{1}, {0, 4}, {0, 3, 5}, {0, 2, 3, 4}};
// clang-format on

constexpr int SMALLEST_SIDE = 16, SMALLEST_ENEMY = 64, SMALLEST_VISIBLE = 36, SMALLEST_MEMBER = 40;
constexpr int HEADROOM = 10;

int nearest(double value) { return int(round_even(value)); }

// Members stand in a slanting line, the first at the back and smallest, the last in front. Four of
// them spread over 0.64 of the patch, from -0.32 to 0.32, with scales from 0.86 to 1.04. The
// spread reaches its limit of 0.88 with six. One alone is handled first, as there would be no gap
// to divide by.
SlotPlan member_plan(std::size_t index, std::size_t count) {
    if (count < 2) return {0, -0.14, 1, 0.3};
    const auto gaps = double(count - 1), along = double(index) / gaps;
    const double span = std::min(0.88, 0.22 + 0.14 * gaps);
    return {-span / 2 + double(index) * span / gaps, -0.3 + 0.22 * along, 0.86 + 0.18 * along, 0.88 - 0.76 * along};
}

// A size, enlarged so that what measures `has` now measures `least`.
Size raised(Size size, int has, int least) {
    // Never shrinks, and returns early on 0, which could not be divided by. If 30 must become 36,
    // a size of 50 by 100 grows to 60 by 120.
    if (has <= 0 || has >= least) return size;
    const double by = double(least) / has;
    return {nearest(size.w * by), nearest(size.h * by)};
}

Size enemy_size(const Build& build, const Slot& slot, const Breath& breath) {
    const Size base = build.picture.empty() ? Size{Layout::ACTOR_SIDE, Layout::ACTOR_SIDE} : build.picture;
    const Size visible = build.visible.empty() ? base : build.visible.size();
    const double longer = std::max(base.w, base.h), boost = build.doubled ? 2 : 1;
    // Small pictures are brought up to ACTOR_SIDE, or twice that for a boss; larger ones are still
    // enlarged at least 2 or 1.25 times. An enemy 32 wide gets factor 4, one of 128 gets 2 and a
    // boss of 256 gets 1.25.
    const double factor =
        build.boss ? std::max(2 * Layout::ACTOR_SIDE / longer, 1.25) : std::max(Layout::ACTOR_SIDE / longer, 2.0);
    const auto side = [&](int length, double breathing) {
        const int at_rest = std::max(SMALLEST_SIDE, int(length * factor * slot.scale * boost));
        return std::max(SMALLEST_SIDE, int(at_rest * breathing));
    };
    Size size{side(base.w, breath.wide), side(base.h, breath.high)};
    if (build.boss) return size;

    // No less than twice the painted size, whatever the slot's scale: a picture of 64 at scale
    // 0.86 comes to 110 and is raised to 128 again. One of 32 also comes to 110, but needs only 64
    // and stays smaller at the back.
    size = raised(size, std::max(size.w, size.h), std::max(SMALLEST_ENEMY, nearest(2 * longer * boost)));
    // A figure may fill little of its picture, so the visible part has a minimum of its own. If 8
    // of 64 pixels are visible, a size of 128 shows 16 and grows to 288.
    const int seen =
        std::max(nearest(double(size.w) * visible.w / base.w), nearest(double(size.h) * visible.h / base.h));
    return raised(size, seen, SMALLEST_VISIBLE);
}

} // namespace

Layout::Layout(Size size) : screen(size) {
    rail_width = std::max(220, int(size.w * 0.18));
    rail_x = size.w - rail_width - 24;
    bottom = size.h - std::max(46, int(size.h * 0.08));

    // At 1280 by 720 the scene ends at 663, the ground lies at 455 and the patches are 216 deep.
    const int ground = bottom - std::max(126, int(size.h * 0.29)), depth = std::max(160, int(size.h * 0.3));
    enemies_ = {{int(size.w * 0.37), int(ground + size.h * 0.01)}, {std::max(200, int(size.w * 0.21)), depth}};
    party_ = {{std::min(rail_x - 62, int(size.w * 0.69)), int(ground + size.h * 0.005)},
              {std::max(180, int(size.w * 0.17)), depth}};
}

Point Layout::Cluster::at(double across, double down) const {
    return anchor + Point{int(across * size.w), int(down * size.h)};
}

std::size_t Layout::enemy_slot_number(std::size_t index, std::size_t count) {
    // The first condition also rules out a count of 0 before 1 is subtracted. Two enemies take
    // slots 0 and 4; from five on the index is the slot, and a seventh shares slot 5 with the
    // sixth.
    if (index < count && count <= std::size(SLOTS_OF_FEW)) return SLOTS_OF_FEW[count - 1][index];
    return std::min(index, ENEMY_SLOTS - 1);
}

Slot Layout::enemy_slot(std::size_t number) const {
    // Not checked: the number has to be below ENEMY_SLOTS, as enemy_slot_number() ensures.
    const SlotPlan& plan = ENEMY_PLANS[number];
    return {enemies_.at(plan.across, plan.down), plan.scale, plan.depth};
}

Slot Layout::member_slot(std::size_t index, std::size_t count) const {
    const SlotPlan plan = member_plan(index, count);
    return {party_.at(plan.across, plan.down), plan.scale, plan.depth};
}

// It is the visible body that stands on the slot, wherever in its picture it was painted.
Rect Layout::enemy_place(const Build& build, const Slot& slot, const Breath& breath) const {
    const Size size = enemy_size(build, slot, breath);
    double across = 0.5, down = 1;
    if (!build.visible.empty()) {
        // The limits keep an oddly placed body from shifting the picture too far. If the body ends
        // at 48 of 64 pixels, `down` is 0.75, and a picture 128 high starts 96 above the foot.
        across = bound(double(build.visible.centre().x) / build.picture.w, 0.2, 0.8);
        down = bound(double(build.visible.bottom()) / build.picture.h, 0.45, 1.0);
    }
    Point at = slot.foot - Point{nearest(size.w * across), nearest(size.h * down)} + breath.offset;
    if (build.boss) at = at + Point{int(screen.w * 0.03), -int(size.h * 0.05)};
    return {std::min(at.x, rail_x - size.w - 40), bound(at.y, HEADROOM, bottom - size.h - 8), size.w, size.h};
}

Rect Layout::member_place(const Slot& slot, const Breath& breath) const {
    const int side = std::max(SMALLEST_MEMBER, int(ACTOR_SIDE * slot.scale));
    const Size size{int(side * breath.wide), int(side * breath.high)};
    const auto within = [&](int y) { return bound(y, HEADROOM, bottom - size.h - 10); };
    // The resting place is bounded before the breath is added, and the sum once more. Somebody
    // pushed down to the upper limit of 10 can so still sink to 12 with a breath of 2, where a
    // single bound would hold him still.
    return {slot.foot.x - size.w / 2 + breath.offset.x, within(within(slot.foot.y - size.h) + breath.offset.y), size.w,
            size.h};
}

Rect Layout::fitted(Rect panel) const {
    // The size is cut first, so that the upper limits for the position cannot fall below 0. On a
    // screen 1280 wide, a panel of 300 at 1200 moves to 980.
    panel.w = bound(panel.w, 2, screen.w);
    panel.h = bound(panel.h, 2, bottom);
    return {bound(panel.x, 0, screen.w - panel.w), bound(panel.y, 0, bottom - panel.h), panel.w, panel.h};
}

} // namespace qm::battle_view
