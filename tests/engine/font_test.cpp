/*
 * Tests how a font measures, wraps, shortens and renders text. The first fixture has no font file,
 * so widths can be counted by hand. The second uses the game's own font, is skipped where that is
 * absent, and counts renderings and images to see that repeated text is kept. Both draw into a
 * SoftwareCanvas, so no window is needed.
 */
#include "engine/font.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/assets.h"
#include "base/settings.h"
#include "checkout.h"
#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

// Without any font file each letter is half as wide as the font is high, so lines break at places one can count.
class PlainFont : public testing::Test {
protected:
    Assets nothing{""};
    Fonts fonts{nothing};
    const Font& font = fonts.get(20); // 10 pixels a letter
};

TEST_F(PlainFont, WrapsAtBlanks) {
    struct Case {
        const char* text;
        std::vector<std::string> lines;
    };
    // 100 pixels hold ten letters. A longer word is cut after ten, and its rest shares a line with
    // what follows. Blanks at a break go, while line ends in the text keep their empty lines. The
    // last case has eleven letters in 22 bytes, so letters count, not bytes.
    for (const Case& c : {
             Case{"", {""}},
             Case{"short", {"short"}},
             Case{"one two three", {"one two", "three"}},
             Case{"exactly10! more", {"exactly10!", "more"}},
             Case{"abcdefghijklm no", {"abcdefghij", "klm no"}},
             Case{"a abcdefghijklm", {"a", "abcdefghij", "klm"}},
             Case{"first\n\nthird", {"first", "", "third"}},
             Case{"end\n", {"end", ""}},
             Case{"wide     gap here", {"wide", "gap here"}},
             Case{"\xC3\xA4\xC3\xB6\xC3\xBC\xC3\xA4\xC3\xB6\xC3\xBC\xC3\xA4\xC3\xB6\xC3\xBC\xC3\xA4\xC3\xB6",
                  {"\xC3\xA4\xC3\xB6\xC3\xBC\xC3\xA4\xC3\xB6\xC3\xBC\xC3\xA4\xC3\xB6\xC3\xBC\xC3\xA4", "\xC3\xB6"}},
         }) {
        EXPECT_EQ(wrap_words(font, c.text, 100), c.lines) << c.text;
    }
    EXPECT_EQ(wrap_words(font, "abc", 0), (std::vector<std::string>{"a", "b", "c"})) << "no room still comes to an end";
}

TEST_F(PlainFont, EllipsizesWhatIsTooLong) {
    EXPECT_EQ(ellipsize(font, "ten letter", 100), "ten letter");
    // Three dots leave room for seven letters, "eleven ", whose blank at the end is dropped.
    // Below, a width of 5 still gets the dots, which are 30 pixels wide.
    EXPECT_EQ(ellipsize(font, "eleven lett", 100), "eleven...");
    EXPECT_EQ(ellipsize(font, "too narrow", 5), "...");
}

TEST_F(PlainFont, DrawsNothingAndGoesOn) {
    SoftwareCanvas canvas({50, 20});
    canvas.text(font, "unseen", {0, 0}, WHITE);
    canvas.outlined_text(font, "unseen", {0, 0}, WHITE);
    EXPECT_EQ(fonts.rendered(), 0u);
}

// With the game's own fonts, which the build paints.
class RealFont : public testing::Test {
protected:
    void SetUp() override {
        const std::filesystem::path data = text_setting("QM_ASSET_DIR", QM_SOURCE_DIR "/data");
        if (!std::filesystem::exists(data / Fonts::DEFAULT_FILE)) GTEST_SKIP() << "the game's data is not painted yet";
        assets = std::make_unique<Assets>(data);
        fonts = std::make_unique<Fonts>(*assets, 8);
    }

    // Both are made in SetUp, so they stay empty when a test is skipped. The fonts are declared
    // later and so go before the assets they were built from.
    std::unique_ptr<Assets> assets;
    std::unique_ptr<Fonts> fonts;
};

TEST_F(RealFont, RendersEachTextOnce) {
    SoftwareCanvas canvas({300, 100});
    const Font& font = fonts->get(20);
    const auto frame = [&](std::string_view label) {
        const auto texts = fonts->rendered(), images = Image::made();
        canvas.text(font, "Health", {0, 0}, {255, 0, 0});
        canvas.text(font, "Health", {0, 20}, {0, 255, 0}); // another colour is no other text
        canvas.outlined_text(font, label, {0, 50}, WHITE);
        for (const std::string& line : wrap_words(font, "Some words on several lines", 90))
            canvas.text(font, line, {0, 70}, WHITE);
        return std::pair(fonts->rendered() - texts, Image::made() - images);
    };
    // The first frame fills the cache. The next must render nothing, and a changed label costs one
    // text and one picture, its outline included.
    frame("10 of 20");
    EXPECT_EQ(frame("10 of 20"), std::pair(std::uint64_t{0}, std::uint64_t{0}));
    EXPECT_EQ(frame("11 of 20"), std::pair(std::uint64_t{1}, std::uint64_t{1}));
    for (int i = 0; i < 50; ++i) font.picture(std::to_string(i));
    EXPECT_EQ(fonts->kept(), 8u);
}

TEST_F(RealFont, OutlineGrowsTheTextOnEachSide) {
    const Font& font = fonts->get(20);
    const Image plain = font.picture("Mira"), outlined = font.outlined_picture("Mira", {255, 255, 255}, {0, 0, 0}, 2);
    EXPECT_EQ(outlined.size(), (Size{plain.width() + 4, plain.height() + 4}));
    const Rect letters = plain.visible();
    // The letters lie 2 pixels further in, but the outline reaches 2 pixels further out, so x and
    // y stay and the size grows by 4.
    EXPECT_EQ(outlined.visible(), Rect(letters.x, letters.y, letters.w + 4, letters.h + 4));
    EXPECT_EQ(font.width("Mira"), plain.width());
}

TEST_F(RealFont, AFileThatIsNoFontIsReplacedByTheDefaultOne) {
    const std::string text = "Mira";
    EXPECT_EQ(fonts->get(20, "teleport_links.json").width(text), fonts->get(20).width(text));
    EXPECT_EQ(fonts->get(20, "../../etc/passwd").width(text), fonts->get(20).width(text));
}

} // namespace
