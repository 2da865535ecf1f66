/*
 * Follows the choice of a premium look from the click to its effect. A request goes to the server,
 * and its answer changes the look both for the player and for another who sees her. A refusal or a
 * long silence ends the waiting with a message, which the tests bring about with a delayed line
 * and a hand-made answer.
 */
#include <gmock/gmock.h>

#include "net/network_client.h"
#include "panels/menu/layout_check.h"
#include "tools/playground.h"

namespace qm {
namespace {

using testing::SizeIs;

TEST(CosmeticsView, ASkinAndAFamiliarShowForBothPlayersAndCanBeTakenOff) {
    Playground ground;
    Guest &ann = ground.join("Ann"), &bob = ground.join("Bob");
    const Player& seen_by_bob = *bob.net().roster().find("Ann");
    ann.open_menu("PREMIUM SKINS");
    EXPECT_TRUE(ann.shows("Active skin") && ann.shows("Active familiar") && !ann.shows("Class sprite"));

    EXPECT_TRUE(ann.shows("Showing 1-12 of 36"));
    test::expect_tidy(ann, "PREMIUM SKINS", 690);
    ann.click("Skin: Mage");
    EXPECT_TRUE(ann.shows("Active skin: Mage.") && ann.shows("Class sprite (default look)"));
    ann.photograph("cosmetics");
    ann.press(Key::end);
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Active familiar: Witch.") && ann.shows("-36 of 36"));
    for (const Player* her : {&ann.me(), &seen_by_bob}) {
        EXPECT_EQ(her->look.sprite_path, "data/tiles/player/mage_new.png");
        EXPECT_EQ(her->look.premium_selected_familiar, "witch");
    }

    ann.press(Key::home);
    ann.press(Key::space);
    ann.wheel(-5);
    ann.press(Key::space);
    EXPECT_EQ(seen_by_bob.look.premium_selected_familiar, "");
    EXPECT_EQ(seen_by_bob.look.sprite_path, ann.me().look.sprite_path);
    EXPECT_NE(seen_by_bob.look.sprite_path, "data/tiles/player/mage_new.png");
}

TEST(CosmeticsView, AsksOneThingAtATimeAndGivesUpAfterTwelveSeconds) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.open_menu("PREMIUM SKINS");
    // With the answer an hour away, the first request is still pending at the second click, which
    // therefore sends nothing.
    ann.delay = 1h;
    ann.click("Skin: Mage");
    ann.click("Skin: Thief");
    EXPECT_THAT(ann.sent("shop_select_premium_skin"), SizeIs(1));
    // Escape twice leaves the view and then the list, but the waiting goes on. After 10.5 seconds
    // nothing is said yet; after 12 the message comes.
    for (int i = 0; i < 2; ++i) ann.press(Key::escape);
    ground.pass(10500ms);
    EXPECT_FALSE(ann.shows("No response from server."));
    ground.pass(1500ms);
    EXPECT_TRUE(ann.shows("No response from server."));
    EXPECT_EQ(ann.me().look.premium_selected_skin, "");

    ann.open_menu("PREMIUM SKINS");
    ann.click("Familiar: Aghoy");
    ann.hears({{"type", "shop_premium_familiar_selected"}, {"success", false}});
    EXPECT_TRUE(ann.shows("Failed to select premium familiar."));

    ann.click("Skin: Thief");
    // The call to sent hands over what has gathered since it was last asked, so this 1 is the new
    // request alone.
    EXPECT_THAT(ann.sent("shop_select_premium_skin"), SizeIs(1));
    for (int i = 0; i < 2; ++i) ann.press(Key::escape);
    ann.log_out();
    ground.pass(100ms);
    EXPECT_TRUE(ann.has_left());
}

} // namespace
} // namespace qm
