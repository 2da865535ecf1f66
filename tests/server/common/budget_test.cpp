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
    for (const Case& c :
         {Case{"mira", 0ms, 0ms}, Case{"mira", 0ms, 0ms}, Case{"mira", 0ms, 0ms}, Case{"mira", 0ms, 500ms},
          Case{"tam", 0ms, 0ms}, Case{"mira", 499ms, 1ms}, Case{"mira", 500ms, 0ms}, Case{"mira", 500ms, 500ms},
          // After a long silence she has all three again, and no more.
          Case{"mira", 1h, 0ms}, Case{"mira", 1h, 0ms}, Case{"mira", 1h, 0ms}, Case{"mira", 1h, 500ms}}) {
        EXPECT_EQ(chat.spend(c.who, start + c.after), c.wait) << c.who << " after " << c.after / 1ms << " ms";
    }
}

} // namespace
} // namespace qm
