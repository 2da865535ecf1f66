/*
 * Checks the groundwork for files and settings: replacing a file whole, reading one, keeping asset
 * paths inside the data, taking settings from a text into the environment, and finding the folders
 * that belong to a program. The tests work on real temporary folders and on the real environment
 * of the process, under names that begin with QM_TEST_.
 */
#include "base/files.h"

#include <gtest/gtest.h>

#include <system_error>

#include "base/settings.h"
#include "base/temp_folder.h"

namespace qm {
namespace {

TEST(Files, ReplacesAFileAndLeavesNothingBeside) {
    const test::TempFolder folder;
    const std::string large(300'000, 'x');
    write_atomically(folder / "record", "old", fs::perms::owner_all);
    // The second write brings its own permissions; those of the file it replaces don't carry over.
    write_atomically(folder / "record", large, fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_EQ(read_file(folder / "record"), large);
    EXPECT_EQ(fs::status(folder / "record").permissions(), fs::perms::owner_read | fs::perms::owner_write);

    // A folder can't be replaced by a file: the draft must go, the folder must stay.
    fs::create_directories(folder / "taken/inside");
    EXPECT_THROW(write_atomically(folder / "taken", "new"), std::system_error);
    EXPECT_THROW(write_atomically(folder / "missing/record", "new"), std::system_error);
    // The two are "record" and "taken". A draft left by either failed write would make it three.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), fs::directory_iterator()), 2);
}

TEST(Files, TellsAMissingFileFromAnUnreadableOne) {
    const test::TempFolder folder;
    EXPECT_EQ(read_file(folder / "missing"), std::nullopt);
    // A folder is there but can't be read as a file, so it must throw rather than count as
    // missing.
    EXPECT_THROW(read_file(folder.path()), std::system_error);
    EXPECT_TRUE(read_file("/proc/self/status")->starts_with("Name:")); // says that its size is 0
}

TEST(Files, LetsNoNameLeadOutOfTheData) {
    struct Case {
        const char* text;
        std::optional<std::string> path;
    };
    // Backslashes count as slashes, and empty or "." parts drop out. Only a whole part ".." is
    // refused, which is why "a..b.json" stays. A bad path is turned down, not trimmed into a good
    // one.
    for (const Case& c :
         {Case{"maps/a.json", "maps/a.json"}, Case{"maps\\a.json", "maps/a.json"},
          Case{"./maps//a..b.json", "maps/a..b.json"}, Case{"../a", std::nullopt}, Case{"maps/../../a", std::nullopt},
          Case{"maps\\..\\a", std::nullopt}, Case{"/etc/a", std::nullopt}, Case{"\\\\host\\a", std::nullopt},
          Case{"C:a", std::nullopt}, Case{"a\nb", std::nullopt}, Case{"", std::nullopt}, Case{".", std::nullopt}}) {
        EXPECT_EQ(safe_asset_path(c.text), c.path) << c.text;
    }
    // With the length given the zero byte is part of the name; otherwise just "a" would be
    // checked.
    EXPECT_EQ(safe_asset_path(std::string_view("a\0b", 3)), std::nullopt);
}

TEST(Settings, ReadsAFileWithoutOverridingTheEnvironment) {
    // The first of two lines for a name wins, so QM_TEST_A stays "one two". A # starts a comment
    // at the beginning of a value or after a space, but not within "a#b" or inside quotes.
    const auto settings = parse_settings(
        "# comment=1\n\nQM_TEST_A = \"one two\"\r\nexport QM_TEST_B='x=y'\n=nameless\nQM_TEST_SET=file\nno line\n"
        "QM_TEST_A=again\nQM_TEST_C=5 # seconds\nQM_TEST_D=a#b\nQM_TEST_E='a # b' # quoted\nQM_TEST_F=# none\n");
    ::setenv("QM_TEST_SET", "", 1);
    // The result names what was really taken over. QM_TEST_SET is missing from it because the
    // environment had it already.
    EXPECT_EQ(adopt_settings(settings),
              (std::vector<std::string>{"QM_TEST_A", "QM_TEST_B", "QM_TEST_C", "QM_TEST_D", "QM_TEST_E", "QM_TEST_F"}));
    EXPECT_EQ(text_setting("QM_TEST_A", ""), "one two");
    EXPECT_EQ(text_setting("QM_TEST_B", ""), "x=y");
    EXPECT_EQ(text_setting("QM_TEST_C", ""), "5");
    EXPECT_EQ(text_setting("QM_TEST_D", ""), "a#b");
    EXPECT_EQ(text_setting("QM_TEST_E", ""), "a # b");
    EXPECT_EQ(text_setting("QM_TEST_F", "fallback"), "");
    EXPECT_EQ(text_setting("QM_TEST_SET", "fallback"), "");
}

TEST(Settings, TakesTheFallbackForWhatItCannotRead) {
    struct Case {
        const char* text;
        bool flag;
        std::int64_t whole;
        double real;
    };
    // The fallback is 7 and the least value 2. "-3" is readable and is raised to 2, while "9x" and
    // "nan" give 7. "1.5" is no whole number, so it gives 7 there, but as a real number it is
    // raised to 2.
    for (const Case& c :
         {Case{" YES ", true, 7, 7}, Case{"off", false, 7, 7}, Case{"12", true, 12, 12}, Case{"", true, 7, 7},
          Case{"1.5", true, 7, 2}, Case{"-3", true, 2, 2}, Case{"nan", true, 7, 7}, Case{"9x", true, 7, 7}}) {
        ::setenv("QM_TEST_VALUE", c.text, 1);
        EXPECT_EQ(flag_setting("QM_TEST_VALUE", true), c.flag) << c.text;
        EXPECT_EQ(int_setting("QM_TEST_VALUE", 7, 2), c.whole) << c.text;
        EXPECT_EQ(real_setting("QM_TEST_VALUE", 7, 2), c.real) << c.text;
    }
}

TEST(ProgramFolders, LieAboveTheProgramOnlyInABuild) {
    const test::TempFolder temp;
    const fs::path top = temp.path();
    // The top folder looks like a build itself, as a shared temporary folder might. In the
    // checkout, tools/ has no cache file of its own, so the search from there has to climb to
    // build/ to find one.
    for (const char* file : {"CMakeCache.txt", "cmake_install.cmake", "checkout/build/CMakeCache.txt",
                             "checkout/build/cmake_install.cmake", "checkout/build/tools/cmake_install.cmake"}) {
        temp.write(file, "");
    }
    using Folders = std::vector<fs::path>;
    EXPECT_EQ(program_folders(top / "installed/game"), Folders{top / "installed"}) << "whatever others put above it";
    EXPECT_EQ(program_folders(top / "checkout/build/game"), (Folders{top / "checkout/build", top / "checkout"}));
    // The last folder is the one above the build, where the sources are, even for a program a
    // level deeper.
    EXPECT_EQ(program_folders(top / "checkout/build/tools/pack_data").back(), top / "checkout");
}

} // namespace
} // namespace qm
