/*
 * Compares drawn pictures pixel by pixel to check the order in which tiles, shadows, tree crowns
 * and people cover each other. The Chunks tests draw a random map through TileChunkCache and set
 * it against draw_plainly, which draws the same map without a cache, and they watch how much the
 * cache holds. The WorldFrame tests draw a whole town and look at single points, found with a
 * Camera and View built like those of the world. The last one counts images and texts to see that
 * a quiet frame makes none.
 */
#include "world/draw/frame.h"

#include <gtest/gtest.h>

#include "base/random.h"
#include "world/draw/tiles.h"
#include "world/small_town.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;

// A large map with all kinds of tiles, some of them moving, and shadows.
std::string varied_map(int width, int height, std::uint64_t seed) {
    // The same seed gives the same map, so a difference found once can be found again.
    Random random(seed);
    json::object map{{"width", width}, {"height", height}};
    for (const char* layer : {"ground", "shadow", "object1", "object3", "object5", "object6"}) {
        json::array rows;
        for (int y = 0; y < height; ++y) {
            json::array row;
            for (int x = 0; x < width; ++x) {
                // About 2 of 100 ground cells stay empty, so the pictures are compared at holes
                // too; the other layers fill a fifth of their cells.
                const bool there = std::string_view(layer) == "ground" ? !random.chance(0.02) : random.chance(0.2);
                json::object cell{{"tileset", "glass.png"}, {"index", random.whole(0, 3)}};
                if (random.chance(0.1)) cell["anim"] = {{"ms", 100}, {"frames", {0, 1, 3}}};
                // A shadow cell has a strength and no tile, so this replaces the whole cell, the
                // animation included.
                if (std::string_view(layer) == "shadow") cell = {{"alpha", 90}};
                row.push_back(there ? json::value(std::move(cell)) : json::value(0));
            }
            rows.push_back(std::move(row));
        }
        map[layer] = std::move(rows);
    }
    return write_json(map);
}

// The same picture, cell by cell.
void draw_plainly(Canvas& canvas, const MapPicture& map, const View& view, std::int64_t now_ms) {
    canvas.clear();
    const MapDocument& document = map.document();
    // Without a value in moving it draws every tile of the layers, with false the still ones and
    // with true the animated ones.
    const auto draw = [&](std::initializer_list<PictureLayer> layers, std::optional<bool> moving) {
        for (const PictureLayer layer : layers) {
            for (int y = 0; y < document.height(); ++y) {
                for (int x = 0; x < document.width(); ++x) {
                    const TileRef tile = document.tile(layer, x, y);
                    if (!moving || (tile.animation != 0) == *moving)
                        canvas.draw(map.tile(tile, now_ms), view.tile(x, y));
                }
            }
        }
    };
    draw({PictureLayer::ground}, std::nullopt);
    // Shadows lie on the ground and under the objects, so they come between the two.
    for (int y = 0; y < document.height(); ++y) {
        for (int x = 0; x < document.width(); ++x) {
            if (document.shadow(x, y)) canvas.fill(view.tile(x, y), Rgba(0, 0, 0, document.shadow(x, y)));
        }
    }
    // Within a group the still tiles of both layers come first and the animated ones on top, so a
    // moving tile of object1 covers a still one of object3. Drawing layer by layer would give
    // another picture with these transparent tiles.
    for (const bool moving : {false, true}) draw({PictureLayer::object1, PictureLayer::object3}, moving);
    for (const bool moving : {false, true}) draw({PictureLayer::object5, PictureLayer::object6}, moving);
}

class Chunks : public testing::Test {
protected:
    Chunks() {
        // Half-transparent, so that a wrong order shows.
        SoftwareCanvas glass({64, 16});
        const Rgba colours[] = {{200, 40, 40}, {40, 200, 40, 160}, {40, 40, 200, 120}, {200, 200, 40, 90}};
        for (int i = 0; i < 4; ++i) glass.fill({16 * i, 0, 16, 16}, colours[i]);
        town.write("tiles/glass.png", encode_png(glass.take()));
    }
    SmallTown town;
};

TEST_F(Chunks, LookLikeTheirTiles) {
    town.write("maps/varied.json", varied_map(50, 40, 1));
    const MapPicturePtr map = town.maps.get(MapId("varied"), false);
    TileChunkCache chunks;
    struct Case {
        Size screen;
        Point place;
    };
    // The last two enlarge the map by 1.17, and tiles aren't all of one size.
    for (const auto& [screen, place] :
         {Case{{640, 400}, {0, 0}}, Case{{640, 400}, {20, 17}}, Case{{640, 400}, {49, 39}}, Case{{1870, 700}, {20, 17}},
          Case{{1870, 700}, {49, 39}}}) {
        Camera camera;
        camera.place(map->document(), place, screen);
        const View view(map->document(), camera, screen);
        // Animated tiles change every 100 ms, so at 250 ms they are at their third frame.
        for (const std::int64_t now_ms : {0, 250}) {
            SoftwareCanvas baked(screen), plain(screen);
            // Begins with a glaring colour: wherever the floor leaves a pixel uncovered, even at a
            // hole in the ground, it would remain and spoil the comparison.
            baked.clear({255, 0, 255});
            chunks.draw(baked, *map, view, TileGroup::floor, now_ms);
            chunks.draw(baked, *map, view, TileGroup::roof, now_ms);
            draw_plainly(plain, *map, view, now_ms);
            int worst = 0;
            for (std::size_t i = 0; i < plain.pixels().data.size(); ++i) {
                const Rgba a = to_rgba(baked.pixels().data[i]), b = to_rgba(plain.pixels().data[i]);
                worst = std::max({worst, std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b)});
            }
            // Blending rounds to whole steps, and tiles that are put together beforehand are
            // rounded at other moments, so 3 of 255 are allowed per colour.
            EXPECT_LE(worst, 3) << "at " << place.x << "," << place.y << " after " << now_ms << " ms, on a screen "
                                << screen.w << " wide";
        }
    }
}

