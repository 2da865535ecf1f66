/*
 * Checks the barber first as plain functions, then as a panel in a running game. The function
 * tests cover the labels of styles, their order and the matching of a colour to a swatch. The
 * panel tests seat Ann before Odo with a known look and a chosen sum of gold, drive her by keys
 * and clicks, and compare what she sees, what she sends and what is left after a new login.
 */
#include <gmock/gmock.h>

#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "panels/town/barber_choices.h"
#include "tools/playground.h"

namespace qm {
namespace {

constexpr Rgb CRIMSON_AT_CREATION{108, 6, 18}, EMERALD{40, 92, 66};

TEST(BarberChoices, StylesAreNamedForPeople) {
    // Folder, ending and leading number are dropped and the word Hair is added where it is
    // missing. A number that stands alone is kept, and a name with nothing left in it becomes
    // Default Hair.
    for (const auto& [name, label] : {std::pair{"tiles/player/hair/1-Buzz-Cut-Hair.png", "Buzz Cut Hair"},
                                      {"long_WAVY", "Long Wavy Hair"},
                                      {"2_hair_spiky", "Spiky Hair"},
                                      {"7", "7 Hair"},
                                      {"hair", "Hair"},
                                      {"_-", "Default Hair"}}) {
        EXPECT_EQ(barber_hair_style_label(name), label);
    }
    // The order goes by the words and not by the numbers, so 2_curly comes before 1_wild. The
    // style worn now is offered even though the list lacks it.
    const auto entries = barber_hair_entries(HairStyles({"1-Wild.png", "2-Curly.png"}), "lost_style");
    EXPECT_THAT(entries, testing::ElementsAre(testing::Field(&OfferedHair::style, "2_curly"),
                                              testing::Field(&OfferedHair::style, "lost_style"),
                                              testing::Field(&OfferedHair::style, "1_wild")));
}

TEST(BarberChoices, EveryColourOpensOnTheSwatchOfItsNameAndStaysAsItIs) {
    for (const HairPalette* palette : {&HAIR_COLOURS, &BARBER_COLOR_CHOICES}) {
        for (const auto& [name, colour] : *palette) {
            const int swatch = barber_swatch_of(colour);
            EXPECT_EQ(BARBER_COLOR_CHOICES[std::size_t(swatch)].name, name);
            // The swatch gives only the name here; the exact shade is kept, so opening the panel
            // cannot alter a colour that differs a little from the barber's.
            EXPECT_EQ(barber_colour(swatch, colour), colour) << name;
        }
    }
    // This shade is in neither palette as it stands, so it falls to the swatch it resembles.
    EXPECT_EQ(BARBER_COLOR_CHOICES[std::size_t(barber_swatch_of(Rgb{30, 100, 60}))].name, "Emerald");
    EXPECT_EQ(barber_colour(barber_swatch_of(std::nullopt), std::nullopt), (Rgb{44, 40, 38}));
}

class BarberTest : public testing::Test {
protected:
    // The helmet is put on so that the tests can tell whether the preview shows the hair beneath
    // it and leaves the gear alone.
    Guest& customer(std::int64_t gold) {
        Guest& guest = ground.join("Ann", [&](Player& her) {
            her.gold = gold;
            her.look.hair_style = "4_curly_hair";
            her.look.hair_color = CRIMSON_AT_CREATION;
            her.gear[GearSlot::helmet] = *find_item("Iron Helm");
        });
        guest.talk_to("Odo");
        return guest;
    }

    Playground ground;
};

TEST_F(BarberTest, SheSeesHerHairUnderTheHelmetAndLookingChangesNothing) {
    Guest& ann = customer(99);
    const Appearance before = ann.me().look;
    const auto preview = [&] { return encode_png(ann.picture().part({900, 250, 200, 200})); };
    // Asking for sent messages also clears them, so the check at the end covers only what happens
    // from here on.
    ann.sent("player_update");
    const auto crimson = preview();
    ann.key_down(Key::right); // no time passes, so the figure stands as it stood
    EXPECT_TRUE(ann.shows("Selected: Emerald"));
    EXPECT_TRUE(preview() != crimson);
    ann.key_up(Key::right);

    ann.press(Key::enter);
    // A style costs 100, so 99 is the largest sum that must still be refused.
    EXPECT_TRUE(ann.shows("Need 100 gil. You have 99.") && ann.shows("Not enough gil for a style change."));
    ann.photograph("barber_poor");
    ann.press(Key::escape);
    EXPECT_EQ(ann.grip(), Grip::fixture);
    EXPECT_TRUE(ann.me().look == before && ann.me().gear[GearSlot::helmet]);
    EXPECT_THAT(ann.sent("player_update"), testing::IsEmpty());
}

TEST_F(BarberTest, AHeldKeyPassesFiveColoursASecondAtMostAndQuickPressesAllCount) {
    Guest& ann = customer(100);
    ann.hold(Key::right, 1500ms); // the keyboard begins to repeat it after 400 ms
    EXPECT_TRUE(ann.shows("Selected: Dark Brown"));
    ann.pace = {40ms, 40ms};
    // These come faster than a held key may step, yet all five must count and lead from Dark Brown
    // back to Teal.
    for (int i = 0; i < 5; ++i) ann.press(Key::left);
    EXPECT_TRUE(ann.shows("Selected: Teal"));
}

TEST_F(BarberTest, ANewStyleKeepsTheColourCostsOnceAndStays) {
    Guest& ann = customer(300);
    Guest& bob = ground.join("Bob");
    // With nothing changed Enter must cost nothing, which the 200 left after the one purchase
    // confirms.
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Selected: Crimson") && ann.shows("No changes selected."));

    ann.click("Buzz Cut Hair");
    ann.click("Apply (100G)");
    EXPECT_TRUE(ann.shows("Styled for 100 gil."));
    ann.photograph("barber");
    // A second Enter after paying must not charge again.
    ann.press(Key::enter);
    // Bob's client has its own copy of her look, so this shows that the change reached other
    // players.
    const Appearance& seen = bob.net().roster().all().at("Ann").player->look;
    EXPECT_EQ(seen.hair_style, DEFAULT_HAIR_STYLE);

    ann.log_in_again();
    EXPECT_EQ(ann.me().gold, 200);
    EXPECT_EQ(ann.me().look.hair_style, DEFAULT_HAIR_STYLE);
    EXPECT_EQ(ann.me().look.hair_color, CRIMSON_AT_CREATION);

    ann.talk_to("Odo");
    // Here the keys alone change both style and colour, and the two together cost 100 once.
    for (const Key key : {Key::page_down, Key::down, Key('d'), Key::space}) ann.press(key);
    EXPECT_EQ(ann.me().gold, 100);
    EXPECT_EQ(ann.me().look.hair_style, "2_tousled_hair");
    EXPECT_EQ(ann.me().look.hair_color, EMERALD);
    ann.click("Close");
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

} // namespace
} // namespace qm
