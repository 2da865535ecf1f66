/*
 * Checks an allowance kept for each name, with a few uses at once and then one more after each
 * pause, against times that the test passes in itself, so nothing has to sleep.
 */
#include "server/common/budget.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(Budget, GivesSoMuchAtOnceAndThenOneForEachPause) {
    const Tick start = Tick(1h);
    Budget chat(3, 500ms);
    struct Case {
        const char* who;
        Tick::duration after;
        std::chrono::milliseconds wait;
    };
    // A refused try costs nothing: at 499 ms just 1 ms is missing, and at 500 ms one use is back.
    for (const Case& c :
         {Case{"mira", 0ms, 0ms}, Case{"mira", 0ms, 0ms}, Case{"mira", 0ms, 0ms}, Case{"mira", 0ms, 500ms},
          Case{"tam", 0ms, 0ms}, Case{"mira", 499ms, 1ms}, Case{"mira", 500ms, 0ms}, Case{"mira", 500ms, 500ms},
          // After a long silence she has all three again, and no more.
          Case{"mira", 1h, 0ms}, Case{"mira", 1h, 0ms}, Case{"mira", 1h, 0ms}, Case{"mira", 1h, 500ms}}) {
        EXPECT_EQ(chat.spend(c.who, start + c.after), c.wait) << c.who << " after " << c.after / 1ms << " ms";
    }
}

TEST(Budget, TellsHowManyAreSpent) {
    const Tick start = Tick(1h);
    Budget guesses(3, 500ms);
    EXPECT_EQ(guesses.spent("mira", start), 0);
    for (int i = 0; i < 5; ++i) guesses.spend("mira", start);
    // Five tries count as 3, since two were refused. At 1'499 ms two pauses are over, so one use
    // is still spent.
    for (const auto& [after, spent] : {std::pair(0ms, 3), {1ms, 3}, {500ms, 2}, {1'499ms, 1}, {1'500ms, 0}}) {
        EXPECT_EQ(guesses.spent("mira", start + after), spent) << after.count();
    }
    guesses.give_back("mira");
    guesses.give_back("tam");
    EXPECT_EQ(guesses.spent("mira", start), 2);
}

} // namespace
} // namespace qm
