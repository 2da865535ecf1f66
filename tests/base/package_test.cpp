/*
 * Builds a program file with settings and an asset pack attached, and reads both back from the one
 * file. The fixture makes everything anew for each test, in an order that matters: the pack needs
 * the data folder, and the package needs the program and the pack.
 */
#include "base/package.h"

#include <gtest/gtest.h>

#include "base/asset_pack.h"
#include "base/temp_folder.h"

namespace qm {
namespace {

class PackageTest : public testing::Test {
protected:
    PackageTest() {
        folder.write("program", "MZ and all the rest");
        folder.write("data/version.txt", "2.0");
        write_asset_pack(folder / "data", folder / "assets.pak", "pass");
        write_package(folder / "program", "A=1\n", folder / "assets.pak", folder / "game");
    }
    const test::TempFolder folder;
};

TEST_F(PackageTest, HoldsProgramSettingsAndPackAndCanBeMadeAnew) {
    EXPECT_FALSE(read_package(folder / "program"));
    EXPECT_FALSE(read_package(folder / "missing"));
    EXPECT_TRUE(read_file(folder / "game")->starts_with("MZ and all the rest"));
    EXPECT_EQ(read_package(folder / "game")->settings, "A=1\n");
    EXPECT_EQ(AssetPack(folder / "game", "pass").read("version.txt"), "2.0");

    // The source is itself a package here. Both settings are four bytes long, so the two files can
    // only be equally large if the old tail was dropped.
    write_package(folder / "game", "A=2\n", folder / "assets.pak", folder / "again");
    EXPECT_EQ(read_package(folder / "again")->settings, "A=2\n");
    EXPECT_EQ(fs::file_size(folder / "again"), fs::file_size(folder / "game")) << "the old pack has stayed in it";
}

TEST_F(PackageTest, ADamagedTailIsNotBelieved) {
    const std::string whole = *read_file(folder / "game");
    // The highest bytes of both sizes, and the magic.
    for (const std::size_t from_end : {17u, 9u, 8u}) {
        std::string bytes = whole;
        bytes[bytes.size() - from_end] = '\xFF';
        folder.write("damaged", bytes);
        EXPECT_FALSE(read_package(folder / "damaged")) << from_end;
        EXPECT_THROW(AssetPack(folder / "damaged", "pass"), AssetError);
    }
}

} // namespace
} // namespace qm
