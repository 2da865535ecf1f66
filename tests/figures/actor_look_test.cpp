#include "figures/actor_look.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/clock.h"
#include "base/temp_folder.h"
#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

// A data folder with the sheets that a test needs.
class Looks : public testing::Test {
protected:
    void paint(const std::string& path, Image sheet) { folder.write(path, encode_png(sheet)); }
    // All of every cell in one colour.
    void paint(const std::string& path, Rgba colour) {
        SoftwareCanvas sheet({256, 256});
        sheet.fill(sheet.area(), colour);
        paint(path, sheet.take());
    }
    static void wear(Player& player, GearSlot slot, std::string name) {
        player.gear[slot] = Item{.name = std::move(name), .type = "equipment"};
    }
    ActorLook look_of(const Player& player) {
        ActorLook look(wardrobe);
        look.refresh(player);
        return look;
    }
    static Rgba colour_of(const ActorLook& look, const Pose& pose = {}, const FigureOptions& options = {}) {
        SoftwareCanvas canvas({64, 64});
        look.draw(canvas, canvas.area(), pose, options);
        return to_rgba(canvas.read().at(32, 32));
    }

    test::TempFolder folder;
    Assets assets{folder / "data"};
    SheetStore sheets{assets, folder / "own"};
    Wardrobe wardrobe{sheets};
};

constexpr const char* BODY = "data/tiles/player/base.png";

TEST_F(Looks, StacksWhatIsWornByTheFacing) {
    const std::vector<std::pair<std::string, std::string>> layers{
        {"body", "base"},
        {"legs", "accessories/legs/trousers"},
        {"shirt", "accessories/body/shirt"},
        {"hair", "hair/1-Buzz-Cut-Hair"},
        {"cape", "accessories/cape/cape"},
        {"hat", "accessories/head/hat"},
        {"offhand", "accessories/offhand/shield"},
        {"weapon", "accessories/weapon/sword"},
        {"tool", "tools/player_axe"},
    };
    // For any two layers there is a pixel that only they cover. So it shows which one is above.
    const int count = int(layers.size());
    for (int i = 0; i < count; ++i) {
        const int columns = layers[std::size_t(i)].first == "tool" ? 3 : 4;
        SoftwareCanvas sheet({columns * 64, 256});
        for (int cell = 0; cell < columns * 4; ++cell) {
            const int left = cell % columns * 64, top = cell / columns * 64;
            for (int other = 0; other < count; ++other) {
                sheet.fill({left + i, top + other, 1, 1}, {i * 20, 0, 0});
                sheet.fill({left + other, top + i, 1, 1}, {i * 20, 0, 0});
            }
        }
        paint("data/tiles/player/" + layers[std::size_t(i)].second + ".png", sheet.take());
    }
    const auto order = [&](const Player& player, const Pose& pose) {
        SoftwareCanvas canvas({64, 64});
        look_of(player).draw(canvas, canvas.area(), pose);
        const Image drawn = canvas.take();
        std::vector<std::pair<int, std::string>> found;
        for (int i = 0; i < count; ++i) {
            if (drawn.at(i, i) == 0) continue; // not worn
            int below = 0;
            for (int other = 0; other < count; ++other) {
                below += drawn.at(other, other) != 0 && to_rgba(drawn.at(i, other)).r == i * 20;
            }
            found.emplace_back(below, layers[std::size_t(i)].first);
        }
        std::sort(found.begin(), found.end());
        std::string names;
        for (const auto& [rank, name] : found) names += (names.empty() ? "" : " ") + name;
        return names;
    };

    Player player(0, 0);
    wear(player, GearSlot::vanity_legs, "Trousers");
    wear(player, GearSlot::vanity_body, "Shirt");
    wear(player, GearSlot::vanity_cape, "Cape");
    wear(player, GearSlot::vanity_offhand, "Shield");
    wear(player, GearSlot::vanity_weapon, "Sword");
    Player with_hat = player;
    wear(with_hat, GearSlot::vanity_head, "Hat");
    struct Case {
        Direction facing;
        const char *walking, *working;
    };
    for (const Case& c : {
             Case{Direction::down, "cape body legs shirt hair offhand weapon",
                  "cape body legs shirt hair hat offhand tool"},
             Case{Direction::up, "offhand weapon body legs shirt hair cape",
                  "tool offhand body legs shirt hair cape hat"},
             Case{Direction::right, "offhand body legs shirt hair cape weapon",
                  "offhand body legs shirt hair cape hat tool"},
             Case{Direction::left, "weapon body legs shirt hair cape offhand",
                  "tool body legs shirt hair cape hat offhand"},
         }) {
        EXPECT_EQ(order(player, {.facing = c.facing}), c.walking);
        EXPECT_EQ(order(with_hat, {.facing = c.facing, .working = true, .tool = "Axe"}), c.working);
    }
    wear(player, GearSlot::helmet, "Helmet");
    EXPECT_EQ(order(player, {}), "cape body legs shirt hair offhand weapon") << "what isn't drawn hides nothing";
}

