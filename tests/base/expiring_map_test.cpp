/*
 * Writes and looks up entries at times chosen by the test, so that expiry is checked to the second
 * without waiting.
 */
#include "base/expiring_map.h"

#include <gtest/gtest.h>

#include <string>

#include "base/clock.h"

namespace qm {
namespace {

TEST(ExpiringMap, ForgetsAtItsLifetimeAndStartsAnewWhenWrittenAgain) {
    const Tick start{};
    ExpiringMap<std::string, int, Tick> invitations(30s);
    invitations.put("mira", 1, start);
    invitations.put("tam", 2, start + 20s);
    invitations.put("mira", 3, start + 25s);

    struct Case {
        const char* who;
        Tick::duration after;
        std::optional<int> found;
    };
    // The second write for mira at 25 s counts from there: 25 + 30 = 55, and at 55 s she is gone.
    // For tam it is 20 + 30 = 50.
    for (const Case& c : {Case{"mira", 54s, 3}, Case{"mira", 55s, std::nullopt}, Case{"tam", 49s, 2},
                          Case{"tam", 50s, std::nullopt}, Case{"nobody", 1s, std::nullopt}}) {
        EXPECT_EQ(invitations.find(c.who, start + c.after), c.found) << c.who << " after " << c.after / 1s << " s";
    }
}

} // namespace
} // namespace qm
