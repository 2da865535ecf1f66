/*
 * Checks what is prepared for the screens before the game: readable names and a sensible order for
 * the hair styles, and the places of the fields and buttons of the login form. All of it is
 * computed from file names and screen sizes, so no window is opened.
 */
#include <gmock/gmock.h>

#include "front/login_form.h"
#include "front/new_character.h"

namespace qm {
namespace {

TEST(NewCharacter, HairIsNamedAndSortedForPeople) {
    // Folder and ending are dropped, and dashes, underscores and double spaces become single
    // spaces. If nothing is left, as with "_", a fixed name steps in.
    EXPECT_EQ(hair_label("data/tiles/player/hair/1-Buzz-Cut-Hair.png"), "1 Buzz Cut Hair");
    EXPECT_EQ(hair_label("Long  Wavy (2).PNG"), "Long Wavy (2)");
    EXPECT_EQ(hair_label("ponytail2b.png"), "Ponytail 2 B");
    EXPECT_EQ(hair_label("_.png"), "Default Hair");

    std::vector<std::string> order;
    for (const OfferedHair& hair : offered_hair(
             HairStyles({"Female_Hair2.png", "Mohawk-Hair.png", "10-Wild.png", "2-Spiky.png", "Female_Hair1.png"}))) {
        order.push_back(hair.style);
    }
    // Numbers are compared by value, so 2 comes before 10, and the female styles follow all
    // others, though f comes before m.
    EXPECT_THAT(order, testing::ElementsAre("2_spiky", "10_wild", "mohawk_hair", "female_hair1", "female_hair2"));
}

TEST(FormLayout, FitsScreensOfAllShapes) {
    const Assets no_data{{}};
    Fonts fonts(no_data);
    const FormLayout form({1280, 768}, fonts.get(18));
    // The panel is centred, (1280 - 520) / 2 = 380, and the fields keep 40 from its sides: 380 +
    // 40 = 420, 520 - 80 = 440.
    EXPECT_EQ(form.name, Rect(420, 398, 440, 40));
    EXPECT_EQ(form.password, Rect(420, 470, 440, 40));
    EXPECT_EQ(form.login, Rect(454, 560, 170, 44));
    EXPECT_EQ(form.sign_up, Rect(656, 560, 170, 44));
    EXPECT_EQ(form.panel, Rect(380, 360, 520, 302));
    EXPECT_EQ(FormLayout({960, 768}, fonts.get(18)).panel, Rect(224, 360, 512, 302));
    EXPECT_EQ(FormLayout({1920, 1080}, fonts.get(18)).name, Rect(740, 582, 440, 40));
}

} // namespace
} // namespace qm
