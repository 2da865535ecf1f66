/*
 * Drives the main menu as a player does and judges it by the texts on the screen and by who holds
 * the input. Keys or clicks open a view beside the list, Escape goes back one step, and a fight
 * closes everything at once. The sheet for new characters is tested here too, including what a
 * second login remembers of it.
 */
#include <gmock/gmock.h>

#include "base/environment.h"
#include "base/files.h"
#include "base/text.h"
#include "characters/monster.h"
#include "panels/menu/layout_check.h"
#include "play/play.h"
#include "tools/altered_data.h"

namespace qm {
namespace {

// In the order of the list from the top, since the first test steps down one entry for each label.
constexpr const char* LABELS[] = {"STATUS", "VANITY",        "INVENTORY", "MAGIC",    "SKILLS",  "PROFESSIONS",
                                  "PARTY",  "PREMIUM SKINS", "AUCTION",   "CONTROLS", "OPTIONS", "LOGOUT"};

// The header, which stands to the right of the list. Empty while no view is open.
std::string open_view(Guest& guest) {
    // Goes by place, as the same words also stand in the list. A panel from 370 to 1270 has its
    // middle at 820, and the header is centred there near the top edge.
    for (const Hands::Written& one : guest.written()) {
        if (one.place.y > 60 && one.place.y < 74 && std::abs(one.place.centre().x - 820) < 3) return one.text;
    }
    return "";
}

void veteran(Player& player) {
    player.level = 12;
    player.jobclass = "Warrior";
}

TEST(MainMenu, KeysAndClicksOpenEveryEntryAndEscapeComesBackStepByStep) {
    Playground ground;
    Guest& ann = ground.join("Ann", veteran);
    // S also stands for a step in the world, so the tile is compared at the end to show that no
    // key got past the menu.
    const Tile stood{ann.me().x, ann.me().y};
    ann.press(Key::escape);
    ann.press(Key::up); // stays on the first
    for (const std::string label : LABELS) {
        ann.press(Key::enter);
        EXPECT_EQ(open_view(ann), label);
        ann.photograph("walk " + label);
        ann.press(Key::escape);
        EXPECT_EQ(open_view(ann), "");
        ann.press(Key('s'));
    }
    ann.press(Key::backspace);
    ann.press(Key::space);
    EXPECT_EQ(open_view(ann), "LOGOUT");

    for (const char* label : LABELS) {
        ann.click(label);
        EXPECT_EQ(open_view(ann), label);
    }
    ann.click({1200, 700});
    EXPECT_EQ(open_view(ann), "LOGOUT");
    ann.click({330, 400});
    EXPECT_FALSE(ann.shows("LOGOUT"));
    // Opened anew, the menu starts without a view and with the cursor back on STATUS, although
    // LOGOUT was the last one open.
    ann.press(Key('x'));
    EXPECT_EQ(open_view(ann), "");
    ann.press(Key::enter);
    EXPECT_EQ(open_view(ann), "STATUS");
    EXPECT_EQ((Tile{ann.me().x, ann.me().y}), stood);
}

TEST(MainMenu, TheKeyThatOpensTheLogoutDoesNotAnswerItHoweverLongItIsHeld) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.press(Key('x'));
    ann.point(ann.place_of("LOGOUT").value().centre());
    ann.key_down(Key::enter);
    // The key that opened the view is still down, so its repeats must not confirm. The Space
    // pressed later is a fresh key and does.
    ann.key_repeats(Key::enter);
    ground.pass(100ms);
    ann.key_up(Key::enter);
    EXPECT_FALSE(ann.has_left());
    test::expect_tidy(ann, "LOGOUT", 580);
    ann.press(Key::space);
    ann.frame();
    EXPECT_TRUE(ann.has_left());
}

TEST(MainMenu, TheCornerTellsSeasonPurseHourAndWeather) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) { her.gold = 1234; });
    ann.sends({{"type", "weather_state_request"}});
    ann.press(Key('x'));
    EXPECT_TRUE(ann.shows("Gil: 1234"));
    EXPECT_THAT(ann.texts(), testing::Contains(testing::MatchesRegex("World Time: [0-2][0-9]:[0-5][0-9]")));
    EXPECT_TRUE(ann.shows("Next season in ~"));
    EXPECT_FALSE(ann.shows(" for ~"));
    ann.point(ann.place_of("Season: ").value().centre());
    EXPECT_TRUE(ann.shows(" for ~"));
    ann.photograph("menu_list");
}

