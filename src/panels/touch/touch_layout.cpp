/*
 * Works out where the round touch buttons lie for one scene and which control a point belongs to.
 * The TouchLayout constructor derives all sizes from the shorter side of the screen, then places
 * the D-pad, the face buttons and the utility row. The row comes after the face buttons because it
 * needs their pitch, and the slop comes last because it needs both groups. The queries read only
 * what the constructor stored, so a changed scene needs a new layout.
 */
#include "panels/touch/touch_layout.h"

#include <cstdlib>

#include "base/numbers.h"

namespace qm {
namespace {

using enum TouchButton;

constexpr int MENU_LIST_MIDDLE = 190, MENU_LIST_BOTTOM = 528;

int rounded(double value) { return static_cast<int>(round_even(value)); }
// Drops the fraction before bounding, so 67.9 counts as 67.
int cut(double value, int least, int most = 1'000) { return bound(static_cast<int>(value), least, most); }

std::int64_t squared_distance(Point a, Point b) {
    // The differences are widened to 64 bits before they are multiplied, so the squares don't
    // overflow an int.
    const std::int64_t dx = a.x - b.x, dy = a.y - b.y;
    return dx * dx + dy * dy;
}

bool within(Point at, Point centre, double radius) { return double(squared_distance(at, centre)) <= radius * radius; }

// What all sizes are derived from.
struct Measures {
    // On a 1920 by 1080 screen with ui_scale 1.15 the factor is 1.035, so base is 1080 * 0.06 *
    // 1.035 = 67 and margin is 67 * 0.52 = 34.
    explicit Measures(const TouchScene& scene)
        : base(cut(std::min(scene.screen.w, scene.screen.h) * 0.06 * bound(scene.ui_scale * 0.9, 0.9, 1.35), 48)),
          margin(cut(base * 0.52, 18)) {}
    // base must stay declared before margin: members are initialised in this order, and margin is
    // computed from base.
    int base, margin;
};

// With the menu open the D-pad lies low, under the list.
int floor_in_menu(const TouchScene& scene, int margin) {
    return (scene.condition.empty() ? scene.screen.h : scene.condition.y) - std::max(2, rounded(margin * 0.1));
}

Point dpad_middle(const TouchScene& scene, int margin, int radius, int step) {
    const int reach = step + radius;
    // Outside the menu the wanted x is 0, which the lower bound raises until the pad's left edge
    // lies on the margin.
    const int x = bound(scene.menu_open ? MENU_LIST_MIDDLE : 0, margin + reach, scene.screen.w - margin - reach);
    if (scene.menu_open) return {x, floor_in_menu(scene, margin) - reach};

    const int lowest = scene.screen.h - margin - reach;
    // The outer min keeps highest from passing lowest on a short screen, so the two remain a valid
    // range for bound.
    const int highest = std::min(lowest, std::max(margin + reach, static_cast<int>(scene.screen.h * 0.22)));
    const int y = bound(static_cast<int>(scene.screen.h * 0.76), highest, lowest);
    const Rect whole = Rect(x, y, 0, 0).inset(-reach);
    if (whole.cut(scene.chat).empty()) return {x, y};
    return {x, std::max(highest, scene.chat.y - std::max(8, radius / 3) - reach)};
}

void lay_out_dpad(TouchLayout& layout, const TouchScene& scene, const Measures& sizes) {
    // A step is about 1.58 radii and the reach one radius more, 2.58, so the whole pad is twice
    // that across.
    constexpr double RADII_ACROSS = 5.16;
    // There it is no larger than the room below the list, whose foot tells gold and time.
    const int room = scene.menu_open ? floor_in_menu(scene, sizes.margin) - MENU_LIST_BOTTOM : scene.screen.h;
    const int radius = cut(std::min(sizes.base * 0.8 * scene.scales.of(Zone::dpad), room / RADII_ACROSS), 26, 92);
    const int step = radius + cut(radius * 0.58, 16);
    const Point middle = dpad_middle(scene, sizes.margin, radius, step);
    // left must stay first, since on_thumb_controls measures the step from dpad[0].
    layout.dpad = {{left, middle - Point{step, 0}, radius},
                   {up, middle - Point{0, step}, radius},
                   {right, middle + Point{step, 0}, radius},
                   {down, middle + Point{0, step}, radius}};
    layout.dpad_center = middle;
    // A finger may land beside the drawn button. With radius 53 and step 83 the hit radius is 65,
    // the dead zone 8 and the outer radius 65 + 83 + 19 = 167.
    layout.dpad_hit_r = std::max(30, rounded(radius * 1.22));
    layout.dpad_deadzone = std::max(6, rounded(radius * 0.16));
    layout.dpad_outer_r =
        std::max(layout.dpad_hit_r + step + std::max(8, rounded(radius * 0.35)), rounded(step * 1.95));
}

std::vector<RoundButton> face_buttons(const TouchScene& scene, const Measures& sizes) {
    const int radius = cut(sizes.base * 0.76 * scene.scales.of(Zone::face), 26, 92);
    const int pitch = 2 * radius + cut(radius * 0.34, 10);
    const Point corner{scene.screen.w - sizes.margin - radius, scene.screen.h - sizes.margin - radius};
    // The first two must stay neighbours in one row, because the constructor takes the pitch from
    // their distance.
    return {{interact, corner, radius},
            {spell, corner - Point{pitch, 0}, radius},
            {item, corner - Point{0, pitch}, radius},
            {scene.in_combat ? back : menu, corner - Point{pitch, pitch}, radius}};
}

std::vector<RoundButton> utility_row(const TouchScene& scene, const Measures& sizes, int face_pitch) {
    constexpr TouchButton NAMES[] = {chat, quest, online, shop, leaderboard, codex};
    // Bounded twice: first the plain size, then the size after the player's scale, which has a
    // wider range.
    const int radius = cut(cut(sizes.base * 0.45, 18, 36) * scene.scales.of(Zone::util), 14, 58);
    const int gap = cut(radius * 0.55, 8), edge = sizes.margin + radius;
    const int wanted_y =
        scene.bar_top > 0 ? scene.bar_top - radius - cut(radius * 0.1, 2) : scene.screen.h - edge - face_pitch - 10;
    const int y = bound(wanted_y, edge + 6, scene.screen.h - edge - 6);
    // Six pitches, less the gap after the last button.
    const int span = int(std::size(NAMES)) * (2 * radius + gap) - gap;

    std::vector<RoundButton> row;
    int x = floor_div(scene.screen.w - span, 2) + radius;
    for (const TouchButton name : NAMES) {
        row.push_back({name, {bound(x, edge, scene.screen.w - edge), y}, radius});
        x += 2 * radius + gap;
    }
    return row;
}

} // namespace

void ZoneScales::set(Zone zone, double scale) {
    scales_[static_cast<std::size_t>(zone)] = bound(scale, 0.7, zone == Zone::util ? 2.0 : 1.85);
}

TouchLayout::TouchLayout(const TouchScene& scene) {
    const Measures sizes(scene);
    lay_out_dpad(*this, scene, sizes);
    face = face_buttons(scene, sizes);
    utility = utility_row(scene, sizes, face[0].centre.x - face[1].centre.x);
    slop = std::max(12, rounded(std::max(utility[0].radius, face[0].radius) * 0.85));
    // Cleared only now, because slop reads utility[0]. So the slop doesn't change when a fight
    // begins.
    if (scene.in_combat) utility.clear();
}

// The hit circles come first, and where two overlap the earlier in the list wins. Beyond the outer
// radius there is no direction. Between the circles the larger offset decides, and a tie goes
// sideways.
std::optional<TouchButton> TouchLayout::direction_at(Point at, std::optional<TouchButton> before) const {
    for (const RoundButton& pad : dpad) {
        if (within(at, pad.centre, dpad_hit_r)) return pad.name;
    }
    if (!within(at, dpad_center, dpad_outer_r)) return std::nullopt;
    const Point away = at - dpad_center;
    const int across = std::abs(away.x), along = std::abs(away.y);
    if (across <= dpad_deadzone && along <= dpad_deadzone) return before;
    // With a hit radius of 65 the band is 11 wide: a finger 90 across and 85 along differs by 5
    // and keeps its former direction. Without one, the larger offset decides.
    if (before && std::abs(across - along) <= cut(dpad_hit_r * 0.18, 10)) return before;
    if (across >= along) return away.x > 0 ? right : left;
    return away.y > 0 ? down : up;
}

bool TouchLayout::on_thumb_controls(Point at, int pad) const {
    // The D-pad counts here as a full square around its middle, so the corners between its arms
    // belong to it too.
    const int step = dpad_center.x - dpad[0].centre.x;
    return Rect(dpad_center.x, dpad_center.y, 0, 0).inset(-step - dpad_hit_r - pad).contains(at) ||
           button_at(face, at, pad);
}

// The groups are tried in a fixed order, so a place near both the utility row and the face buttons
// belongs to the row. Each group reaches somewhat beyond its drawn size.
std::optional<Zone> TouchLayout::zone_at(Point at) const {
    const auto near_one = [at](const std::vector<RoundButton>& buttons, double radii) {
        return std::any_of(buttons.begin(), buttons.end(),
                           [&](const RoundButton& one) { return within(at, one.centre, one.radius * radii); });
    };
    if (near_one(utility, 1.45)) return Zone::util;
    if (near_one(face, 1.4)) return Zone::face;
    if (within(at, dpad_center, dpad_outer_r * 1.05)) return Zone::dpad;
    return std::nullopt;
}

// Returns null when no button's grown square holds the point. At equal distance the earlier one
// stays. The result points into the given vector, which must outlive it unchanged.
const RoundButton* button_at(const std::vector<RoundButton>& buttons, Point at, int reach) {
    const RoundButton* nearest = nullptr;
    for (const RoundButton& one : buttons) {
        if (!one.square(reach).contains(at)) continue;
        if (!nearest || squared_distance(at, one.centre) < squared_distance(at, nearest->centre)) nearest = &one;
    }
    return nearest;
}

} // namespace qm
