/*
 * Checks which line Narration shows at a given moment: events are told with their time, and the
 * outlook returns once they have stood long enough.
 */
#include "battle/narration.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

// What the line reads at these tenths of a second, while Ann's turn is the outlook.
class Line : public testing::Test {
protected:
    std::string at(int tenths, std::string outlook = "Ann's turn") {
        narration.rest(std::move(outlook), time(tenths));
        return narration.line();
    }
    // Tenths are counted from one hour on, so time(5) is half a second later.
    static Tick time(int tenths) { return Tick{1h} + tenths * 100ms; }

    Narration narration;
};

TEST_F(Line, AnEventIsReadBeforeTheOutlookReturns) {
    EXPECT_EQ(at(0), "Ann's turn");
    narration.tell("Wolf bites Ann.", time(1));
    // Told at 1, the event still stands after 1.9 seconds and gives way after 2.
    EXPECT_EQ(at(20), "Wolf bites Ann.");
    EXPECT_EQ(at(21, ""), "Wolf bites Ann.") << "there is nothing better to read";
    EXPECT_EQ(at(21), "Ann's turn");
    EXPECT_EQ(at(22, ""), "") << "it isn't so any more";
}

TEST_F(Line, WhatFollowsCloseStandsBehindUntilSomebodyActs) {
    narration.tell("Ann hits Wolf.", time(0));
    narration.tell("Wolf burns.", time(5));
    // Said twice running, it is neither shown nor logged again.
    narration.tell("Wolf burns.", time(6));
    EXPECT_EQ(narration.line(), "Ann hits Wolf. Wolf burns.");
    narration.was_read();
    narration.tell("Ben waits.", time(7));
    EXPECT_EQ(narration.line(), "Ben waits.");
    EXPECT_EQ(narration.log().size(), 3u);
}

TEST_F(Line, WhoLooksAroundWaitsOnlyUntilTheEventWasSeen) {
    narration.tell("Wolf bites Ann.", time(0));
    // Now one second is enough instead of two.
    narration.make_room(time(3));
    EXPECT_EQ(at(9), "Wolf bites Ann.");
    EXPECT_EQ(at(10), "Ann's turn");
}

} // namespace
} // namespace qm
