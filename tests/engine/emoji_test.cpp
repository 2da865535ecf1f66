/*
 * Tests how typed shortcuts become emoji and how a font measures, wraps and draws them. The first
 * two tests need no emoji font. Those of the fixture look at real pictures and are skipped where
 * no such font is installed.
 */
#include "engine/emoji.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "base/assets.h"
#include "engine/font.h"
#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

// If :o were tried before :ok:, the start of ":ok::o" would become a face and leave a stray k:
// behind. In ":joy:sob:" the second colon is used up by :joy:, so sob: stays text.
TEST(Emoji, ShortcutsAreReplacedLongestFirst) {
    const std::pair<const char*, const char*> cases[] = {
        {"hello :fire: <3", "hello \U0001F525 \u2764\uFE0F"},
        {":poop:", "\U0001F4A9"},
        {":ok::o", "\U0001F44C\U0001F62E"},
        {":joy:sob:", "\U0001F602sob:"},
        {"a:/b :):)", "a\U0001F615b \U0001F642\U0001F642"},
        {"at 10:30", "at 10:30"},
    };
    for (const auto& [typed, shown] : cases) EXPECT_EQ(normalize_text(typed), shown) << typed;
}

TEST(Emoji, WithoutTheirFontTheyTakeTheRoomOfTheirShortcuts) {
    const Assets nothing("");
    Fonts fonts(nothing, 16, {"no/such/font.ttf"});
    const Font& font = fonts.get(20); // 10 pixels a letter
    const std::string line = normalize_text("hello :fire: <3");
    EXPECT_EQ(font.width(line), font.width("hello :fire: <3"));
    EXPECT_TRUE(font.emoji_in(line).empty());
    // ab and one :fire: take 20 + 60 pixels. A second one would make 140, so it moves down whole.
    EXPECT_EQ(wrap_words(font, normalize_text("ab:fire::fire:"), 100),
              (std::vector<std::string>{"ab\U0001F525", "\U0001F525"}));
}

class EmojiInColour : public testing::Test {
protected:
    void SetUp() override {
        const auto exists = [](const std::string& file) { return std::filesystem::exists(file); };
        if (std::ranges::none_of(Fonts::usual_emoji_files(), exists)) GTEST_SKIP() << "no font of emoji is installed";
    }
    Assets nothing{""};
    Fonts fonts{nothing};
    const Font& font = fonts.get(20);
};

TEST_F(EmojiInColour, AllAreAsHighAsTheLineAndMadeOnce) {
    for (const std::string_view emoji : emoji_choices()) {
        const auto placed = font.emoji_in(emoji);
        ASSERT_EQ(placed.size(), 1u) << emoji;
        EXPECT_EQ(placed[0].picture.size(), (Size{font.width(emoji), font.height()})) << emoji;
        // A blank picture of the right size would pass the check above, so the emoji itself must
        // fill more than half the height.
        EXPECT_GT(placed[0].picture.visible(128).h, font.height() / 2) << emoji;
        EXPECT_EQ(font.emoji_in(emoji)[0].picture.id(), placed[0].picture.id());
    }
}

TEST_F(EmojiInColour, ShowNoSquareForTheColourOfASkin) {
    const std::string thumb = "\U0001F44D", brown = thumb + "\U0001F3FD";
    ASSERT_EQ(font.emoji_in(brown).size(), 1u);
    // U+1F3FD changes the skin of the emoji before it, so it must add neither a picture nor width.
    EXPECT_EQ(font.emoji_in(brown)[0].picture.id(), font.emoji_in(thumb)[0].picture.id());
    EXPECT_EQ(font.width(brown), font.width(thumb));
}

TEST_F(EmojiInColour, TakeNoTintAndNoOutline) {
    const std::string line = normalize_text("ab<3");
    SoftwareCanvas plain({60, 20}), outlined({60, 20});
    plain.text(font, line, {0, 0}, {0, 0, 255});
    outlined.outlined_text(font, line, {0, 0}, {0, 255, 0});
    // ab takes 20 pixels, so this looks half a line's height into the heart, which is red although
    // the text is blue.
    const Rgba heart = to_rgba(plain.read().at(20 + font.height() / 2, font.height() / 2));
    EXPECT_GT(heart.r, 200);
    EXPECT_LT(heart.b, 120);
    EXPECT_EQ(plain.pixels().data, outlined.pixels().data);
}

TEST_F(EmojiInColour, ARowOfThemIsWrapped) {
    std::string row;
    for (int i = 0; i < 30; ++i) row += normalize_text("x<3");
    std::string joined;
    for (const std::string& line : wrap_words(font, row, 100)) {
        EXPECT_LE(font.width(line), 100);
        joined += line;
    }
    // The row has no blanks that a break could drop, so the lines must add up to it again.
    EXPECT_EQ(joined, row);
}

} // namespace
