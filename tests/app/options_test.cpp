/*
 * Checks how a player's options and the remembered login name are kept in JSON files. The tests
 * work on real files in a temporary folder: they write damaged or foreign contents, load and save
 * through them, and look at what is left on disk. One test kills a saving process again and again,
 * and another merges the options from the file with those that the player object carries.
 */
#include "app/options.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <thread>

#include "app/remembered_name.h"
#include "base/log.h"
#include "base/random.h"
#include "base/temp_folder.h"

namespace qm {
namespace {

using testing::Optional;

TEST(Options, WhateverTheFileHoldsTheyAreSound) {
    const test::TempFolder folder;
    struct Case {
        const char *file, *key, *expected;
    };
    // A file that is empty, cut off or wrongly shaped gives the defaults, and so does a single
    // value of the wrong type. A volume of 11 is lowered to 1.0, and a 1 counts as true for a
    // switch.
    for (const Case& c : {
             Case{"", "Music Volume", "0.6"},
             Case{"{\"options\": {\"Music Vol", "Music Volume", "0.6"},
             Case{"[1, 2]", "Music Volume", "0.6"},
             Case{R"({"options": 7})", "Music Volume", "0.6"},
             Case{R"({"options": {"Music Volume": 0.2}})", "Music Volume", "0.2"},
             Case{R"({"options": {"Music Volume": "loud"}})", "Music Volume", "0.6"},
             Case{R"({"options": {"Music Volume": 11}})", "Music Volume", "1.0"},
             Case{R"({"options": {"Mute All": 1}})", "Mute All", "true"},
             Case{R"({"options": {"stick size": 2}})", "stick size", "2"},
         }) {
        // The file's name is the player's name in lower case.
        folder.write("alice.json", c.file);
        EXPECT_EQ(write_json(load_options(folder.path(), "Alice").at(c.key)), c.expected) << c.file;
    }
    folder.write("alice.json", R"({"options": {"Always Run": true}})");
    EXPECT_FALSE(load_options(folder.path(), "Alice").contains("Always Run"));
}

TEST(Options, SavingKeepsWhatElseTheFileHolds) {
    const test::TempFolder folder;
    folder.write("alice.json", R"({"notes": "mine", "options": {"Mute All": false}})");
    json::object options = load_options(folder.path(), "Alice");
    options["Mute All"] = true;
    save_options(folder.path(), "Alice", options);
    EXPECT_EQ(load_options(folder.path(), "Alice"), options);
    // Looks at the raw text, as loading returns the options alone and wouldn't show that the notes
    // were lost.
    EXPECT_THAT(*read_file(folder / "alice.json"), testing::HasSubstr("  \"notes\": \"mine\",\n"));
}

TEST(Options, AFileThatCantBeReadIsLeftAlone) {
    const test::TempFolder folder;
    // Opening this link fails although something is there, unlike a missing file. Saving must then
    // not replace it, since what it holds couldn't be carried over.
    fs::create_symlink("alice.json", folder / "alice.json"); // which leads in circles
    EXPECT_EQ(load_options(folder.path(), "Alice"), default_options());
    save_options(folder.path(), "Alice", default_options());
    EXPECT_TRUE(fs::is_symlink(folder / "alice.json"));
}

TEST(Options, NoKillLeavesHalfAFile) {
    const test::TempFolder folder;
    // Gives the reader below a whole file even when the first child dies before it has saved
    // anything.
    save_options(folder.path(), "Alice", default_options());
    set_log_sink([](std::string_view) {});
    Random random(1);
    for (int i = 0; i < 100; ++i) {
        const pid_t writer = fork();
        // Only the child gets 0 from fork. Its loop has no end, so it never reaches the checks
        // below and lives until it is killed.
        const bool writes = writer == 0;
        for (std::int64_t count = 0; writes; ++count) {
            json::object options = default_options();
            // The length changes with each save and starts at 0 in each child, so short texts also
            // replace longer ones, where leftovers of the old text would break the JSON.
            options["count"] = std::string(static_cast<std::size_t>(count % 5'000), 'x');
            save_options(folder.path(), "Alice", options);
        }
        // Differing waits let the kill strike at different points of a save.
        std::this_thread::sleep_for(std::chrono::microseconds(random.whole(500, 8'000)));
        kill(writer, SIGKILL);
        // Waits until the writer is gone, so that nothing changes the file while it is read.
        waitpid(writer, nullptr, 0);
        ASSERT_NO_THROW(parse_json(*read_file(folder / "alice.json")).at("options"));
    }
    set_log_sink({});
}

TEST(Options, NobodysNameReachesAnotherFile) {
    const test::TempFolder folder;
    remember_name(folder.path(), "Remember_me");
    for (const char* file : {"world_time.json", "login-keys.json"}) folder.write(file, "{}");
    fs::create_directory(folder / "saves");
    // In lower case the first three would name files that are kept for other things. From the
    // inner folder, "../outside" would land in the test folder, where the last check looks for it.
    for (const char* name : {"remember_me", "World_Time", "LOGIN-KEYS", "../outside", "a/b", "", ".."}) {
        save_options(folder / "saves", name, default_options());
        save_options(folder.path(), name, default_options());
    }
    EXPECT_EQ(remembered_name(folder.path()), "Remember_me");
    for (const char* file : {"world_time.json", "login-keys.json"}) EXPECT_EQ(read_file(folder / file), "{}") << file;
    EXPECT_FALSE(fs::exists(folder / "outside.json"));
}

TEST(Options, TheServersValuesWin) {
    Player player(0, 0);
    json::object file = default_options();
    file["Music Volume"] = 0.9;
    file["stick size"] = 2;
    // The player has no options of his own yet, so the file's 0.9 stands. Later his 0.3 replaces
    // it, while the stick size, which he lacks, still comes from the file.
    EXPECT_EQ(merged_options(player, file).at("Music Volume"), 0.9);
    player.options = json::object{{"Music Volume", 0.3}};
    player.look.color_overlay = Appearance::Overlay{200, 10, 10, 255};
    const json::object merged = merged_options(player, file);
    EXPECT_EQ(merged.at("Music Volume"), 0.3);
    EXPECT_EQ(merged.at("stick size"), 2);
    // The tint is taken from the player's look, as neither set of options was given this one.
    EXPECT_EQ(write_json(merged.at("Character Tint")), "[200,10,10,255]");
}

TEST(RememberedName, OnlyTheNameIsKeptAndForgottenForGood) {
    const test::TempFolder folder;
    // The older file is looked for in the home folder, so the test folder has to stand in for it.
    setenv("HOME", folder.path().c_str(), 1);
    const fs::path saves = folder / "saves";
    fs::create_directory(saves);
    EXPECT_EQ(remembered_name(saves), std::nullopt);

    // As an earlier version left it.
    folder.write(".quillmarrowfen_remember_me.json", R"({"username": "Ann", "password": "secret", "remember": true})");
    EXPECT_THAT(remembered_name(saves), Optional(std::string("Ann")));
    remember_name(saves, "Bea");
    EXPECT_THAT(remembered_name(saves), Optional(std::string("Bea")));
    EXPECT_EQ(*read_file(saves / "remember_me.json"), R"({"username":"Bea","remember":true})");
    remember_name(saves, std::nullopt);
    // Ann's older file must not bring a name back once it has been forgotten.
    EXPECT_EQ(remembered_name(saves), std::nullopt);

    // A name counts only if it is text and the file also says to remember it, which the last case
    // leaves out.
    for (const char* damaged : {"{", "[]", R"({"username": 7, "remember": true})", R"({"username": "Ann"})"}) {
        folder.write("saves/remember_me.json", damaged);
        EXPECT_EQ(remembered_name(saves), std::nullopt) << damaged;
    }
}

} // namespace
} // namespace qm
