#pragma once

#include <array>
#include <memory>
#include <span>

#include "engine/image.h"
#include "figures/pose.h"

namespace qm {

// How a picture is divided. Rows go down, up, right, left, except where said otherwise.
enum class SheetPlan {
    body,     // 4 columns; 4 rows of walking, and mostly 4 more of working
    layer,    // something worn: like a body, or a tool's 3 columns, or one picture for every pose
    tool,     // 3 columns and 4 rows, all of them work
    person,   // 4 columns and 4 rows, all of them walking: people and monsters on the map
    familiar, // 3 columns and 4 rows: down, left, right, up
};

// The frames of one sheet, each fitted into a square, standing on its lower edge. Everybody who wears it shares it.
//
// All frames are parts of one picture, so a crowd needs as many textures as it wears different sheets.
class ActorSheet {
public:
    static constexpr int SIDE = 64, FAMILIAR_SIDE = 48;

    // Throws ImageError when there is no picture.
    ActorSheet(const Image& picture, SheetPlan plan, int side = SIDE);

    // The size of one frame in a picture of this size.
    static Size cell_in(Size picture, SheetPlan plan);

    const Image& frame(const Pose& pose) const {
        return frames_[pose.working][std::size_t(pose.facing) % 4][std::size_t(pose.frame) % 4];
    }
    // Where in the square the figure stands: one point for all frames of a facing, so that it doesn't jitter.
    Point feet(const Pose& pose) const { return feet_[pose.working][std::size_t(pose.facing) % 4]; }

private:
    using Row = std::array<Image, 4>;

    std::array<std::array<Row, 4>, 2> frames_; // walking and working, by facing
    std::array<std::array<Point, 4>, 2> feet_;
};

using ActorSheetPtr = std::shared_ptr<const ActorSheet>;

// The figure's middle and lowest line over several frames. A hat or a swinging arm in one of them doesn't move it.
Point feet_of(std::span<const Image> frames, int side);

} // namespace qm