TEST_F(Looks, HairShowsBelowAHatAndAroundABand) {
    // A head of 24 pixels from row 10 on, with hair on all of it and down to row 40.
    const auto paint_box = [this](const std::string& file, Rect box, Rgba colour) {
        SoftwareCanvas sheet({256, 256});
        for (int cell = 0; cell < 16; ++cell) sheet.fill(box.moved(cell % 4 * 64, cell / 4 * 64), colour);
        paint("data/tiles/player/" + file + ".png", sheet.take());
    };
    paint_box("base", {20, 10, 24, 50}, {1, 1, 1});
    paint_box("hair/Mop", {20, 10, 24, 30}, {2, 2, 2});
    paint_box("hair_under_hats/Mop", {20, 20, 24, 20}, {3, 3, 3});
    paint_box("accessories/head/helm", {20, 6, 24, 12}, {4, 4, 4});
    paint_box("accessories/head/circlet", {20, 16, 24, 3}, {5, 5, 5});
    paint_box("accessories/head/cone", {28, 2, 8, 12}, {6, 6, 6});
    sheets.reload();
    Player player(0, 0);
    player.look.hair_style = "mop";
    for (const auto& [item, brow, temple] :
         {std::tuple{"Helm", 4, 3}, {"Circlet", 2, 2}, {"Cone", 2, 2}, {"Undrawn Helm", 2, 2}}) {
        wear(player, GearSlot::helmet, item);
        const Image drawn = look_of(player).picture({});
        EXPECT_EQ(to_rgba(drawn.at(21, 12)).r, brow) << item;
        EXPECT_EQ(to_rgba(drawn.at(21, 30)).r, temple) << item;
    }
}

TEST_F(Looks, ShowWhatIsChosenThenTheGearThenWhatEverybodyBeginsWith) {
    paint(BODY, {1, 1, 1});
    paint("data/tiles/player/mage_new.png", {2, 2, 2});
    paint("data/tiles/player/acessories/torso_gray_shirt.png", {3, 3, 3});
    paint("data/tiles/player/accessories/body/plate.png", {4, 4, 4});
    paint("data/tiles/player/accessories/body/costume.png", {5, 5, 5});
    const Item starter{
        .name = "Grey Shirt", .type = "equipment", .bonus = {{"sprite", "torso_gray_shirt"}}, .tags = {"starter"}};
    struct Case {
        std::optional<Item> shown;
        const char* chest;
        int usually, in_skin;
    };
    for (const Case& c : {Case{{}, "", 1, 2}, Case{starter, "", 3, 2}, Case{starter, "Plate", 4, 2},
                          Case{starter, "Undrawn Plate", 3, 2}, Case{Item{.name = "Costume"}, "Plate", 5, 5}}) {
        Player player(0, 0);
        player.look.hair_style = "none";
        player.gear[GearSlot::vanity_body] = c.shown;
        wear(player, GearSlot::chest, c.chest);
        EXPECT_EQ(colour_of(look_of(player)).r, c.usually) << c.chest;
        player.look.sprite_path = "data/tiles/player/mage_new.png";
        EXPECT_EQ(colour_of(look_of(player)).r, c.in_skin) << c.chest;
    }
}

