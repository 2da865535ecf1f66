/*
 * Checks the plates with names above the figures in three stages: what a plate says about a
 * player, how high the written plate reaches above its anchor, and how far plates are raised so
 * that they don't cover each other. The stages are tested apart, each with its own plain values.
 */
#include "figures/nameplate.h"

#include <gtest/gtest.h>

#include "base/assets.h"
#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

TEST(Nameplate, SaysWhoSomebodyIs) {
    struct Case {
        const char* name;
        StaffRole staff;
        // The title handed in from outside, and the one that the plate has to show in the end.
        StaffTitle listed, shown;
    };
    constexpr StaffTitle NONE = StaffTitle::none, MOD = StaffTitle::moderator, GM = StaffTitle::game_master;
    for (const Case& c : {
             // A name never gives a title. The higher one wins between the list and the player's
             // own marks, while among his own words the title comes before the chat tag.
             Case{"Mira the Admin", {}, NONE, NONE},
             Case{"listed", {}, MOD, MOD},
             Case{"listed, and more by himself", {.is_gm = true}, MOD, GM},
             Case{"by role", {.staff_role = " Admin "}, NONE, GM},
             Case{"the first word counts", {.title = "Moderator", .chat_tag = "gm"}, NONE, MOD},
             Case{"some other title", {.title = "Baker"}, NONE, NONE},
         }) {
        Player player(0, 0, c.name);
        player.staff = c.staff;
        player.level = 7;
        const Nameplate plate = nameplate_of(player, false, c.listed);
        EXPECT_EQ(plate.title, c.shown) << c.name;
        EXPECT_EQ(plate.level, 7);
        EXPECT_FALSE(nameplate_of(player, true).level) << "nobody sees his own level";
    }
    EXPECT_TRUE(role_has_nameplate("Innkeeper"));
    EXPECT_FALSE(role_has_nameplate("guard"));
}

TEST(Nameplate, GrowsUpwards) {
    const Assets nothing{""};
    Fonts fonts(nothing); // without a font a line is 1 pixel high
    const auto top = [&](const Nameplate& plate) { return WrittenPlate(fonts, plate, 32).area({0, 90}).y; };
    EXPECT_EQ(top({.name = "Mira", .level = 3}), 90 - 2 - 20);
    EXPECT_EQ(top({.name = "Mira", .level = 3, .title = StaffTitle::moderator}), 90 - 3 - 25);
    // The first number taken off is the count of text lines, still two here: being in combat lifts
    // the top by 5 pixels, from 68 to 63, without a further line.
    EXPECT_EQ(top({.name = "Mira", .level = 3, .in_combat = true}), 90 - 2 - 19 - 4 - 2);
}

TEST(Nameplate, RisesAboveThoseBeforeIt) {
    using Raised = std::vector<std::optional<int>>;
    const Rect ann{0, 100, 40, 10};
    EXPECT_EQ(keep_apart({ann, ann.moved(40, 0), ann.moved(0, 10)}), (Raised{0, 0, 0})) << "they only touch";
    // The answers keep the order of the input, though the lower plate is placed first. The upper
    // one ends at 110 and the lower begins at 102, so it rises by 8.
    EXPECT_EQ(keep_apart({ann, ann.moved(30, 2)}), (Raised{8, 0})) << "the upper one gives way";
    // The last stands a little above the third, whose plate has risen far.
    EXPECT_EQ(keep_apart({ann, ann, ann.moved(30, 0), ann.moved(60, -1)}), (Raised{0, 10, 20, 29}));
    // The third has to pass the second, which has passed the first.
    EXPECT_EQ(keep_apart({ann, ann.moved(30, 0), ann.moved(20, 0)}), (Raised{0, 10, 20}));
    // Each copy goes on top of the one before it, 10 higher: 0, 10, 20, 30. The fifth would need
    // 40 and gets no place at all.
    const Raised crowd = keep_apart(std::vector<Rect>(50, ann));
    EXPECT_EQ(crowd[3], 30);
    EXPECT_EQ(crowd[4], std::nullopt) << "no tower of names";
}

} // namespace
