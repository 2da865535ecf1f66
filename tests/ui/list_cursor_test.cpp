/*
 * Moves one cursor through a list that is stepped, scrolled and shortened, each check building on
 * the last.
 */
#include "ui/list_cursor.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(ListCursor, KeepsTheChoiceInSight) {
    ListCursor list;
    list.fit(10, 4);
    for (int i = 0; i < 5; ++i) list.step(1);
    EXPECT_EQ(list.chosen(), 5);
    // Rows 2 to 5 are the first four that include row 5.
    EXPECT_EQ(list.first(), 2);
    list.scroll(3);
    EXPECT_EQ(list.first(), 5);
    EXPECT_EQ(list.chosen(), 5) << "scrolling only looks around";
    list.scroll(30);
    // The last full page starts at 10 - 4 = 6.
    EXPECT_EQ(list.first(), 6);
    list.choose(9);
    list.step(1);
    EXPECT_EQ(list.chosen(), 0) << "over the end to the beginning";
    EXPECT_EQ(list.first(), 0);
    list.choose(9);
    list.fit(3, 4);
    EXPECT_EQ(list.chosen(), 2) << "the list became shorter";
    EXPECT_EQ(list.first(), 0);
    // All three rows fit, so there is nothing to scroll.
    EXPECT_TRUE(list.thumb({0, 0, 6, 100}).empty());
    list.fit(0, 4);
    // Stepping in an empty list must stay at 0.
    list.step(1);
    EXPECT_EQ(list.chosen(), 0);
    EXPECT_EQ(list.end(), 0);
}

} // namespace
} // namespace qm