TEST_F(Looks, TakesColours) {
    paint(BODY, {200, 100, 50});
    Player player(0, 0);
    player.look.hair_style = "none";
    player.look.color_overlay = Appearance::Overlay{128, 255, 0, 255};
    EXPECT_EQ(colour_of(look_of(player)), (Rgba{100, 100, 0})) << "without a layer for it all of him takes the tint";
    EXPECT_EQ(colour_of(look_of(player), {}, {.tinted = false}), (Rgba{200, 100, 50}));
    player.look.color_overlay->a = 0;
    EXPECT_EQ(colour_of(look_of(player)), (Rgba{200, 100, 50}));

    paint("data/tiles/player/base_gray.png", {200, 200, 200});
    sheets.reload();
    player.look.color_overlay = Appearance::Overlay{0, 255, 255, 51}; // a fifth of its strength
    EXPECT_EQ(colour_of(look_of(player)), (Rgba{160, 200, 200}));
    player.look.color_overlay = Appearance::Overlay{255, 255, 255, 255};
    EXPECT_EQ(colour_of(look_of(player)), (Rgba{200, 200, 200})) << "white is a colour, too";

    paint("data/tiles/player/hair/Mop.png", WHITE);
    sheets.reload();
    player.look.hair_style = "mop";
    player.look.hair_color = Rgb{72, 42, 24};
    EXPECT_EQ(colour_of(look_of(player)), (Rgba{72, 42, 24}));
    EXPECT_EQ(to_rgba(look_of(player).picture({}).at(32, 32)), (Rgba{72, 42, 24}));
    EXPECT_EQ(to_rgba(look_of(player).shape({}).at(32, 32)), WHITE);

    player.options = json::object{{"Tint Overlay", false}};
    EXPECT_FALSE(shows_tint(player, true)) << "his own choice counts for all who see him";
    player.options->clear();
    EXPECT_TRUE(shows_tint(player, true));
}

TEST_F(Looks, ReadNoForeignFiles) {
    paint(BODY, {1, 1, 1});
    paint("data/tiles/player/mage_new.png", {2, 2, 2});
    paint("data/tiles/player/warrior.png", {3, 3, 3});
    paint("own/mira.png", {4, 4, 4});
    paint("own/deeper/tam.png", {9, 9, 9});
    paint("secret.png", {9, 9, 9});
    folder.write("own/damaged.png", "no picture");
    for (const auto& [path, colour] : std::initializer_list<std::pair<std::string, int>>{
             {"", 1},
             {"data/tiles/player/mage_new.png", 2},
             {"data/tiles/player/warrior.png", 1}, // class sheets have given way to the common one
             {"psprites/mira.png", 4},
             {"PSprites\\mira.png", 4},
             {"psprites/missing.png", 1},
             {"psprites/damaged.png", 1},
             {"psprites/deeper/tam.png", 1},
             {"psprites/../secret.png", 1},
             {"../secret.png", 1},
             {(folder / "secret.png").string(), 1},
         }) {
        Player player(0, 0);
        player.look.sprite_path = path;
        EXPECT_EQ(colour_of(look_of(player)).r, colour) << path;
    }
}

TEST_F(Looks, InAFightASkinIsWornThroughoutAndAnUploadedSheetForTheSwing) {
    paint(BODY, {1, 1, 1});
    paint("data/tiles/player/mage_new.png", {2, 2, 2});
    paint("own/mira.png", {3, 3, 3});
    for (const auto& [path, stance, swing] :
         {std::tuple{"data/tiles/player/mage_new.png", 2, 2}, {"psprites/mira.png", 1, 3}}) {
        Player player(0, 0);
        player.look.sprite_path = path;
        const ActorLook look = look_of(player);
        for (const int tile : {19, 1, 17}) EXPECT_EQ(colour_of(look, battle_pose(tile)).r, stance) << path;
        for (const int tile : {28, 30}) EXPECT_EQ(colour_of(look, battle_pose(tile)).r, swing) << path;
    }
}

