/*
 * Pins how loosely written hair names become picture tokens. sprite_token only rewrites text,
 * while HairStyles looks the result up among the pictures it was given. An empty list yields a
 * usual set of five, and a list with pictures replaces that set, default style included.
 */
#include "characters/hair.h"

#include <gtest/gtest.h>

using qm::HairStyles;

TEST(Hair, TokensAreNamesMadePlain) {
    // The extension goes, apostrophes vanish and other runs of signs shrink to one underscore,
    // with none left at the ends.
    const std::map<std::string, std::string> tokens{
        {"Female_Hair2.png", "female_hair2"},
        {"FEMALE HAIR2", "female_hair2"},
        {"tiles/hair/1-Buzz-Cut-Hair.png", "1_buzz_cut_hair"},
        {"Ranger\u2019s  Hood", "rangers_hood"},
        {"Soldier's Band", "soldiers_band"},
        {".png", "png"},
        {"", ""},
        {" -- ", ""},
    };
    for (const auto& [name, token] : tokens) EXPECT_EQ(qm::sprite_token(name), token) << name;
    EXPECT_EQ(qm::canonical_hair_style("Mohawk"), "mohawk");
    EXPECT_EQ(qm::canonical_hair_style(""), "1_buzz_cut_hair");
}

TEST(Hair, FindsStylesUnderOlderNames) {
    const HairStyles usual({});
    EXPECT_EQ(usual.pictures().size(), 5u);
    EXPECT_EQ(usual.pictures().at("female_hair1"), "data/tiles/player/hair/Female_Hair1.png");
    const std::map<std::string, std::string> styles{
        {"male_hair_01", "1_buzz_cut_hair"},
        {"7_buzz_cut_hair", "1_buzz_cut_hair"},
        {"female-hair2", "female_hair2"},
        {"mohawk", "mohawk"},
        {"", "1_buzz_cut_hair"},
        {"male_hair_9", "male_hair_9"},
    };
    for (const auto& [name, style] : styles) EXPECT_EQ(usual.canonical(name), style) << name;
    // canonical returned mohawk above although no such picture exists, so only find tells whether
    // there is one.
    EXPECT_EQ(usual.find("mohawk"), std::nullopt);

    const HairStyles changed({"tiles/player/hair/Female_Bob.png", "tiles/player/hair/12-QevLongHair.png",
                              "tiles/player/hair/3-qev-wavy-hair.png", "tiles/player/hair/readme.txt"});
    EXPECT_EQ(changed.pictures().size(), 3u);
    EXPECT_EQ(changed.canonical("9_qev_old_hair"), "3_qev_wavy_hair");
    EXPECT_EQ(changed.canonical("male_hair_12"), "12_qevlonghair");
    EXPECT_EQ(changed.default_style(), "12_qevlonghair");
}
