// Where the world meets the rest of the client: what it plays, and what it shows of the server's news.
#include <gmock/gmock.h>

#include "engine/noted_mixer.h"
#include "engine/sound/audio.h"
#include "world/draw/shadows.h"
#include "world/map_lists.h"
#include "world/small_town.h"

namespace qm {
namespace {

using namespace std::chrono_literals;

// Drives a World through the SmallTown fixture and checks only what shows from outside. A test
// enters a map, hears packets as the server would send them or lets frames pass, and then looks at
// the mixer's notes, the answer of interact(), the tile he stands on or a single pixel. The sheets
// made here have one colour throughout, so one pixel tells which sheet is shown. The last two
// tests need no World and try the shadow and the map lists directly.
Image plain_sheet(Rgba colour) {
    SoftwareCanvas sheet({256, 256});
    sheet.fill(sheet.area(), colour);
    return sheet.take();
}

TEST(World, OnlyTheDoorsOfOnesOwnMakeASound) {
    SmallTown town;
    for (const char* name : {"door_open", "door_close"}) town.write(fmt::format("packed/sounds/{}.ogg", name), name);
    write_asset_pack(town.folder / "packed", town.folder / "assets.pak", "pass");
    const Assets packed({}, std::make_shared<AssetPack>(town.folder / "assets.pak", "pass"));
    std::vector<std::string> notes;
    AudioManager audio(packed, Loudspeakers(std::make_unique<NotedMixer>(notes)));
    town.parts.audio = &audio;

    World& world = town.enter("town", {8, 2});
    town.me->direction = Direction::down;
    world.interact();
    town.hear(R"({"type":"door_state","map":"town","x":8,"y":3,"open":true})");
    world.interact();
    town.hear(R"({"type":"door_state","map":"town","x":8,"y":3,"open":true})");
    // The world has to go before audio does: locals die in reverse order, so audio would otherwise
    // be gone while the town still held a world made with it.
    town.world.reset();
    EXPECT_THAT(notes,
                testing::ElementsAre("decode door_open", "door_open 0.90", "decode door_close", "door_close 0.90"));
}

TEST(World, WhoIsThereUnseenStandsInNobodysWay) {
    SmallTown town;
    World& world = town.enter("town", {2, 2});
    town.me->direction = Direction::right;
    // Both stand on the tile he faces, so only the look can decide between them. Once Cid has
    // left, Ben alone must count as an empty tile.
    const PlayerPtr unseen = town.add_player("Ben", "town", {3, 2}), seen = town.add_player("Cid", "town", {3, 2});
    unseen->look.invis = true;
    for (const PlayerPtr& other : {unseen, seen}) town.net.roster().add(other);
    town.pass(16ms);
    EXPECT_EQ(std::get<PlayerPtr>(world.interact()), seen);
    town.net.roster().remove("Cid");
    town.pass(16ms);
    EXPECT_TRUE(std::holds_alternative<std::monostate>(world.interact()));
}

TEST(World, ATeleportFreezesFromItsArrival) {
    SmallTown town;
    town.enter("town", {2, 2});
    town.pass(16ms);
    // A freeze reckoned from the last frame would be long over by now. Reckoned from the arrival,
    // it still holds him at 200 ms and has let him step by 300 ms.
    town.now += 30s; // without a frame, as during a fight
    town.hear(R"({"type":"teleport","player_id":"Ann","map":"inn","x":1,"y":1,"map_epoch":1})");
    town.pass(200ms, Direction::right);
    EXPECT_EQ(tile_of(*town.me), (Tile{1, 1}));
    town.pass(100ms, Direction::right);
    EXPECT_EQ(tile_of(*town.me), (Tile{2, 1}));
}

TEST(World, ASheetShowsAsSoonAsItHasArrived) {
    SmallTown town;
    World& world = town.enter("town", {2, 2});
    town.me->look.sprite_path = "psprites/ann.png";
    town.pass(16ms);
    for (const Rgba colour : {Rgba(200, 0, 0), Rgba(0, 0, 200)}) { // the first, and a new one in its place
        // The first file gets 200 spaces behind its PNG and the second none, so their sizes differ
        // even if both pictures pack equally well.
        town.write("psprites/ann.png", encode_png(plain_sheet(colour)) + std::string(colour.r, ' '));
        static_cast<WorldEvents&>(world).sheet_arrived("psprites/ann.png");
        town.pass(16ms);
        const Image shown = world.crowd().find("Ann")->look.picture({});
        ASSERT_TRUE(shown);
        EXPECT_EQ(to_rgba(shown.at(32, 32)), colour);
    }
}

TEST(World, ANewColourMakesNoNewShadow) {
    SmallTown town;
    town.write("psprites/ann.png", encode_png(plain_sheet({200, 200, 200})));
    town.enter("town", {2, 2});
    town.me->look.sprite_path = "psprites/ann.png";
    SoftwareCanvas canvas(town.screen);
    const auto images_after_frame = [&] {
        town.pass(16ms);
        town.world->draw(canvas);
        return Image::made();
    };
    // The first frame may make what it needs. After it the count must stand still, so the new
    // overlay may not cost a single Image.
    const std::uint64_t images = images_after_frame();
    town.me->look.color_overlay = Appearance::Overlay{10, 200, 30, 220};
    EXPECT_EQ(images_after_frame(), images);
}

TEST(World, AShadowHangsTogetherFromTheSolesOn) {
    SoftwareCanvas figure({64, 64}), ground({64, 64});
    for (const Rect& limb : {Rect{22, 6, 20, 14}, {31, 20, 2, 6}, {22, 26, 20, 14}, {27, 40, 2, 20}, {35, 40, 2, 20}}) {
        figure.fill(limb, WHITE);
    }
    draw_ground_shadow(ground, figure.take(), {32, 60}, {32, 20});
    const Image shadow = ground.take();
    const Rect whole = shadow.visible();
    EXPECT_LT(whole.y, 18);
    EXPECT_GT(whole.bottom(), 32);
    // The legs are 2 wide with a gap of 6 between them, and the neck is 2 wide too, yet twelve
    // columns must be dark in each of these rows.
    for (int y = 18; y < whole.bottom() - 3; ++y) {
        for (int x = 26; x < 38; ++x) ASSERT_GT(to_rgba(shadow.at(x, y)).a, 0) << x << "," << y;
    }
}

TEST(World, AListMayNameAMapAsItIsShown) {
    SmallTown town;
    town.write("firefly_maps.json", R"(["Firefly Forest"])");
    const MapLists lists(town.assets);
    EXPECT_TRUE(lists.nature(MapId("forest")).fireflies);
    EXPECT_FALSE(lists.nature(MapId("town")).fireflies);
}

} // namespace
} // namespace qm
