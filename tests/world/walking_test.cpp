/*
 * Checks walking from the key to the packet. WalkKeys turns key events into one direction,
 * pace_of() gives the length of a step, and World carries a held direction out as steps from tile
 * to tile, telling the server of each. The first two are tried alone, the last in a SmallTown
 * whose clock the tests move.
 */
#include <gtest/gtest.h>

#include "world/pace.h"
#include "world/small_town.h"
#include "world/walk_keys.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;

TEST(Walking, AHeldKeyIsStepAfterStepAndEndsOnAWholeTile) {
    // A step of 320 ms is 20 frames of 16 ms or 8 of 40 ms, but about 45.7 of 7 ms, so that there
    // a step ends within a frame.
    for (const auto frame : {7ms, 16ms, 40ms}) {
        SmallTown town;
        town.enter("town", {2, 1});
        const PlayerFigure* figure = nullptr;
        float last_x = 2;
        Milliseconds stood{0};
        // From the moment of pressing to that of letting go, and until he rests.
        for (Milliseconds time{0}; time < 1500ms; time += frame) {
            town.now += frame;
            // The third step begins at 640 ms and would end at 960, so the key is let go in the
            // midst of it. It is still finished, which leads from 2 to 5.
            town.world->update(town.now, town.screen, time < 900ms ? std::optional(Direction::right) : std::nullopt);
            figure = town.world->crowd().find("Ann");
            const float x = static_cast<float>(town.me->x) + figure->walker.offset(32).x / 32;
            ASSERT_GE(x, last_x - 0.001f) << "walks backwards";
            // A frame of 40 ms covers 40 / 320 = 0.125 tiles, well below the limit.
            ASSERT_LE(x - last_x, 0.3f) << "jumps";
            // Sums up the frames in which he stays put although the key is held; one at most is
            // allowed.
            if (time < 900ms && x == last_x) stood += frame;
            last_x = x;
        }
        EXPECT_EQ(tile_of(*town.me), (Tile{5, 1})) << "with frames of " << frame.count() << " ms";
        EXPECT_FLOAT_EQ(last_x, 5);
        EXPECT_LE(stood, frame) << "a pause between steps";

        std::vector<json::object> moves = town.packets("move");
        ASSERT_EQ(moves.size(), 3u);
        // A move names the tile that the step starts from: 2, 3 and 4, not the 5 where it ends.
        for (std::size_t i = 0; i < moves.size(); ++i) EXPECT_EQ(int_or(moves[i], "x", 0), std::int64_t(2 + i));
    }
}

TEST(Walking, IntoAWallIsATurnAndNoStep) {
    SmallTown town;
    town.enter("town", {1, 1});
    town.pass(1s, Direction::up);
    EXPECT_EQ(tile_of(*town.me), (Tile{1, 1}));
    EXPECT_EQ(town.me->direction, Direction::up);
    const std::vector<json::object> sent = std::exchange(town.sent, {});
    for (const json::object& packet : sent) EXPECT_NE(text_or(packet, "type", ""), "move");
    const json::object told = sent.back();
    // Up is 1 in the packet. It holds no x, since only the direction has changed.
    EXPECT_EQ(int_or(told.at("data").as_object(), "direction", -1), 1);
    EXPECT_FALSE(told.at("data").as_object().contains("x"));
}

TEST(Walking, FastBootsAreFaster) {
    Player player(0, 0, "Ann");
    player.gear[GearSlot::boots] = Item{};
    // The tag alone makes the difference; the item has no name.
    player.gear[GearSlot::boots]->tags = {"AfterImage"};
    EXPECT_EQ(pace_of(player).step, 213ms);
    player.gear[GearSlot::boots]->tags = {"leather"};
    EXPECT_EQ(pace_of(player).step, 320ms);
}

TEST(WalkKeys, FindOneWay) {
    const auto press = [](Key key, bool down = true, bool repeated = false) {
        return Event{.kind = down ? Event::Kind::key_down : Event::Kind::key_up, .key = key, .repeated = repeated};
    };
    struct Case {
        const char* what;
        std::vector<Event> events;
        std::optional<Direction> way;
    };
    for (const Case& c : {
             Case{"up and down cancel", {press(Key::down), press(Key::up), press(Key('d'))}, Direction::right},
             Case{"up wins over left", {press(Key::left), press(Key('w'))}, Direction::up},
             Case{"all four", {press(Key::left), press(Key::right), press(Key::up), press(Key::down)}, std::nullopt},
             Case{"a short press counts once", {press(Key('a')), press(Key('a'), false)}, Direction::left},
             Case{"the window lost the focus", {press(Key('a')), {.kind = Event::Kind::focus_lost}}, std::nullopt},
             Case{"a repeat is no press", {press(Key('a'), true, true)}, std::nullopt},
         }) {
        WalkKeys keys;
        // No frame ends between the events, so a key pressed and let go again still counts.
        for (const Event& event : c.events) keys.handle(event);
        EXPECT_EQ(keys.direction(), c.way) << c.what;
    }
    WalkKeys keys;
    keys.handle(press(Key::up));
    keys.handle(press(Key::up, false));
    // Ends the frame and with it the short press, which would otherwise give another step.
    keys.frame_over();
    EXPECT_EQ(keys.direction(), std::nullopt);
}

} // namespace
