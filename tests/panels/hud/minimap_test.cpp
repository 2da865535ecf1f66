/*
 * Reads the mini-map from pixels of the finished picture: a player is found by the colour of the
 * dot. The tests move players, hide one and zoom, then compare the dot's place.
 */
#include <gtest/gtest.h>

#include "play/play.h"
#include "tools/playground.h"

namespace qm {
namespace {

constexpr Point PLUS{176, 31}, MINUS{176, 52};
constexpr Rgba OWN{255, 92, 92}, OTHER{255, 226, 92};

// The centre of the box round all pixels of exactly this colour inside the map's square, or
// nothing if there are none. Two dots of one colour would give a point between them.
std::optional<Point> dot(Guest& guest, Rgba colour) {
    const Image picture = guest.picture();
    Rect all;
    for (int y = 16; y < 192; ++y) {
        for (int x = 16; x < 192; ++x) {
            if (picture.at(x, y) == to_pixel(colour)) all = all.joined({x, y, 1, 1});
        }
    }
    return all.empty() ? std::nullopt : std::optional(all.centre());
}

TEST(Minimap, ShowsWhoIsOnTheMapAndCanBeHidden) {
    Playground ground;
    Guest &ann = ground.join("Ann"), &bob = ground.join("Bob");
    bob.go_to("wendlemoor", {32, 60});
    ASSERT_TRUE(dot(ann, OWN) && dot(ann, OTHER));
    EXPECT_GT(dot(ann, OTHER)->y, dot(ann, OWN)->y + 50);
    ann.photograph("minimap");

    ann.hears({{"type", "player_update"}, {"player_id", "Bob"}, {"data", {{"progress_only", true}, {"invis", true}}}});
    EXPECT_FALSE(dot(ann, OTHER));
    ann.go_to("wendlemoorinn", {8, 8});
    EXPECT_FALSE(dot(bob, OTHER));

    ann.press(Key('m'));
    EXPECT_TRUE(ann.shows("Mini-map OFF"));
    EXPECT_FALSE(dot(ann, OWN));
    EXPECT_TRUE(ann.play().layout.minimap.empty());
    ground.pass(5s);
    EXPECT_FALSE(ann.shows("Mini-map"));
}

TEST(Minimap, ZoomsOnThePlayerWithinItsLimits) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.go_to("wendlemoor", {20, 30});
    const Point whole = dot(ann, OWN).value();
    for (int i = 0; i < 20; ++i) ann.click(PLUS);
    // 104 is the middle of the square from 16 to 192.
    EXPECT_NEAR(dot(ann, OWN).value().x, 104, 2);
    EXPECT_NEAR(dot(ann, OWN).value().y, 104, 2);
    ann.photograph("minimap_zoomed");
    // Fifteen clicks undo twenty, so those beyond the limit do not add up.
    for (int i = 0; i < 15; ++i) ann.click(MINUS);
    EXPECT_NEAR(dot(ann, OWN).value().y, whole.y, 1);
}

} // namespace
} // namespace qm
