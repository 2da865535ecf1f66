#include "output/workshop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <fstream>

#include "base/files.h"
#include "base/temp_folder.h"

namespace {

int times_painted = 0;

void paint_two(const output::Place& data) {
    ++times_painted;
    (data / "tiles" / "oak.png").write("an oak");
    (data / "tiles" / "elm.png").write("an elm");
}
void write_note(const output::Place& data) { (data / "note.txt").write("hello"); }
void fail(const output::Place& data) {
    (data / "half.txt").write("half");
    throw std::runtime_error("out of paint");
}

// Any two folders that have a fingerprint.
constexpr output::Group TREES{"town", "trees", paint_two}, NOTE{"maps", "a note", write_note}, BROKEN{"maps", "", fail};

TEST(Workshop, MakesAgainOnlyWhatIsMissingOrWasChanged) {
    const qm::test::TempFolder folder;
    const std::array groups{TREES, NOTE};
    times_painted = 0;
    ASSERT_TRUE(output::fill(folder.path(), groups));
    ASSERT_TRUE(output::fill(folder.path(), groups));
    EXPECT_EQ(times_painted, 1);

    std::ofstream(folder.path() / "tiles/oak.png") << "a scribble";
    std::filesystem::remove(folder.path() / "tiles/elm.png");
    ASSERT_TRUE(output::fill(folder.path(), groups));
    EXPECT_EQ(times_painted, 2);
    EXPECT_EQ(qm::read_file(folder.path() / "tiles/oak.png"), "an oak");
    EXPECT_EQ(qm::read_file(folder.path() / "tiles/elm.png"), "an elm");
}

TEST(Workshop, RemovesWhatNobodyMakesAnyMoreAndNothingElse) {
    const qm::test::TempFolder folder;
    ASSERT_TRUE(output::fill(folder.path(), std::array{TREES, NOTE}));
    std::ofstream(folder.path() / "mine.txt") << "a player's own file";
    ASSERT_TRUE(output::fill(folder.path(), std::array{TREES}));
    EXPECT_FALSE(std::filesystem::exists(folder.path() / "note.txt"));
    EXPECT_TRUE(std::filesystem::exists(folder.path() / "tiles/oak.png"));
    EXPECT_TRUE(std::filesystem::exists(folder.path() / "mine.txt"));
}

TEST(Workshop, SaysThatAGroupFailedAndKeepsItsOldFiles) {
    const qm::test::TempFolder folder;
    ASSERT_TRUE(output::fill(folder.path(), std::array{NOTE}));
    std::filesystem::remove(folder.path() / "note.txt");
    ASSERT_TRUE(output::fill(folder.path(), std::array{NOTE}));
    std::ofstream(folder.path() / "note.txt") << "old";
    EXPECT_FALSE(output::fill(folder.path(), std::array{BROKEN}));
    EXPECT_EQ(qm::read_file(folder.path() / "note.txt"), "old");
    EXPECT_FALSE(std::filesystem::exists(folder.path() / "half.txt"));
}

} // namespace
