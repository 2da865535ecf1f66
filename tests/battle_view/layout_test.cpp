// The numbers of the picture: places, sizes, poses and light.
#include "battle_view/layout.h"

#include <gtest/gtest.h>

#include "battle_view/poses.h"
#include "battle_view/staging.h"
#include "engine/software/software_canvas.h"

namespace qm::battle_view {
namespace {

const Layout WIDE({1280, 768});

Build filling(int side, bool boss = false, bool doubled = false) {
    return {{side, side}, {0, 0, side, side}, boss, doubled};
}

TEST(Layout, PutsEverybodysFeetOnHisSlot) {
    const Point enemies[] = {{382, 510}, {441, 492}, {494, 515}, {465, 433}, {534, 423}, {569, 451}};
    for (std::size_t i = 0; i < std::size(enemies); ++i) EXPECT_EQ(WIDE.enemy_slot(i).foot, enemies[i]) << i;
    for (const std::vector<Point>& party : std::vector<std::vector<Point>>{
             {{883, 456}},
             {{844, 419}, {922, 470}},
             {{829, 419}, {883, 445}, {937, 470}},
             {{814, 419}, {860, 436}, {906, 453}, {952, 470}},
         }) {
        for (std::size_t i = 0; i < party.size(); ++i) {
            EXPECT_EQ(WIDE.member_slot(i, party.size()).foot, party[i]) << i << " of " << party.size();
        }
    }
    EXPECT_EQ(WIDE.member_place(WIDE.member_slot(0, 4)), Rect(759, 309, 110, 110));
    EXPECT_EQ(Layout::enemy_slot_number(6, 7), 5u);
}

TEST(Layout, SizesAndPlacesEnemiesByWhatTheyAre) {
    struct Case {
        const char* what;
        Build build;
        std::size_t slot;
        Rect place;
    };
    for (const Case& c : {
             Case{"an ordinary one is no smaller at the back", filling(64), 4, {470, 295, 128, 128}},
             Case{"a small one is", filling(32), 4, {479, 313, 110, 110}},
             Case{"a wolf", filling(64, false, true), 1, {313, 236, 256, 256}},
             Case{"a boss stands further right and higher", filling(64, true), 1, {357, 235, 245, 245}},
             Case{"painted in a corner", {{64, 64}, {0, 0, 32, 48}}, 1, {409, 396, 128, 128}},
             Case{"a speck is enlarged until it is seen", {{64, 64}, {28, 55, 9, 9}}, 1, {313, 236, 256, 256}},
             Case{"without a picture", {}, 1, {313, 236, 256, 256}},
             Case{"a giant keeps clear of rail and top", filling(500), 5, {-14, 10, 1000, 1000}},
         }) {
        EXPECT_EQ(WIDE.enemy_place(c.build, WIDE.enemy_slot(c.slot)), c.place) << c.what;
    }
}

TEST(Staging, FeetAreTheLowestSolidRow) {
    SoftwareCanvas canvas({100, 100});
    canvas.fill({10, 10, 80, 70}, WHITE);
    canvas.fill({20, 80, 30, 5}, WHITE);
    canvas.fill({0, 85, 100, 5}, {0, 0, 0, 100}); // a painted shadow
    const Footing footing = footing_of(canvas.take());
    EXPECT_DOUBLE_EQ(footing.x, 0.35);
    EXPECT_DOUBLE_EQ(footing.y, 0.85);
    EXPECT_DOUBLE_EQ(footing.width, 0.3);
}

TEST(Staging, ShadowsAreLighterAtTheEndsOfTheNight) {
    for (const auto& [hour, alpha] : {std::pair{0.5, 90}, {0.9, 90}, {0.0, 90}, {0.81, 85}, {0.199, 83}, {1.81, 85}}) {
        EXPECT_DOUBLE_EQ(shadow_strength(hour), alpha / 160.0) << hour;
    }
}

TEST(Poses, TheSwingEndsAndTheSpinSkipsNoStep) {
    EXPECT_EQ(swing_tile(106ms), 28);
    EXPECT_EQ(swing_tile(107ms), 29);
    EXPECT_EQ(swing_tile(319ms), 30);
    EXPECT_EQ(swing_tile(320ms), std::nullopt);

    VictorySpin spin;
    Tick now;
    std::vector<int> shown;
    for (const auto frame : {0ms, 299ms, 1ms, 1000ms, 300ms, 300ms, 300ms, 300ms, 5000ms}) {
        spin.update(now += frame, true);
        shown.push_back(spin.tile().value());
    }
    EXPECT_EQ(shown, (std::vector{1, 1, 9, 5, 13, 1, 16, 17, 17}));
}

} // namespace
} // namespace qm::battle_view
