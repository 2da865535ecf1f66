/*
 * Sends chat lines and level-ups to the small town's client and checks what is shown above the
 * heads and for how long. Bubbles are found by counting pixels of their colour, level-ups by
 * reading their list. Time moves with pass, which runs frames, or by changing now alone, which
 * runs none.
 */
#include "world/overheads.h"

#include <gtest/gtest.h>

#include "world/draw/bubbles.h"
#include "world/small_town.h"

namespace {

using namespace qm;

class OverTheHeads : public testing::Test, protected SmallTown {
protected:
    // Counts exact matches only, so blended edges are left out.
    int pixels_of(Rgb colour) {
        SoftwareCanvas canvas(screen);
        world->draw(canvas);
        return int(std::ranges::count(canvas.pixels().data, to_pixel(colour)));
    }
};

TEST_F(OverTheHeads, ABubbleLastsFiveSecondsOrUntilTheNextLine) {
    constexpr Rgb PINK{250, 10, 200};
    enter("town", {3, 1});
    me->look.chat_bubble_color = PINK;
    world->overheads().say("Ann", "hello", now);
    world->overheads().say("somebody elsewhere", "hello", now);
    pass(4900ms);
    EXPECT_GT(pixels_of(PINK), 1000) << "also at the upper edge of the screen";
    pass(200ms);
    EXPECT_EQ(pixels_of(PINK), 0);

    world->overheads().say("Ann", "hello", now);
    // A blank line takes the old bubble away and puts up none of its own.
    world->overheads().say("Ann", " ", now);
    EXPECT_EQ(pixels_of(PINK), 0);
}

TEST_F(OverTheHeads, ALevelIsShownOnItsOwnMapOnly) {
    enter("town", {3, 6});
    net.roster().add(add_player("Bob", "town", {4, 6}));
    net.roster().add(add_player("Cy", "inn", {4, 2}));
    hear(R"({"type": "level_up_fx", "player_id": "Bob", "level": 2})");
    hear(R"({"type": "level_up_fx", "player_id": "Cy", "level": 2})");
    // Still shown after 1.4 seconds, gone after 1.6.
    pass(1400ms);
    ASSERT_EQ(world->overheads().level_ups().size(), 1u);
    EXPECT_EQ(world->overheads().level_ups()[0].player_id, "Bob");
    pass(200ms);
    EXPECT_TRUE(world->overheads().level_ups().empty());
}

TEST_F(OverTheHeads, AFightHidesNobodysOwnLevelAndShowsNoOldOne) {
    enter("town", {3, 6});
    net.roster().add(add_player("Bob", "town", {4, 6}));
    pass(16ms);
    for (const PlayerPtr& player : {me, net.roster().find("Bob")}) world->levelled_up(player, 2, tile_of(*player));
    // Bob's level runs out in this minute although nothing was drawn. Ann's own is kept until she
    // can see it.
    now += 1min; // without a frame
    pass(16ms);
    ASSERT_EQ(world->overheads().level_ups().size(), 1u);
    EXPECT_EQ(world->overheads().level_ups()[0].player_id, "Ann");
}

TEST(Bubbles, TextIsAlwaysReadable) {
    // The first colour is the background. Readable text keeps its colour; otherwise it turns
    // nearly white on dark and nearly black on light.
    EXPECT_EQ(readable_on({24, 44, 112}, {235, 240, 250}), (Rgb{235, 240, 250}));
    EXPECT_EQ(readable_on({24, 44, 112}, {30, 30, 30}), (Rgb{246, 250, 255}));
    EXPECT_EQ(readable_on({255, 240, 120}, {255, 255, 255}), (Rgb{20, 24, 34}));
}

} // namespace
