/*
 * Checks how Assets looks a path up in a loose folder first and in a pack second, and which fault
 * it gives when neither helps. The fixture writes both sources into one temporary folder and joins
 * them in a single Assets object. The last test goes another way: it sets environment variables
 * and lets Assets::find() build the object from them.
 */
#include "base/assets.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/temp_folder.h"

namespace qm {
namespace {

using testing::ElementsAre;

// Only maps/a.json is in both sources, with width 1 in the pack and 2 in the loose folder, so the
// width tells which one was read.
class AssetsTest : public testing::Test {
protected:
    AssetsTest() {
        folder.write("packed/skills.txt", "packed\r\nlines");
        folder.write("packed/maps/a.json", R"({"width":1})");
        folder.write("packed/sounds/hit.ogg", "hit");
        folder.write("packed/broken.json", "{");
        write_asset_pack(folder / "packed", folder / "assets.pak", "pass");
        folder.write("loose/maps/a.json", R"({"width":2})");
        folder.write("loose/maps/deep/b.json", "{}");
        folder.write("loose/lines.txt", "a\r\nb\rc\n");
        folder.write("loose/latin.txt", "caf\xE9");
        // Lies one level above the loose folder, where "../secret.txt" would reach it if paths
        // weren't checked.
        folder.write("secret.txt", "not for the game");
        assets = Assets(folder / "loose", std::make_shared<AssetPack>(folder / "assets.pak", "pass"));
    }

    test::TempFolder folder;
    // Holds no real source until the constructor's body assigns one, because the files and the
    // pack must be written first. Declared after folder, it is destroyed before the files are
    // removed.
    Assets assets{{}};
};

TEST_F(AssetsTest, PrefersLooseFilesAndFallsBackToThePack) {
    EXPECT_EQ(assets.read_json("data/maps/a.json").at("width"), 2);
    EXPECT_EQ(assets.read_json("maps/a.json").at("width"), 2);
    // Text from the pack keeps its \r\n, whereas in the loose file below both \r\n and a lone \r
    // become \n.
    EXPECT_EQ(assets.read_text("data/skills.txt"), "packed\r\nlines");
    EXPECT_EQ(assets.read_text("lines.txt"), "a\nb\nc\n");
    EXPECT_EQ(assets.loose_file("data/lines.txt"), folder / "loose/lines.txt");
    EXPECT_EQ(assets.loose_file("skills.txt"), std::nullopt);
    // Both sources are merged: maps/a.json appears once, folders below are searched too, and the
    // names come back without "data/".
    EXPECT_THAT(assets.list("data/maps"), ElementsAre("maps/a.json", "maps/deep/b.json"));
    EXPECT_THAT(assets.list("sounds"), ElementsAre("sounds/hit.ogg"));
    EXPECT_THAT(assets.list("nothing"), ElementsAre());
}

TEST_F(AssetsTest, ReportsEveryFailureAsItsKind) {
    struct Case {
        const char* path;
        AssetFault fault;
    };
    // A path that leads out of the data is reported as not found, even though secret.txt exists. A
    // folder in place of a file is an io fault, and JSON that can't be parsed is a format fault
    // like any other bad content.
    for (const Case& c : {Case{"maps/none.json", AssetFault::not_found}, Case{"../secret.txt", AssetFault::not_found},
                          Case{"data/../../secret.txt", AssetFault::not_found}, Case{"latin.txt", AssetFault::format},
                          Case{"broken.json", AssetFault::format}, Case{"maps", AssetFault::io}}) {
        try {
            assets.read_json(c.path);
            ADD_FAILURE() << c.path;
        } catch (const AssetError& error) {
            EXPECT_EQ(error.fault, c.fault) << c.path << ": " << error.what();
        }
    }
    EXPECT_FALSE(assets.exists("../secret.txt"));
}

TEST_F(AssetsTest, FindsItsFilesThroughTheSettings) {
    ::setenv("QM_ASSET_DIR", (folder / "loose").c_str(), 1);
    ::setenv("QMPAK_PATH", folder.path().c_str(), 1); // a folder: the pack in it is meant
    ::setenv("QMPAK_SECRET", "pass", 1);
    const Assets found = Assets::find();
    EXPECT_EQ(found.read_bytes("sounds/hit.ogg"), "hit");
    // read_bytes leaves the line ends alone, unlike read_text.
    EXPECT_EQ(found.read_bytes("lines.txt"), "a\r\nb\rc\n");

    // A pack that can't be read leaves the loose files usable, and is named by whoever needs it.
    const auto expect_loose_only = [](const char* fault) {
        // find() must not throw over a bad pack. The reason is kept and comes out only when a file
        // is wanted that the loose folder lacks.
        const Assets loose_only = Assets::find();
        EXPECT_EQ(loose_only.read_bytes("lines.txt"), "a\r\nb\rc\n");
        try {
            loose_only.read_bytes("sounds/hit.ogg");
            ADD_FAILURE() << fault;
        } catch (const AssetError& error) {
            EXPECT_THAT(error.what(), testing::HasSubstr(fault));
        }
    };
    ::setenv("QMPAK_SECRET", "", 1);
    expect_loose_only("stands in client.env");
    folder.write("assets.pak", "no pack");
    expect_loose_only("assets.pak has wrong magic.");
    // The environment belongs to the whole process, so the tests that run afterwards would see
    // these values too.
    for (const char* name : {"QM_ASSET_DIR", "QMPAK_PATH", "QMPAK_SECRET"}) ::unsetenv(name);
}

} // namespace
} // namespace qm
