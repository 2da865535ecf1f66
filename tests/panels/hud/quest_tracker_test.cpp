/*
 * Feeds quest states to a guest and checks the list on the screen: its order, its length, what the
 * mouse shows and that the player's figure can be seen behind it. The list is switched by Q and
 * stays away while no quest is active.
 */
#include <gtest/gtest.h>

#include <set>

#include "play/play.h"
#include "tools/playground.h"
#include "world/world.h"

namespace qm {
namespace {

TEST(QuestTracker, TheReadyOnesComeFirstAndNoBlockCoversAnother) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.press(Key('q'));
    EXPECT_FALSE(ann.shows("Quests"));

    // The counters 6 and 5 exceed the goal and are shown as 3/3; the id without a title is shown
    // as it is.
    json::object active{{"story_e", {{"completed", true}, {"counters", {{"0", 6}, {"1", 5}}}}}, {"a_lost_one", {}}};
    // Nine more make eleven, so nine blocks are drawn and two are counted. The string_view leaves
    // out the zero at the literal's end.
    for (const char last : std::string_view("abcdfghij")) active[std::string("story_") + last] = json::object();
    ann.hears({{"type", "quest_state"}, {"state", {{"active", active}}}});
    ASSERT_TRUE(ann.shows("Kill Poison Spider: 3/3") && ann.shows("a_lost_one"));
    EXPECT_LE(ann.place_of("Ready to turn in!")->bottom(), ann.place_of("A Hawk-To-Ya")->y);
    EXPECT_TRUE(ann.shows("+2 more (open Quest Menu)") && !ann.shows("War Dogs"));

    ann.point(ann.place_of("Webs of the Dead")->centre());
    EXPECT_TRUE(ann.shows("GOLD: 80"));
    ann.photograph("quest_tracker");
    ann.press(Key('q'));
    EXPECT_FALSE(ann.shows("Quests"));
}

TEST(QuestTracker, LetsThePlayerSeeHimselfBehindIt) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    json::object active;
    for (const char last : std::string_view("abcdfgh")) active[std::string("story_") + last] = json::object();
    ann.hears({{"type", "quest_state"}, {"state", {{"active", active}}}});
    ann.go_to("wendlemoor", {61, 22}); // where the map ends, and the picture no longer moves with her
    ann.press(Key('q'));
    ASSERT_TRUE(ann.shows("Howls on the Road"));
    const Image picture = ann.picture();
    const Rect herself = ann.play().world.on_screen("Ann", picture.size()).value();
    std::set<Pixel> colours;
    for (int y = herself.y; y < herself.bottom(); ++y) {
        for (int x = herself.x; x < herself.right(); ++x) colours.insert(picture.at(x, y));
    }
    EXPECT_GT(colours.size(), 100u) << "letters on the list's own ground have a few";
}

} // namespace
} // namespace qm
