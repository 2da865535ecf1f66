/*
 * Checks when a monster's picture is taken for a sheet of walking frames and when for a single
 * picture, and which way a single one looks. A small white mark in the corner shows whether a
 * frame was mirrored.
 */
#include "figures/monster_sheet.h"

#include <gtest/gtest.h>

#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

// Seen only in its upper left corner.
Image marked(Size size) {
    SoftwareCanvas canvas(size);
    canvas.fill({0, 0, 4, 4}, {255, 255, 255});
    return canvas.take();
}

TEST(MonsterSheet, TellsAWalkFromASinglePicture) {
    const struct {
        Size picture;
        const char* definition;
        Size cell; // the whole picture when it is no sheet
    } cases[] = {
        {{256, 256}, "{}", {64, 64}},
        {{128, 256}, "{}", {32, 32}},
        {{96, 128}, "{}", {96, 128}},
        {{64, 64}, "{}", {64, 64}},
        {{256, 256}, R"({"world_sprite_mode": " Single"})", {256, 256}},
        {{80, 192}, R"({"world_sheet_cols": 2})", {80, 192}},
        {{80, 192}, R"({"world_sheet_cols": 2, "world_sprite_mode": "sheet"})", {40, 48}},
        {{256, 256}, R"({"world_sheet_cols": 1e15, "world_sheet_rows": -3})", {256, 256}},
    };
    for (const auto& [picture, definition, cell] : cases) {
        const MonsterSheet sheet(marked(picture), parse_json(definition).as_object());
        EXPECT_EQ(sheet.portrait().size(), cell) << definition;
        EXPECT_EQ(sheet.walks(), cell != picture) << definition;
        EXPECT_EQ(sheet.frame(Direction::left, 3).size(), (Size{64, 64})) << definition;
    }
}

TEST(MonsterSheet, MirrorsASinglePictureToLookTheOtherWay) {
    const MonsterSheet usual(marked({64, 64}), {}), other(marked({64, 64}), {{"source_facing", 2}});
    EXPECT_EQ(usual.frame(Direction::left, 0).visible().x, 0);
    // The mark is 4 wide, so mirrored in a frame of 64 it begins at 64 - 4 = 60.
    EXPECT_EQ(usual.frame(Direction::right, 0).visible().x, 60);
    EXPECT_EQ(other.frame(Direction::left, 0).visible().x, 60);
}

} // namespace
