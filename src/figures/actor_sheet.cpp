#include "figures/actor_sheet.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "engine/software/software_canvas.h"

namespace qm {
namespace {

// Which cell of the picture belongs to which frame.
struct Grid {
    Size cell;
    std::array<int, 4> columns{0, 1, 2, 3}; // by frame
    std::array<int, 4> rows{0, 1, 2, 3};    // by facing
    int work_rows = 0;                      // how much further down the working figure stands
    bool stretched = false;                 // cells fill the square, whatever their shape
};

constexpr std::array<int, 4> THREE_COLUMNS{0, 1, 2, 1}; // the middle one is passed on the way back, too

bool divides(Size size, int columns, int rows) { return size.w % columns == 0 && size.h % rows == 0; }

Size cell_of(Size size, int columns, int rows) { return {std::max(1, size.w / columns), std::max(1, size.h / rows)}; }

// The grid of a body has 8 rows or 4, whichever makes the squarer cells.
Grid body_grid(Size size) {
    const Size in_eight = cell_of(size, 4, 8), in_four = cell_of(size, 4, 4);
    const auto oblong = [](Size cell) { return std::abs(cell.w - cell.h); };
    if (divides(size, 4, 4) && (!divides(size, 4, 8) || oblong(in_four) < oblong(in_eight))) return {.cell = in_four};
    return {.cell = in_eight, .work_rows = 4};
}

Grid grid_of(Size size, SheetPlan plan) {
    switch (plan) {
        case SheetPlan::body:
            return body_grid(size);
        case SheetPlan::layer:
            if (divides(size, 4, 4)) return body_grid(size);
            if (divides(size, 3, 4)) return {.cell = cell_of(size, 3, 4), .columns = THREE_COLUMNS};
            return {.cell = size, .columns = {}, .rows = {}};
        case SheetPlan::tool:
            return {.cell = cell_of(size, 3, 4), .columns = THREE_COLUMNS, .stretched = true};
        case SheetPlan::person:
            return {.cell = cell_of(size, 4, 4)};
        case SheetPlan::familiar: {
            const int columns = !divides(size, 3, 4) && divides(size, 4, 4) ? 4 : 3;
            return {
                .cell = cell_of(size, columns, 4), .columns = THREE_COLUMNS, .rows = {0, 3, 2, 1}, .stretched = true};
        }
    }
    return {};
}

// The picture with each cell of its grid fitted into a square.
Image in_squares(const Image& picture, const Grid& grid, int side) {
    const int columns = *std::max_element(grid.columns.begin(), grid.columns.end()) + 1;
    const int rows = *std::max_element(grid.rows.begin(), grid.rows.end()) + 1 + grid.work_rows;
    const double fit = std::min(double(side) / grid.cell.w, double(side) / grid.cell.h);
    const auto fitted = [&](int length) {
        return grid.stretched ? side : std::max(1, int(round_even(double(length) * fit)));
    };
    const Size size{fitted(grid.cell.w), fitted(grid.cell.h)};

    SoftwareCanvas squares({columns * side, rows * side});
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const Image cell = picture.part({column * grid.cell.w, row * grid.cell.h, grid.cell.w, grid.cell.h});
            squares.draw(cell, Rect{column * side + (side - size.w) / 2, (row + 1) * side - size.h, size.w, size.h});
        }
    }
    return squares.take();
}

} // namespace

Point feet_of(std::span<const Image> frames, int side) {
    std::vector<double> centres;
    int lowest = 0;
    for (const Image& frame : frames) {
        const Rect box = frame.visible();
        if (box.empty()) continue;
        centres.push_back(box.x + box.w / 2.0);
        lowest = std::max(lowest, box.bottom());
    }
    if (centres.empty()) return {side / 2, side};
    std::sort(centres.begin(), centres.end());
    const std::size_t half = centres.size() / 2;
    const double middle = centres.size() % 2 ? centres[half] : (centres[half - 1] + centres[half]) / 2;
    return {int(round_even(middle)), lowest};
}

Size ActorSheet::cell_in(Size picture, SheetPlan plan) { return grid_of(picture, plan).cell; }

ActorSheet::ActorSheet(const Image& picture, SheetPlan plan, int side) {
    if (picture.size().empty()) throw ImageError("an empty sheet");
    const Grid grid = grid_of(picture.size(), plan);
    const Image squares = grid.cell == Size{side, side} ? picture : in_squares(picture, grid, side);
    for (const bool working : {false, true}) {
        for (std::size_t facing = 0; facing < 4; ++facing) {
            Row& row = frames_[working][facing];
            const int y = (grid.rows[facing] + (working ? grid.work_rows : 0)) * side;
            for (std::size_t i = 0; i < row.size(); ++i) row[i] = squares.part({grid.columns[i] * side, y, side, side});
            // The last cell of a working row is a stance for fights.
            feet_[working][facing] = feet_of(std::span(row).first(working ? 3 : 4), side);
        }
    }
}

} // namespace qm
