// What shines and follows around a player, as somebody else sees it.
#include <gtest/gtest.h>

#include "app/client_context.h"
#include "engine/software/software_canvas.h"
#include "model/item_catalogue.h"
#include "play/play.h"
#include "tools/playground.h"

namespace {

using namespace qm;

void adorn(Player& player) {
    player.gear[GearSlot::lantern] = *find_item("Ember Lantern");
    player.gear[GearSlot::boots] = *find_item("Bunny Slippers");
    player.look.premium_selected_familiar = "santelmo";
    player.look.aura_enabled = true;
    player.look.aura_style = "blue";
    player.statuses.set("poison", 3);
}

class Glitter : public testing::Test {
protected:
    void meet(std::string_view map, Tile tile) {
        bob.go_to(map, {tile.x - 3, tile.y});
        ann.go_to(map, tile, Direction::right);
        ground.pass(2s);
    }
    void walk() {
        ann.key_down(Key::right);
        ground.pass(250ms);
        ann.key_up(Key::right);
    }
    // Bob's own record of her, which the test may change behind the server's back.
    PlayerFigure& her() { return const_cast<PlayerFigure&>(*bob.play().world.crowd().find("Ann")); }
    // What he sees at this very moment.
    std::vector<Pixel> seen() {
        SoftwareCanvas canvas({1280, 768});
        bob.play().world.draw(canvas);
        return canvas.pixels().data;
    }
    // Takes all from her, one thing after the other, and names those that he had seen.
    std::string shown() {
        Player& player = *her().player;
        const std::pair<const char*, std::function<void()>> things[] = {
            {"lantern ", [&] { player.gear[GearSlot::lantern].reset(); }}, {"familiar ", [&] { her().familiar = {}; }},
            {"aura ", [&] { player.look.aura_enabled = false; }},          {"trail ", [&] { her().trail = {}; }},
            {"sign", [&] { player.statuses.set("poison", 0); }},
        };
        std::string names;
        for (const auto& [name, take] : things) {
            const std::vector<Pixel> before = seen();
            take();
            if (seen() != before) names += name;
        }
        return names;
    }

    Playground ground;
    Guest& bob = ground.join("Bob");
    Guest& ann = ground.join("Ann", adorn);
};

TEST_F(Glitter, AnotherPlayerSeesAllOfIt) {
    meet("wendlemoor", {18, 21});
    bob.photograph("glitter_standing");
    walk();
    bob.photograph("glitter_walking");
    EXPECT_EQ(shown(), "lantern familiar aura trail sign");
}

TEST_F(Glitter, AlsoInAnEnlargedRoom) {
    meet("wendlemoorinn", {9, 8});
    walk();
    bob.photograph("glitter_inn");
    EXPECT_EQ(shown(), "familiar aura trail sign");
}

TEST_F(Glitter, SomebodyInvisibleGivesNothingAway) {
    meet("wendlemoor", {18, 21});
    walk();
    her().player->look.invis = true;
    EXPECT_EQ(shown(), "");
}

TEST_F(Glitter, AFamiliarLagsBehindAndComesToRestOneTileAway) {
    meet("wendlemoor", {18, 21});
    const auto behind = [this] {
        return middle_of(tile_of(*her().player), her().walker.offset(32), 32) - her().familiar.place();
    };
    walk();
    EXPECT_GT(behind().x, 34);
    ground.pass(4s);
    EXPECT_EQ(behind(), (PointF{32, 0}));
    EXPECT_EQ(her().familiar.pose(), (Pose{.facing = Direction::right, .frame = 1}));
    EXPECT_TRUE(her().trail.ghosts().empty());

    ann.go_to("wendlemoorinn", {9, 8});
    const Familiar& own = ann.play().world.crowd().find("Ann")->familiar;
    EXPECT_LT(std::abs(own.place().x - 9.5 * 32) + std::abs(own.place().y - 8.5 * 32), 48) << "it doesn't fly there";
}

} // namespace