TEST(MainMenu, AFightClosesItWithAllThatIsOpenInIt) {
    Playground ground;
    Guest &ann = ground.join("Ann"), &bob = ground.join("Bob");
    ann.lead(bob);
    bob.open_menu("OPTIONS");
    // Goes two entries up in the options, opens the picker and moves within it. The colour tried
    // there was never confirmed, so none may be left once the fight has closed the picker.
    for (const Key key : {Key::up, Key::up, Key::enter, Key::down}) bob.press(key);
    ASSERT_EQ(open_view(bob), "COLOR PICKER");
    ASSERT_TRUE(ann.net().start_encounter({Monster("Slime", 1, 0, 0, 1)}, {}));
    ann.press(Key('x'));
    ground.pass(200ms);
    EXPECT_LE(ann.grip(), Grip::fixture);
    EXPECT_LE(bob.grip(), Grip::fixture);
    EXPECT_FALSE(bob.me().look.color_overlay);
}

TEST(Controls, BothTabsFitTheirPanel) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.open_menu("CONTROLS");
    EXPECT_FALSE(ann.shows("WASD"));
    ann.press(Key::tab);
    EXPECT_TRUE(ann.shows("Status, Vanity, Inventory"));
    test::expect_tidy(ann, "CONTROLS", 760);
    ann.photograph("controls_general");
    ann.click("Controller");
    EXPECT_FALSE(ann.shows("WASD"));
}

TEST(FirstRunSheet, ANewCharacterSeesItOnceAndNeverAgain) {
    const AlteredData data;
    const std::string people = read_file(path_from(text_setting("QM_ASSET_DIR", "")) / "npcs.json").value();
    // The altered name must be written before the playground starts. Finding Bertha on the sheet
    // later proves that the name comes from the data and isn't fixed in the text.
    data.write("npcs.json", replace_all(people, "Brod", "Bertha"));
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) { her.options = {{"_intro_controls_seen", false}}; });
    ann.photograph("first_run");
    // These keys would otherwise act on the game; here they must neither close the sheet nor open
    // the menu behind it.
    for (const Key key : {Key('x'), Key('t'), Key::backspace}) ann.press(key);
    EXPECT_TRUE(ann.shows("Welcome!"));
    EXPECT_FALSE(ann.shows("MENU"));
    EXPECT_LE(ann.place_of("Requires level 10").value().bottom(), ann.place_of("Press Enter, Space").value().y);

    ann.press(Key::escape);
    EXPECT_EQ(ann.grip(), Grip::fixture);
    EXPECT_TRUE(ann.shows("MENU"));
    EXPECT_TRUE(ann.shows("Weapons: Bertha, down the path, left house."));
    ground.pass(1s);
    ann.log_in_again();
    EXPECT_FALSE(ann.shows("Welcome!"));
}

TEST(FirstRunSheet, WhoHasPlayedForAMinuteIsNotNew) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) { her.options = {{"_intro_controls_seen", false}}; });
    ann.log_in_again();
    EXPECT_TRUE(ann.shows("Welcome!"));
    // Logging in again at once still shows the sheet, as it was never dismissed. Only after 62
    // seconds of play, past the minute, does it stay away without having been closed.
    ann.frame(62s);
    ann.log_in_again();
    EXPECT_FALSE(ann.shows("Welcome!"));
}

} // namespace
} // namespace qm
