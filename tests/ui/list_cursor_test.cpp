#include "ui/list_cursor.h"

#include <gtest/gtest.h>

#include "ui/events.h"

namespace qm {
namespace {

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

} // namespace
} // namespace qm
