/*
 * Feeds made-up touches to a Fingers object and checks the walking direction, the button presses
 * and the pinch scales that come out. The fixture turns a finger's number and place into an event,
 * keeps the latest outcome, and gathers presses both from events and from held repeats. Its clock
 * stands still unless a test waits, so the order of touches and waits is the whole script of a
 * test.
 */
#include "panels/touch/fingers.h"

#include <gmock/gmock.h>

namespace qm {
namespace {

using Kind = Event::Kind;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr Point UP{122, 523}, RIGHT{182, 583}, DOWN{122, 643}, A{1220, 708}, X{1136, 708}, GROUND{640, 300};

class FingersOnGlass : public testing::Test {
protected:
    // Each says whether the finger was used.
    bool does(Kind kind, int finger, Point at) {
        last = fingers.handle({.kind = kind, .at = at, .device = finger}, ground, now);
        if (last.pressed) pressed.push_back(*last.pressed);
        return last.used;
    }
    bool down(int finger, Point at) { return does(Kind::finger_down, finger, at); }
    bool move(int finger, Point at) { return does(Kind::finger_move, finger, at); }
    bool up(int finger, Point at) { return does(Kind::finger_up, finger, at); }
    void wait(std::chrono::milliseconds time) {
        // Steps of 5 ms let a repeat come at its own moment; a single jump would ask once and get
        // one press at most.
        for (const Tick end = now + time; now < end;) {
            if (const auto step = fingers.repeat(ground, now += 5ms)) pressed.push_back(*step);
        }
    }

    Fingers::Ground ground{TouchLayout({.screen = {1280, 768}, .bar_top = 686}), {202, 16, 400, 140}};
    Fingers fingers;
    Tick now;
    Fingers::Outcome last;
    std::vector<TouchButton> pressed;
};

TEST_F(FingersOnGlass, OneWalksWhileAnotherPressesAndAThirdIsTheMouse) {
    EXPECT_TRUE(down(1, UP));
    EXPECT_EQ(fingers.axis(), (PointF{0, -1}));
    EXPECT_TRUE(down(2, A));
    // A finger that lands outside the controls stays unused, even when it slides onto A and lifts
    // there.
    EXPECT_FALSE(down(3, GROUND) || move(3, A) || up(3, A));
    move(1, RIGHT);
    wait(1s);
    EXPECT_THAT(pressed, IsEmpty());
    up(2, A);
    EXPECT_THAT(pressed, ElementsAre(TouchButton::interact));
    EXPECT_EQ(fingers.axis(), (PointF{1, 0}));
    up(1, RIGHT);
    EXPECT_EQ(fingers.axis(), PointF{});
}

TEST_F(FingersOnGlass, InAListTheDpadStepsAndRepeats) {
    down(1, DOWN);
    ground.navigates = true;
    wait(1s);
    EXPECT_THAT(pressed, IsEmpty()) << "the thumb only rests where it walked";
    move(1, DOWN + Point{1, 0});
    move(1, DOWN);
    wait(205ms);
    EXPECT_THAT(pressed, ElementsAre(TouchButton::down));
    // One step by 205 ms and three more within the next 195 ms fit repeats at 210, 305 and 400 ms.
    wait(5ms + 2 * 95ms);
    EXPECT_EQ(pressed.size(), 4u);
    move(1, GROUND);
    wait(1s);
    EXPECT_EQ(pressed.size(), 4u);
    EXPECT_EQ(fingers.axis(), PointF{});
}

TEST_F(FingersOnGlass, AButtonFiresOnlyWhenItIsLeftOnIt) {
    down(1, A);
    move(1, GROUND);
    EXPECT_FALSE(fingers.shows_pressed(TouchButton::interact));
    up(1, GROUND);
    down(1, A);
    fingers.lift_all();
    up(1, A);
    down(1, A);
    down(1, GROUND); // its lift was never told
    up(1, GROUND);
    EXPECT_THAT(pressed, IsEmpty());
    down(1, X);
    move(1, GROUND);
    // The place of the lift decides, not the way there: it strayed to the ground and still fires.
    up(1, X);
    EXPECT_THAT(pressed, ElementsAre(TouchButton::spell));
}

TEST_F(FingersOnGlass, TwoInOneZonePinchItAndPressNothing) {
    ground.scales.set(Zone::face, 1.2);
    down(1, A);
    down(2, X);
    // The fingers were 84 apart and are now 126, which is 1.5 times as far, so 1.2 becomes 1.8.
    move(2, X - Point{42, 0});
    EXPECT_EQ(last.zone.value().zone, Zone::face);
    EXPECT_DOUBLE_EQ(last.zone->scale, 1.8);
    EXPECT_TRUE(down(3, GROUND));
    up(1, A);
    EXPECT_TRUE(move(2, X) && !last.zone);
    up(2, X);
    EXPECT_THAT(pressed, IsEmpty());

    down(1, UP);
    down(2, DOWN);
    EXPECT_EQ(fingers.axis(), PointF{});
    move(2, UP);
    // From 120 apart to no distance at all would shrink the pad to nothing; 0.55 is where it
    // stops.
    EXPECT_DOUBLE_EQ(last.zone.value().scale, 0.55);
}

TEST_F(FingersOnGlass, TwoOnTheChatPinchItWhenTheyAreFarEnoughApart) {
    // Fingers 20 apart do not count as a pinch, while 30 apart do.
    EXPECT_FALSE(down(1, {300, 80}) || down(2, {320, 80}) || up(2, {320, 80}));
    EXPECT_TRUE(down(2, {330, 80}));
    // From 30 to 60 apart doubles the chat of 400 by 140 around its own centre.
    EXPECT_TRUE(move(1, {270, 80}));
    EXPECT_EQ(last.chat, centred({800, 280}, ground.chat.centre()));
}

} // namespace
} // namespace qm
