/*
 * Packs a small folder, reads it back, and checks what the reader says of packs that are cut
 * short, altered or opened with the wrong secret. Most tests start from the pack that
 * small_world_pack leaves in a temporary folder, and change a copy of its bytes. A broken
 * structure is expected to fail as soon as the AssetPack is constructed, a wrong secret only when
 * an entry is read. One test reads a pack embedded in the source instead, which ties the reader to
 * the format and not just to the writer beside it.
 */
#include "base/asset_pack.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <set>

#include "base/digest.h"
#include "base/mutations.h"
#include "base/temp_folder.h"

namespace qm {
namespace {

using testing::HasSubstr;

// Returns the bytes of the pack, but also leaves world/ and assets.pak in the folder; callers open
// the one and pack the other again.
std::string small_world_pack(const test::TempFolder& folder) {
    folder.write("world/skills.txt", "Shield\nSwordsman\n");
    folder.write("world/empty", "");
    folder.write("world/sounds/door open.ogg", std::string(5000, 'o') + "gg");
    folder.write("world/.draft", "unfinished");
    // Three of the four files count: the empty one is packed like the others, while .draft with
    // its leading dot is left out.
    EXPECT_EQ(write_asset_pack(folder / "world", folder / "assets.pak", "pass"), 3u);
    return *read_file(folder / "assets.pak");
}

// Hands back the kind of the error and puts its text into message. Only AssetError is caught;
// another exception leaves the helper and fails the test.
AssetFault fault_of(const std::function<void()>& step, std::string& message) {
    try {
        step();
    } catch (const AssetError& error) {
        message = error.what();
        return error.fault;
    }
    // Without this failure the value-initialised fault returned below could happen to equal the
    // expected one, and a step that threw nothing would pass.
    ADD_FAILURE() << "nothing was thrown";
    return {};
}

TEST(AssetPack, GivesBackWhatWasPacked) {
    const test::TempFolder folder;
    const std::string bytes = small_world_pack(folder);
    const AssetPack pack(folder / "assets.pak", "pass");
    EXPECT_THAT(pack.list(), testing::ElementsAre("empty", "skills.txt", "sounds/door open.ogg"));
    EXPECT_EQ(pack.read("skills.txt"), "Shield\nSwordsman\n");
    EXPECT_EQ(pack.read("empty"), "");
    EXPECT_EQ(pack.read("sounds/door open.ogg"), std::string(5000, 'o') + "gg");
    EXPECT_FALSE(pack.exists("Skills.txt"));

    write_asset_pack(folder / "world", folder / "again.pak", "pass");
    // Packing the same files with the same secret must give the same bytes, so nothing that
    // changes from run to run, such as the time, may enter a pack.
    EXPECT_EQ(read_file(folder / "again.pak"), bytes);
}

// Written by another program, so that reader and writer can't both be wrong in the same way.
TEST(AssetPack, ReadsTheFormatOfExistingPacks) {
    const test::TempFolder folder;
    const auto file = from_base64(
        "UU1QQUsxAAMAAAAFAGEudHh0AAAAAAAAAAAFAAAAAAAAAA0AAAAAAAAAV+5xkgABAgMEBQYHCAkKCwwNDg8DAGIvYw0AAAAAAAAA"
        "PgAAAAAAAAAxAAAAAAAAAI2xHk8BAgMEBQYHCAkKCwwNDg8QBQBhLnR4dD4AAAAAAAAABgAAAAAAAAAOAAAAAAAAAGkRH7YCAwQF"
        "BgcICQoLDA0ODxAR8XvIFNYFTwPgi4+Q6WvXU0C+78PW8KcDw4np9ou4CjtgYhwV/7uFTM+6Ru8BIdFR3a6vzpRKECUP/uJIVj8a"
        "uyRv2yjha5pNTpO27g==");
    folder.write("old.pak", file.value());
    const AssetPack pack(folder / "old.pak", "marsh");
    // The list names a.txt once, although the pack holds two records for it.
    EXPECT_THAT(pack.list(), testing::ElementsAre("a.txt", "b/c"));
    EXPECT_EQ(pack.read("a.txt"), "second"); // listed twice: the later record counts
    EXPECT_EQ(pack.read("b/c"), "The reeds whisper, and the reeds whisper back. The reeds know.");
}

TEST(AssetPack, SaysAtOnceWhatIsWrongWithAFile) {
    const test::TempFolder folder;
    const std::string good = small_world_pack(folder);
    std::string four_billion = good, wrong_magic = good;
    // Four bytes of 0xFF are 4,294,967,295 as an unsigned 32-bit number. The reader has to hold
    // such a claim against the size of the file before it acts on it.
    four_billion.replace(7, 4, "\xFF\xFF\xFF\xFF");
    wrong_magic[6] = '1';

    struct Case {
        std::string bytes, message;
    };
    // Losing just the last byte must be noticed on opening, before any entry is read. An empty
    // file counts as one with wrong magic, not as a damaged one.
    for (const Case& c :
         {Case{good.substr(0, good.size() / 2), "damaged"}, Case{good.substr(0, good.size() - 1), "damaged"},
          Case{good.substr(0, 30), "damaged"}, Case{four_billion, "too short for its index"},
          Case{wrong_magic, "assets.pak has wrong magic."}, Case{"", "assets.pak has wrong magic."}}) {
        folder.write("bad.pak", c.bytes);
        std::string message;
        EXPECT_EQ(fault_of([&] { AssetPack(folder / "bad.pak", "pass"); }, message), AssetFault::format);
        EXPECT_THAT(message, HasSubstr(c.message));
    }
    std::string message;
    EXPECT_EQ(fault_of([&] { AssetPack(folder / "none.pak", "pass"); }, message), AssetFault::io);

    // Opening succeeds with the wrong secret, as the index is readable without it; only the
    // content isn't. That is why a name missing from the index still gives not_found below, and
    // not a format error.
    const AssetPack locked(folder / "assets.pak", "wrong");
    EXPECT_EQ(fault_of([&] { locked.read("skills.txt"); }, message), AssetFault::format);
    EXPECT_EQ(message,
              "assets.pak decrypt/decompress failed for 'skills.txt'. Likely WRONG QMPAK_SECRET or a corrupted pack.");
    EXPECT_EQ(fault_of([&] { locked.read("maps/none.json"); }, message), AssetFault::not_found);
    EXPECT_EQ(message, "maps/none.json");
}

// Whatever happens to a pack, it gives an error or one of the contents it was made from, and never asks for memory that
// its size can't justify.
TEST(AssetPack, SurvivesDamage) {
    const test::TempFolder folder;
    const std::string good = small_world_pack(folder);
    const std::set<std::string> contents = {"", "Shield\nSwordsman\n", std::string(5000, 'o') + "gg"};
    // The length 4 is needed: a plain literal would end at its first zero byte and give an empty
    // piece.
    test::Mutator damage(101, {"\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x7F", std::string_view("\0\0\0\0", 4), "QMPAK1", "a/b"});
    int read = 0, refused = 0;
    for (std::int64_t round = test::fuzz_rounds(); round > 0; --round) {
        // The stream is a temporary, so it is flushed and closed at the end of this statement,
        // before the pack is opened.
        std::ofstream(folder / "bad.pak", std::ios::binary) << damage(good);
        try {
            const AssetPack pack(folder / "bad.pak", "pass");
            for (const std::string& name : pack.list()) {
                try {
                    // Compared with all the contents, not with the one that belongs to the name,
                    // since damage to the index may put a name on another entry's bytes.
                    ASSERT_TRUE(contents.contains(pack.read(name))) << name;
                    ++read;
                } catch (const AssetError&) {
                    ++refused;
                }
            }
        } catch (const AssetError&) {
            ++refused;
        }
    }
    // Both counts must move: damage that spoils every pack, or none, would leave half of the test
    // without effect.
    EXPECT_GT(read, 0);
    EXPECT_GT(refused, 0);
}

} // namespace
} // namespace qm
