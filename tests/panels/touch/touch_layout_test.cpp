/*
 * Checks where the touch controls are put for a given scene and which of them a point belongs to.
 * A layout is worked out once from a TouchScene, so the tests build a scene, make the layout and
 * read its circles. The later tests then ask it about single points: button_at for the round
 * buttons, direction_at for the pad.
 */
#include "panels/touch/touch_layout.h"

#include <gmock/gmock.h>

namespace qm {
namespace {

using enum TouchButton;
using testing::ElementsAre;

constexpr TouchScene USUAL{.screen = {1280, 768}, .bar_top = 686};

std::vector<Point> centres(const std::vector<RoundButton>& buttons) {
    std::vector<Point> all;
    for (const RoundButton& one : buttons) all.push_back(one.centre);
    return all;
}

TEST(TouchLayout, OnTheUsualScreen) {
    const TouchLayout layout(USUAL);
    EXPECT_THAT(centres(layout.dpad), ElementsAre(Point{62, 583}, Point{122, 523}, Point{182, 583}, Point{122, 643}));
    EXPECT_THAT(centres(layout.face),
                ElementsAre(Point{1220, 708}, Point{1136, 708}, Point{1220, 624}, Point{1136, 624}));
    EXPECT_EQ(layout.utility.front().square(), Rect(486, 642, 42, 42));
    EXPECT_EQ(layout.utility.back().centre, (Point{772, 663}));
    EXPECT_EQ(std::tuple(layout.dpad_hit_r, layout.dpad_deadzone, layout.dpad_outer_r), std::tuple(46, 6, 119));
}

TEST(TouchLayout, FollowsWhatIsOpenAndWhatWasPinched) {
    // Works on a copy of the usual scene, so one change does not carry over into the next.
    const auto with = [](const std::function<void(TouchScene&)>& change) {
        TouchScene scene = USUAL;
        change(scene);
        return TouchLayout(scene);
    };
    EXPECT_EQ(with([](TouchScene& s) { s.menu_open = true; }).dpad_center, (Point{190, 668}));
    // The pad climbs above a chat that stands in its place: 628 - 12 - 98 puts its middle at 518
    // instead of 583.
    EXPECT_EQ(with([](TouchScene& s) { s.chat = {10, 628, 400, 140}; }).dpad_center.y, 628 - 12 - 98);
    // The same sum would give -110 for a chat as high as the screen, so the pad is held at 168.
    EXPECT_EQ(with([](TouchScene& s) { s.chat = {0, 0, 400, 768}; }).dpad_center.y, 168);

    const TouchLayout fight = with([](TouchScene& s) { s.in_combat = true; });
    EXPECT_TRUE(fight.utility.empty());
    EXPECT_EQ(button_at(fight.face, {1136, 624}, 0)->name, back);

    const TouchLayout large = with([](TouchScene& s) {
        s.ui_scale = 1.75;
        // An absurd scale must end at a largest size, since the radii are whole numbers and could
        // not hold it.
        for (const Zone zone : {Zone::dpad, Zone::face, Zone::util}) s.scales.set(zone, 1e300);
    });
    EXPECT_EQ(std::tuple(large.dpad[0].radius, large.face[0].radius, large.utility[0].radius), std::tuple(91, 87, 54));

    const TouchLayout large_phone(
        {.screen = {1707, 768}, .ui_scale = 1.75, .menu_open = true, .condition = {12, 727, 290, 40}});
    EXPECT_GE(large_phone.dpad[1].square().y, 528) << "it hides what stands at the foot of the menu's list";
}

TEST(TouchLayout, AFingerOnAButtonNeverPressesItsNeighbour) {
    const TouchLayout layout(USUAL);
    for (const auto* buttons : {&layout.face, &layout.utility}) {
        for (const RoundButton& one : *buttons) {
            const Rect square = one.square();
            // The corners lie outside the circle itself, so this is where a neighbour within the
            // slop could most easily win.
            for (const Point corner : {square.at(), Point{square.right() - 1, square.bottom() - 1}}) {
                EXPECT_EQ(button_at(*buttons, corner, layout.slop), &one);
            }
        }
    }
}

TEST(TouchLayout, BetweenThePadsAFingerKeepsItsWay) {
    // With 60 against 55 the two ways are nearly even: a fresh finger goes right, one that was
    // going down keeps down, and at 70 against 55 it turns. Within the dead middle of 6 the old
    // way stays, and beyond the outer 119 even a held one ends.
    const struct {
        Point from_middle;
        std::optional<TouchButton> before, expected;
    } CASES[] = {
        {{0, -60}, down, up},  {{3, 3}, {}, {}},       {{3, 3}, left, left},
        {{60, 55}, {}, right}, {{60, 55}, down, down}, {{70, 55}, down, right},
        {{-55, -60}, {}, up},  {{0, -118}, {}, up},    {{0, -121}, up, {}},
    };
    const TouchLayout layout(USUAL);
    for (const auto& [place, before, expected] : CASES) {
        EXPECT_EQ(layout.direction_at(layout.dpad_center + place, before), expected) << place.x << ", " << place.y;
    }
}

} // namespace
} // namespace qm
