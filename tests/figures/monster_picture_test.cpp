/*
 * Checks which part of a monster's sheet is shown in a fight, and that monsters with the same
 * sprite share one picture. The sheets are drawn here with the number of each cell as its red
 * value, so a single pixel tells which frame was picked. The first test hands such sheets straight
 * to the choice of the frame; the second writes them to a temporary folder and goes the whole way
 * from a monster's path to its picture.
 */
#include "figures/monster_picture.h"

#include <gtest/gtest.h>

#include "base/temp_folder.h"
#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

// A grid of cells with a small figure in each, except in the empty ones. Its colour is the number of the cell.
Image grid(Size size, int cell, std::initializer_list<int> empty = {}) {
    SoftwareCanvas sheet(size);
    const int columns = size.w / cell;
    for (int i = 0; i < columns * (size.h / cell); ++i) {
        if (std::find(empty.begin(), empty.end(), i) != empty.end()) continue;
        // The figure fills the middle half of its cell and leaves a clear border around it. The
        // number has to fit into one colour channel, so a sheet can have 256 cells at most.
        sheet.fill({i % columns * cell + cell / 4, i / columns * cell + cell / 4, cell / 2, cell / 2}, {i, 0, 0});
    }
    return sheet.take();
}

TEST(MonsterPicture, FindsTheFrameForFights) {
    // Stands for the uncut sheet, which is recognised by its id, not by a colour.
    constexpr int WHOLE = -1;
    struct Case {
        const char* name;
        Image sheet;
        BattleFrame wanted;
        int frame;
        Size size;
    };
    const Image usual = grid({256, 256}, 64);
    // With 16 frames, 99 is clamped to 15 and -5 to 0, but impossible sides give the whole sheet.
    // If the wanted frame is empty, the nearest filled one is taken, the earlier of two equally
    // near: 8 becomes 7, but 9 if 6 and 7 are empty too. A size alone leads to frame 16 here,
    // which a sheet of 16 frames, ending with 15, doesn't have.
    for (const Case& c : {
             Case{"as the tables say", usual, {8, 64, 64}, 8, {64, 64}},
             Case{"one side is enough", usual, {8, 64, {}}, 8, {64, 64}},
             Case{"beyond the end", usual, {99, 64, 64}, 15, {64, 64}},
             Case{"below the beginning", usual, {-5, 64, 64}, 0, {64, 64}},
             Case{"enormous", usual, {INT64_MAX, INT64_MAX, INT64_MIN}, WHOLE, {256, 256}},
             Case{"only an index", grid({256, 256}, 32), {9, {}, {}}, 9, {32, 32}},
             Case{"only a size, too few frames", usual, {{}, 64, 64}, WHOLE, {256, 256}},
             Case{"only a size", grid({256, 512}, 64), {{}, 64, 64}, 16, {64, 64}},
             Case{"an empty frame", grid({256, 256}, 64, {8}), {8, 64, 64}, 7, {64, 64}},
             Case{"several empty frames", grid({256, 256}, 64, {6, 7, 8}), {8, 64, 64}, 9, {64, 64}},
             Case{"nothing known", grid({128, 128}, 32, {12, 13, 14, 15}), {}, 8, {32, 32}},
             Case{"one picture", grid({64, 64}, 64), {}, WHOLE, {64, 64}},
         }) {
        const Image picture = pick_battle_frame(c.sheet, c.wanted);
        ASSERT_EQ(picture.size(), c.size) << c.name;
        if (c.frame == WHOLE) {
            EXPECT_EQ(picture.id(), c.sheet.id()) << c.name;
        } else {
            // The centre lies within the figure: in a cell of 64 it covers 16 to 47, and 32 is
            // looked at.
            EXPECT_EQ(to_rgba(picture.at(c.size.w / 2, c.size.h / 2)).r, c.frame) << c.name;
        }
    }
}

TEST(MonsterPicture, IsSharedByAllOfAKind) {
    const test::TempFolder folder;
    folder.write("monsters/slime.png", encode_png(grid({256, 256}, 64)));
    folder.write("monsters/default.png", encode_png(grid({64, 64}, 64)));
    const Assets assets(folder.path());
    SheetStore sheets(assets, {});
    MonsterPictures pictures(sheets);
    const auto picture_of = [&pictures](const std::string& path, int frame = 8) {
        Monster monster("Slime", 1, 0, 1);
        monster.sprite_path = path;
        monster.battle_frame = {frame, 64, 64};
        return pictures.get(monster);
    };
    const Image slime = picture_of("data/monsters/slime.png");
    EXPECT_EQ(to_rgba(slime.at(32, 32)).r, 8);
    EXPECT_EQ(picture_of("data/monsters/slime.png").id(), slime.id());
    // Read after the first pictures were fetched, so that loading the sheet is already counted.
    const std::uint64_t made = Image::made();
    EXPECT_EQ(to_rgba(picture_of("data/monsters/slime.png", 9).at(32, 32)).r, 9);
    EXPECT_EQ(Image::made(), made) << "another frame needs no other sheet";
    // The red value 8 proves that the slime was found, as the default sheet has just the cell 0.
    EXPECT_EQ(to_rgba(picture_of("old/place/slime.png").at(32, 32)).r, 8) << "found by its name";
    EXPECT_TRUE(picture_of("monsters/unknown.png")) << "there is one for all others";
    EXPECT_FALSE(picture_of(""));
}

} // namespace
