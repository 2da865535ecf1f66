/*
 * Checks that halves round to the even neighbour and that division rounds down, so that -1 falls
 * into block -1 at place 31.
 */
#include "base/numbers.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(Numbers, RoundAndDivideAsTheRulesDo) {
    EXPECT_EQ(round_even(2.5), 2);
    EXPECT_EQ(round_even(3.5), 4);
    EXPECT_EQ(round_even(-0.5), 0);
    EXPECT_EQ(floor_div(-1, 32), -1);
    EXPECT_EQ(floor_div(-32, 32), -1);
    EXPECT_EQ(floor_mod(-1, 32), 31);
    EXPECT_EQ(floor_mod(7, -3), -2);
    EXPECT_EQ(bound(5, 3, 1), 3);
}

} // namespace
} // namespace qm
