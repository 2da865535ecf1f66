/*
 * Plays server announcements to a guest and checks how long the banner stands and where it is
 * drawn. Time is moved on by ground.pass, so the durations can be checked closely, and positions
 * are compared on a y axis that grows downwards.
 */
#include <gtest/gtest.h>

#include "characters/monster.h"
#include "net/network_client.h"
#include "play/play.h"
#include "tools/playground.h"

namespace qm {
namespace {

TEST(Banner, StaysAsLongAsItWasToldWithinLimits) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    // Told 0 it stands for 6 s; 500 ms is raised to 1 s and 60 s is cut to 20 s.
    const std::pair<int, std::chrono::milliseconds> CASES[] = {{0, 6s}, {500, 1s}, {60'000, 20s}};
    for (const auto& [told, lasts] : CASES) {
        ann.hears({{"type", "announce"}, {"message", "The fair opens."}, {"duration_ms", told}});
        // A message of blanks must neither replace the banner nor clear it.
        ann.hears({{"type", "announce"}, {"message", "   "}});
        ground.pass(lasts - 100ms);
        EXPECT_TRUE(ann.shows("The fair opens.")) << told;
        ground.pass(100ms);
        EXPECT_FALSE(ann.shows("The fair opens.")) << told;
    }
}

TEST(Banner, TheStatusMessageStandsBelowIt) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.play().show_party_message("A notice.");
    ann.hears({{"type", "announce"}, {"message", "The fair opens."}});
    EXPECT_GT(ann.place_of("A notice.").value().y, ann.place_of("The fair opens.").value().bottom());
}

TEST(Banner, LeavesTheFirstLinesOfAFightAlone) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    Monster slime("Slime", 50, 0, 1, 1);
    ASSERT_TRUE(ann.net().start_encounter({slime}, {}));
    ground.pass(1s);
    ann.hears({{"type", "announce"}, {"message", "The fair opens."}});
    EXPECT_GT(ann.place_of("The fair opens.").value().y, ann.place_of("Your turn!").value().bottom());
}

} // namespace
} // namespace qm
