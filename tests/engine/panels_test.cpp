#include "engine/panels.h"

#include <gtest/gtest.h>

#include "engine/key_latch.h"
#include "engine/list_cursor.h"
#include "engine/software_canvas.h"

namespace {

using namespace qm;

Event key(Event::Kind kind, Key which) {
    Event event;
    event.kind = kind;
    event.key = which;
    return event;
}

Event wheel(int steps) {
    Event event;
    event.kind = Event::Kind::wheel;
    event.steps = {0, steps};
    return event;
}

TEST(GlassPanel, IsMadeOnceForEachSize) {
    SoftwareCanvas canvas({600, 600});
    draw_glass_panel(canvas, {10, 10, 480, 500}, {.header = 34});
    const auto made = Image::made();
    draw_glass_panel(canvas, {50, 20, 480, 500}, {.header = 34});
    EXPECT_EQ(Image::made(), made);
    draw_glass_panel(canvas, {50, 20, 480, 501}, {.header = 34});
    EXPECT_EQ(Image::made(), made + 1);
}

TEST(GlassPanel, HasRoundCornersASheenAndAShadowBelow) {
    SoftwareCanvas canvas({120, 120});
    canvas.clear(CLEAR);
    draw_glass_panel(canvas, {10, 10, 100, 80}, {.header = 32});
    const auto at = [&](int x, int y) { return to_rgba(canvas.pixels().row(y)[x]); };
    EXPECT_EQ(at(10, 10).a, 0) << "outside the round corner";
    EXPECT_GT(at(60, 50).a, 245) << "nearly opaque";
    EXPECT_GT(at(60, 17).r, at(60, 30).r + 20) << "the sheen fades down the header";
    EXPECT_EQ(at(60, 60), at(60, 70)) << "and ends there";
    EXPECT_GT(at(60, 91).a, 0) << "shadow";
    EXPECT_EQ(at(60, 95).a, 0);
    draw_glass_panel(canvas, {0, 0, -5, 10});
    draw_glass_panel(canvas, {0, 0, 3, 3}, {.header = 100});
}

TEST(ListCursor, KeepsTheChoiceInSight) {
    ListCursor list;
    list.fit(10, 4);
    for (int i = 0; i < 5; ++i) list.handle(key(Event::Kind::key_down, Key::down));
    EXPECT_EQ(list.chosen(), 5);
    EXPECT_EQ(list.first(), 2);
    list.handle(wheel(-3));
    EXPECT_EQ(list.first(), 5);
    EXPECT_EQ(list.chosen(), 5) << "the wheel only looks around";
    list.handle(wheel(-30));
    EXPECT_EQ(list.first(), 6);
    list.handle(key(Event::Kind::key_down, Key::end));
    list.handle(key(Event::Kind::key_down, Key::down));
    EXPECT_EQ(list.chosen(), 0) << "over the end to the beginning";
    EXPECT_TRUE(list.shows(0));
    list.choose(9);
    list.fit(3, 4);
    EXPECT_EQ(list.chosen(), 2) << "the list became shorter";
    EXPECT_EQ(list.first(), 0);
    EXPECT_TRUE(list.thumb({0, 0, 6, 100}).empty());
    list.fit(0, 4);
    list.step(1);
    EXPECT_EQ(list.chosen(), 0);
    EXPECT_EQ(list.end(), 0);
}

TEST(KeyLatch, IgnoresAHeldKeyUntilItIsLetGo) {
    KeyLatch keys;
    keys.watch(key(Event::Kind::key_down, Key::up));
    EXPECT_TRUE(keys.held(Key::up));
    keys.latch();
    EXPECT_FALSE(keys.held(Key::up));
    const Event repeated = key(Event::Kind::key_down, Key::up);
    keys.watch(repeated);
    EXPECT_TRUE(keys.swallows(repeated));
    keys.watch(key(Event::Kind::key_down, Key::down));
    EXPECT_TRUE(keys.held(Key::down)) << "another key counts at once";
    keys.watch(key(Event::Kind::key_up, Key::up));
    keys.watch(key(Event::Kind::key_down, Key::up));
    EXPECT_TRUE(keys.held(Key::up));
    keys.watch({.kind = Event::Kind::focus_lost});
    EXPECT_FALSE(keys.held(Key::up));
}

} // namespace