TEST_F(Chunks, StayWithinAFewScreens) {
    town.write("maps/varied.json", varied_map(100, 100, 2));
    const MapPicturePtr map = town.maps.get(MapId("varied"), false);
    TileChunkCache chunks;
    SoftwareCanvas canvas({1280, 768});
    Camera camera;
    // Draws both groups as seen from one tile. The limit is four screens of pixels for each group,
    // however much of the map has been visited.
    const auto look_at = [&](int x, int y) {
        camera.place(map->document(), {x, y}, canvas.size());
        const View view(map->document(), camera, canvas.size());
        for (const TileGroup group : {TileGroup::floor, TileGroup::roof}) {
            chunks.draw(canvas, *map, view, group, 0);
            ASSERT_LE(chunks.pixels(group), 4u * 1280 * 768);
        }
    };
    for (int y = 0; y < 100; y += 8) {
        for (int x = 0; x < 100; x += 8) look_at(x, y);
    }
    const std::uint64_t baked = chunks.baked();
    // The walk above ended at this very tile, since 96 is the last multiple of 8 below 100, so the
    // view is the same and nothing may be baked again.
    look_at(96, 96);
    EXPECT_EQ(chunks.baked(), baked) << "what is in view doesn't stay";
}

// Reke stands at (12, 2), and is a grey square here.
TEST(WorldFrame, ACrownHidesWhoStandsUnderItAndNobodyBeforeIt) {
    // The crown hangs over row 1, where his head is, in both cases. What decides is whether it
    // goes on over row 2, where he stands, or over row 0 behind him.
    for (const bool over_his_feet : {false, true}) {
        SmallTown town;
        json::value map = parse_json(map_text("town", std::vector<std::string>(9, std::string(20, '.'))));
        json::array crown(9, json::array(20, 0));
        for (const std::size_t y : {1, over_his_feet ? 2 : 0}) {
            crown[y].as_array()[12] = {{"tileset", "tiles.png"}, {"index", 3}};
        }
        map.as_object()["object5"] = std::move(crown);
        town.write("maps/town.json", write_json(map));
        // The player stands at (10, 3), so that he doesn't cover Reke's column.
        town.enter("town", {10, 3});
        town.pass(16ms);
        SoftwareCanvas canvas(town.screen);
        town.world->draw(canvas);
        Camera camera;
        // Placed like this the camera must match the one that the world drew with, or the point
        // below would be on another tile; nobody has walked since entering.
        camera.place(town.world->map().document(), {10, 3}, town.screen);
        const Rect head = View(town.world->map().document(), camera, town.screen).tile(12, 1);
        const Rgba seen = to_rgba(canvas.take().at(head.centre().x, head.bottom() - 4));
        // Grey has equal red and blue, the crown's tile has 90 and 70, so equality means that his
        // head is seen.
        EXPECT_EQ(seen.r == seen.b, !over_his_feet);
    }
}

// Behind Reke stands Ann, who is a green square, and behind her another crown.
TEST(WorldFrame, WhoStandsUnderACrownHidesAllThatIsBehindHim) {
    SmallTown town;
    json::value map = parse_json(map_text("town", std::vector<std::string>(9, std::string(20, '.'))));
    json::array crown(9, json::array(20, 0));
    // One crown hangs over row 0, behind Ann, and one over row 2, where Reke stands; row 1 between
    // them stays free.
    for (const std::size_t y : {0, 2}) crown[y].as_array()[12] = {{"tileset", "tiles.png"}, {"index", 3}};
    map.as_object()["object5"] = std::move(crown);
    town.write("maps/town.json", write_json(map));
    town.enter("town", {12, 1});
    town.pass(16ms);
    SoftwareCanvas canvas(town.screen);
    town.world->draw(canvas);
    Camera camera;
    camera.place(town.world->map().document(), {12, 1}, town.screen);
    const View view(town.world->map().document(), camera, town.screen);
    const Image picture = canvas.take();
    const auto seen_on = [&](int x, int y) {
        const Rect tile = view.tile(x, y);
        return to_rgba(picture.at(tile.centre().x, tile.bottom() - 4));
    };
    // Reke's picture reaches from row 2 up into row 0, so his grey covers the crown there as well
    // as Ann in row 1.
    EXPECT_EQ(seen_on(12, 0), Rgba(200, 200, 200));
    EXPECT_EQ(seen_on(12, 1), Rgba(200, 200, 200));
    EXPECT_EQ(seen_on(12, 2), Rgba(90, 80, 70)) << "the crown hangs before him";
}

TEST(WorldFrame, AQuietFrameMakesNoImageAndRendersNoText) {
    SmallTown town;
    town.enter("town", {12, 3});
    SoftwareCanvas canvas(town.screen);
    // The first frames may make images and render texts to keep. The counts are taken afterwards,
    // so they show what a further frame adds.
    for (int i = 0; i < 3; ++i) {
        town.pass(500ms);
        town.world->draw(canvas);
    }
    const std::uint64_t images = Image::made(), texts = town.fonts.rendered();
    town.pass(16ms);
    town.world->draw(canvas);
    // A picture or text that is made anew in each frame would raise one of the counts.
    EXPECT_EQ(Image::made(), images);
    EXPECT_EQ(town.fonts.rendered(), texts);
}

} // namespace
