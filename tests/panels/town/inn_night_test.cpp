/*
 * Plays one night at the inn with two poisoned players, from the question to the morning. Ann
 * leads and answers, so she alone pays, while both must wake healed. The server's answers are
 * delayed on purpose, which leaves time for a second key press and for the dark screen to be seen.
 */
#include <gtest/gtest.h>

#include "tools/playground.h"

namespace qm {
namespace {

TEST(InnNight, APoisonedPartyIsCuredAndItsLeaderPaysOnce) {
    const auto worn_out = [](Player& player) {
        player.gold = 100;
        player.hp = 3;
        player.statuses.set("poison", 5);
    };
    Playground ground;
    Guest &ann = ground.join("Ann", worn_out), &bob = ground.join("Bob", worn_out);
    ann.lead(bob);
    ann.talk_to("Hesta");
    ann.photograph("inn_question");
    ann.delay = 200ms;
    ann.click("Yes");
    EXPECT_TRUE(ann.reads("20 total"));
    ann.photograph("inn_priest");
    ann.press(Key('y'));
    // The answer to the first press is still on its way; this one must not pay again.
    ann.press(Key('y'));

    const auto is_night = [&] { return to_rgba(ann.picture().at(640, 300)).r < 30; };
    // Looks every 50 ms, for one second at most, until the middle of the picture is dark.
    for (int looks = 0; looks < 20 && !is_night(); ++looks) ground.pass(50ms);
    EXPECT_TRUE(is_night());
    EXPECT_TRUE(ann.awaits("rested"));
    ann.photograph("inn_morning");
    // 25 for the night and 20 for two cures leave her 55.
    EXPECT_EQ(ann.me().gold, 100 - 25 - 20);
    EXPECT_EQ(bob.me().gold, 100);
    for (Guest* guest : {&ann, &bob}) {
        EXPECT_TRUE(guest->shows("rested"));
        EXPECT_EQ(guest->me().hp, guest->me().max_hp);
        EXPECT_FALSE(guest->me().has_status("poison"));
        // The stored record must agree with what the player is shown.
        EXPECT_EQ(guest->record().at("gold"), guest->me().gold);
    }
}

} // namespace
} // namespace qm
