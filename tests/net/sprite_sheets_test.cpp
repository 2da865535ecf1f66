/*
 * Checks how sprite sheets sent by the server reach the disk, and when the client asks for one.
 * Both tests work in a temporary folder: store() takes a packet made by asset(), and request()
 * says whether to ask now, given a path, whether a newer sheet is wanted, and the time.
 */
#include "net/picture/sprite_sheets.h"

#include <gtest/gtest.h>

#include "base/digest.h"
#include "base/temp_folder.h"

namespace qm {
namespace {

const std::string PICTURE = "\x89PNG\r\n\x1a\n and so on";

json::object asset(const std::string& name, const std::string& bytes) {
    return {{"type", "sprite_asset"}, {"filename", name}, {"data", to_base64(bytes)}};
}

TEST(SpriteSheets, StoresNothingButPicturesInItsOwnFolder) {
    const test::TempFolder folder;
    SpriteSheets sheets(folder.path() / "saves" / "psprites");
    // The content is a good picture each time, so only the name can be the reason for refusal.
    for (const char* name : {"", ".", "..", "../ann.png", "a/ann.png", "a\\ann.png", "/ann.png", "C:ann.png",
                             "ann.png:x.png", "ann.exe", ".png", "ann\n.png"}) {
        EXPECT_FALSE(sheets.store(asset(name, PICTURE))) << name;
    }
    EXPECT_FALSE(sheets.store(asset("ann.png", "MZ, a program")));
    EXPECT_FALSE(sheets.store(asset("ann.png", PICTURE + std::string(SpriteSheets::MAX_BYTES, 'x'))));
    EXPECT_FALSE(sheets.store({{"filename", "ann.png"}, {"data", "no base 64!"}}));
    // Looks from two levels above the sheets' folder, so that a file written through ".." would be
    // found too.
    EXPECT_TRUE(files_below(folder.path()).empty());

    EXPECT_EQ(sheets.store(asset("ann.png", PICTURE)), "psprites/ann.png");
    EXPECT_EQ(files_below(folder.path()), std::vector<std::string>{"saves/psprites/ann.png"});
}

TEST(SpriteSheets, AsksOnceForWhatIsMissingOrNewer) {
    const test::TempFolder folder;
    SpriteSheets sheets(folder.path());
    const Tick start{std::chrono::hours(1)};
    EXPECT_FALSE(sheets.request("data/tiles/player/base.png", true, start)) << "the game's own picture";
    EXPECT_FALSE(sheets.request("psprites/../../x.png", true, start));
    EXPECT_TRUE(sheets.request("psprites/ann.png", false, start));
    EXPECT_FALSE(sheets.request("psprites/ann.png", false, start + 1'999ms));
    // Asking starts a wait of two seconds for that sheet: 1,999 ms are too few, 2,000 are enough.
    EXPECT_TRUE(sheets.request("psprites/ann.png", false, start + 2s));

    ASSERT_TRUE(sheets.store(asset("ann.png", PICTURE)));
    // The wait is long over, so it is the stored file that makes asking needless, until a newer
    // one is wanted.
    EXPECT_FALSE(sheets.request("psprites/ann.png", false, start + 10s));
    EXPECT_TRUE(sheets.request("psprites/ann.png", true, start + 10s));
}

} // namespace
} // namespace qm
