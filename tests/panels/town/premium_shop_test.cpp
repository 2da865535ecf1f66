/*
 * Drives the shop as a player does, by keys, clicks and a townswoman, and reads the result from
 * what her screen shows.
 */
#include <gmock/gmock.h>

#include "tools/playground.h"

namespace qm {
namespace {

TEST(PremiumShop, TurnsItsPagesBothWaysAndHasAPictureOfEverything) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.press(Key('k'));
    EXPECT_TRUE(ann.shows("Page 1/12") && ann.shows("Skin: Warrior"));
    ann.photograph("gallery");
    ann.press(Key::left);
    EXPECT_TRUE(ann.shows("Page 12/12") && ann.shows("Familiar: Witch"));
    // The list is a ring: the first click leads from page 12 to page 1, so the loop sees all
    // twelve and ends on page 12 again.
    for (int page = 1; page <= 12; ++page) {
        ann.click(">");
        EXPECT_TRUE(ann.shows("Page " + std::to_string(page) + "/12"));
        EXPECT_FALSE(ann.shows("N/A")) << page;
    }
    ann.click("<");
    EXPECT_TRUE(ann.shows("Page 11/12"));

    // A key that is held turns them no faster than they can be seen.
    ann.key_down(Key('a'));
    // From page 11 the press and its ten repeats together turn just two pages, to 9, although each
    // repeat gets a frame of its own.
    for (int i = 0; i < 10; ++i) {
        ann.key_repeats(Key('a'));
        ann.frame();
    }
    EXPECT_TRUE(ann.shows("Page 9/12"));
}

TEST(PremiumShop, OpensAtTheCostumersAndClosesInEveryWay) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.talk_to("Sella");
    ann.photograph("gallery at Sella's");
    EXPECT_TRUE(ann.shows("SHOP PREVIEW") && ann.shows("Interested in Premium?"));
    ann.press(Key::backspace);
    EXPECT_EQ(ann.grip(), Grip::fixture);

    ann.key_down(Key::enter);
    ann.key_repeats(Key::enter);
    ann.key_up(Key::enter);
    EXPECT_TRUE(ann.shows("SHOP PREVIEW")) << "the key that opened it";
    const std::function<void()> ways_out[] = {[&] { ann.press(Key::enter); }, [&] { ann.press(Key::escape); },
                                              [&] { ann.click("Close"); },
                                              [&] {
                                                  ann.click({5, 300}, 3);
                                              }};
    for (const auto& way_out : ways_out) {
        // Leaving page 1 first shows that the shop forgets its page: after each way out it opens
        // at page 1 again. That opening also serves the next round.
        ann.press(Key::right);
        way_out();
        EXPECT_EQ(ann.grip(), Grip::fixture);
        ann.press(Key('k'));
        EXPECT_TRUE(ann.shows("Page 1/12"));
    }
}

} // namespace
} // namespace qm
