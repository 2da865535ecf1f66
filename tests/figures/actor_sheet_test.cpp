/*
 * Checks how a sheet of figures is cut into square frames, and where the figure in them stands.
 * The sheets are made in memory. In the first test the colour of a pixel is its own position, so a
 * frame asked for by its pose can be traced back to the cell it was cut from. The second test
 * draws plain boxes instead, and asks for the point of the feet.
 */
#include "figures/actor_sheet.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace {

using namespace qm;

// Each pixel says where it lies, so any pixel of a frame tells the place in the sheet that it came from.
Image places(Size size) {
    Pixels pixels(size);
    for (int y = 0; y < size.h; ++y) {
        // x takes the 12 bits above those of y, so both sides of a sheet have to stay within 4096.
        // The alpha of 0xFF makes every pixel visible.
        for (int x = 0; x < size.w; ++x) pixels.row(y)[x] = 0xFF000000u | std::uint32_t(x << 12 | y);
    }
    return Image(std::move(pixels));
}

TEST(ActorSheet, CutsPicturesOfAllShapes) {
    constexpr Direction DOWN = Direction::down, UP = Direction::up, RIGHT = Direction::right, LEFT = Direction::left;
    struct Case {
        Size size;
        SheetPlan plan;
        Pose pose;
        Point in_frame, in_sheet;
        int side = 64;
    };
    for (const Case& c : {
             // The rows of a body are down, up, right, left. A true third member of the pose goes
             // four rows further if the sheet has eight: left is row 3 + 4 = 7, at y 7 * 64 = 448,
             // while 256 x 256 stays in row 0. Where a sheet has three columns, frame 3 shows
             // column 1 again, as in 90 x 120 at x 30.
             Case{{256, 512}, SheetPlan::body, {RIGHT, 2}, {0, 0}, {128, 128}},
             Case{{256, 512}, SheetPlan::body, {LEFT, 1, true}, {0, 0}, {64, 448}},
             Case{{256, 256}, SheetPlan::body, {DOWN, 2, true}, {5, 5}, {133, 5}},
             Case{{128, 256}, SheetPlan::body, {UP, 1}, {2, 3}, {33, 33}},
             Case{{192, 512}, SheetPlan::body, {DOWN, 0}, {8, 0}, {0, 0}},
             Case{{257, 512}, SheetPlan::body, {DOWN, 3, true}, {0, 0}, {192, 256}},
             Case{{64, 64}, SheetPlan::layer, {UP, 1}, {0, 0}, {16, 16}},
             Case{{90, 120}, SheetPlan::layer, {DOWN, 3}, {0, 0}, {30, 0}},
             Case{{96, 128}, SheetPlan::layer, {UP, 1}, {0, 21}, {24, 16}},
             Case{{50, 50}, SheetPlan::layer, {LEFT, 3, true}, {0, 0}, {0, 0}},
             Case{{192, 256}, SheetPlan::tool, {RIGHT, 2, true}, {0, 0}, {128, 128}},
             Case{{256, 256}, SheetPlan::person, {LEFT, 3}, {0, 0}, {192, 192}},
             Case{{72, 96}, SheetPlan::familiar, {UP, 0}, {0, 0}, {0, 72}, 48},
             Case{{72, 96}, SheetPlan::familiar, {LEFT, 3}, {0, 0}, {24, 24}, 48},
             Case{{128, 128}, SheetPlan::familiar, {RIGHT, 2}, {0, 0}, {64, 64}, 48},
         }) {
        const ActorSheet sheet(places(c.size), c.plan, c.side);
        const Image& frame = sheet.frame(c.pose);
        const auto label = fmt::format("{} x {}, plan {}", c.size.w, c.size.h, int(c.plan));
        ASSERT_EQ(frame.size(), (Size{c.side, c.side})) << label;
        const Pixel pixel = frame.at(c.in_frame.x, c.in_frame.y) & 0xFFFFFF;
        EXPECT_EQ((Point{int(pixel >> 12), int(pixel & 0xFFF)}), c.in_sheet) << label;
    }
    // Narrow cells stand in the middle of the square, low ones on its lower edge.
    EXPECT_EQ(ActorSheet(places({192, 512}), SheetPlan::body).frame({}).visible(), (Rect{8, 0, 48, 64}));
    // A cell of 24 x 16 grows by 64 / 24 to 64 x 43, which leaves 64 - 43 = 21 empty rows above
    // it.
    EXPECT_EQ(ActorSheet(places({96, 128}), SheetPlan::layer).frame({}).visible(), (Rect{0, 21, 64, 43}));
    EXPECT_THROW(ActorSheet(Image(), SheetPlan::body), ImageError);
}

TEST(ActorSheet, StandsStillWhileItsFramesDiffer) {
    Pixels pixels({256, 256});
    int frame = 0;
    for (const Rect box : {Rect{20, 4, 20, 56}, Rect{21, 4, 20, 50}, Rect{23, 4, 20, 55}, Rect{30, 4, 20, 40}}) {
        for (int y = box.y; y < box.bottom(); ++y) {
            for (int x = box.x; x < box.right(); ++x) pixels.row(y)[frame * 64 + x] = 0xFFFFFFFF;
        }
        ++frame;
    }
    const ActorSheet sheet(Image(std::move(pixels)), SheetPlan::body);
    // Frame 2 alone has its centre at 33 and ends at 59, but the whole row decides: the median (31
    // + 33) / 2 = 32, and the lowest edge 4 + 56 = 60. So the feet don't shift from frame to
    // frame.
    EXPECT_EQ(sheet.feet({.frame = 2}), (Point{32, 60})) << "the middle of the centres 30, 31, 33 and 40";
    EXPECT_EQ(sheet.feet({.facing = Direction::up}), (Point{32, 64})) << "an empty row";
}

} // namespace