TEST_F(Looks, FollowNewSheetsWhenTold) {
    paint(BODY, {1, 1, 1});
    Player player(0, 0);
    player.look.sprite_path = "psprites/mira.png";
    ActorLook look = look_of(player);
    EXPECT_EQ(wardrobe.tool("", "rod"), nullptr);
    // The files of one test may be written within the same tick of the disk's clock.
    const auto upload = [&](Rgba colour, std::chrono::seconds later) {
        paint("own/mira.png", colour);
        fs::last_write_time(folder / "own/mira.png", fs::file_time_type::clock::now() + later);
    };
    upload({2, 2, 2}, 0s);
    paint("data/tiles/player/tools/player_pickaxe.png", {3, 3, 3});
    look.refresh(player);
    EXPECT_EQ(colour_of(look).r, 1) << "what was missing isn't looked for again and again";
    EXPECT_EQ(wardrobe.tool("", "rod"), nullptr);
    sheets.look_again();
    look.refresh(player);
    EXPECT_EQ(colour_of(look).r, 2);
    EXPECT_NE(wardrobe.tool("", "rod"), nullptr) << "what is most like a rod";

    upload({4, 4, 4}, 1s);
    player.look.sprite_rev = 1;
    look.refresh(player);
    EXPECT_EQ(colour_of(look).r, 4) << "a new revision";
    upload({50, 2, 2}, 2s);
    sheets.look_again();
    look.refresh(player);
    EXPECT_EQ(colour_of(look).r, 50) << "its file came later than the news of it";
}

TEST_F(Looks, KnowWhichItemsHaveArt) {
    paint("data/tiles/player/accessories/head/party_hat.png", WHITE);
    paint("data/tiles/player/accessories/body/mage_robe.png", WHITE);
    paint("data/tiles/player/acessories/legs_gray_pants.png", WHITE);
    paint("data/tiles/player/tools/player_pickaxe.png", WHITE);
    Player mage(0, 0), other(0, 0);
    mage.jobclass = "Mage";
    struct Case {
        const Player& wearer;
        Item item;
        GearSlot slot;
        bool has_art;
    };
    const Item pants{.name = "Gray Pants", .bonus = {{"sprite", "legs_gray_pants"}}};
    for (const Case& c : {
             Case{other, {.name = "Party Hat"}, GearSlot::vanity_head, true},
             Case{other, {.name = "Party Hat"}, GearSlot::vanity_body, false},
             Case{other, {.name = "Party Hat"}, GearSlot::helmet, false},
             Case{other, {.name = "Robe"}, GearSlot::vanity_body, false},
             Case{mage, {.name = "Robe"}, GearSlot::vanity_body, true},
             Case{other, pants, GearSlot::vanity_legs, true},
             Case{other, {.name = "Pickaxe"}, GearSlot::vanity_weapon, false},
             Case{other, {.name = "Iron Sword"}, GearSlot::vanity_weapon, false},
         }) {
        EXPECT_EQ(wardrobe.has_art(c.wearer, c.item, c.slot), c.has_art) << c.item.name << " " << int(c.slot);
    }
}

TEST_F(Looks, CostACrowdNoMoreThanAFew) {
    // Cells that have to be scaled, so that each sheet makes a picture of its own.
    for (const std::string file : {"base", "base_gray", "hair/Mop", "accessories/body/shirt"}) {
        SoftwareCanvas sheet({128, 256});
        sheet.fill(sheet.area(), WHITE);
        paint("data/tiles/player/" + file + ".png", sheet.take());
    }
    const auto images_for = [this](int count) {
        sheets.reload();
        SoftwareCanvas canvas({640, 480});
        const std::uint64_t before = Image::made();
        for (int i = 0; i < count; ++i) {
            Player player(i, i);
            wear(player, GearSlot::vanity_body, "Shirt");
            player.look.hair_style = "mop";
            player.look.hair_color = Rgb{std::uint8_t(i), 90, 40};
            player.look.color_overlay = Appearance::Overlay{i, 100, 200, 220};
            const ActorLook look = look_of(player);
            for (int frame = 0; frame < 16; ++frame) {
                look.draw(canvas, Point{300, 300}, {.facing = Direction(frame / 4), .frame = frame % 4});
                look.shape({.facing = Direction(frame / 4), .frame = frame % 4});
            }
        }
        return double(Image::made() - before);
    };
    const double few = images_for(5), many = images_for(50);
    EXPECT_GE(few, 4);
    EXPECT_LE(many, few * 1.2);
}

TEST_F(Looks, ShowASquareWithoutAnySheet) {
    SoftwareCanvas canvas({64, 64});
    look_of(Player(0, 0)).draw(canvas, Point{32, 35}, {});
    const Image drawn = canvas.take();
    EXPECT_EQ(drawn.visible(), (Rect{16, 16, 32, 32})) << "the tile whose middle is (32, 32)";
    EXPECT_FALSE(look_of(Player(0, 0)).picture({}));
}

} // namespace
