#include "battle_view/intro.h"

#include <gtest/gtest.h>

#include "engine/software/software_canvas.h"

namespace qm {
namespace {

class Intro : public testing::Test {
protected:
    // The map is white on the right, and red on the left.
    Intro() {
        canvas.clear(WHITE);
        canvas.fill({0, 0, 100, 120}, {255, 0, 0});
    }
    void show(BattleIntro& intro, std::chrono::milliseconds at) {
        intro.update(Tick() + at, canvas.size());
        intro.draw(canvas, {});
    }
    Rgba colour(int x, int y) const { return to_rgba(canvas.pixels().row(y)[x]); }
    std::ptrdiff_t black() const { return std::ranges::count(canvas.pixels().data, to_pixel(BLACK)); }

    SoftwareCanvas canvas{{200, 120}};
    Random random{1};
};

TEST_F(Intro, TilesCoverTheMapOneByOne) {
    BattleIntro intro(BattleIntro::Mode::checker, Tick(), 400ms, random);
    for (const auto& [at, tiles] : {std::pair{0ms, 0}, {200ms, 30}, {399ms, 59}, {900ms, 60}}) {
        show(intro, at);
        EXPECT_EQ(black(), tiles * 20 * 20) << at.count();
        EXPECT_FALSE(intro.over()) << "before its last frame was seen";
    }
    intro.update(Tick() + 916ms, canvas.size());
    EXPECT_TRUE(intro.over());
}

TEST_F(Intro, TheMapTurnsToTheLeftAndDarkens) {
    BattleIntro intro(BattleIntro::Mode::blur_spin, Tick(), 400ms, random);
    show(intro, 0ms);
    EXPECT_EQ(colour(190, 60), WHITE);
    show(intro, 200ms);
    EXPECT_EQ(colour(100, 20), Rgba(128, 128, 128));
    EXPECT_EQ(colour(100, 100), Rgba(128, 0, 0));
    EXPECT_EQ(colour(2, 2), BLACK) << "a corner that it has left";
    show(intro, 390ms);
    EXPECT_GT(colour(100, 100).g, 0) << "the blurred copy is still the map, upside down by now";
    show(intro, 400ms);
    EXPECT_EQ(black(), 200 * 120);
}

} // namespace
} // namespace qm
