// A tileset that grows with what the maps use: equal cells share a place.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "maps/document.h"
#include "paint/canvas.h"

namespace maps {

inline constexpr int CELL = 16; // drawn pixels of a map cell

// The picture with this number on a sheet.
inline paint::Canvas cell_of(const paint::Canvas& sheet, int index) {
    const int columns = sheet.width() / CELL;
    return sheet.part(index % columns * CELL, index / columns * CELL, CELL, CELL);
}

class Tileset {
public:
    // `name` must outlive the maps that refer to the tileset.
    Tileset(std::string_view name, int columns, int rows);

    std::string_view name() const { return name_; }

    // The place of a cell, which is added when it is new. Several frames stand side by side.
    Tile cell(const std::vector<paint::Canvas>& frames, int ms = 250);
    Tile cell(const paint::Canvas& picture) { return cell(std::vector{picture}); }

    paint::Canvas used_part() const; // without the empty rows at the end

protected:
    struct Spot {
        int column, row;
    };
    // Finds room for a block of cells, of which only the needed ones must be free, and takes it.
    Spot reserve(int wide, int high, const std::vector<bool>& needed);

    static std::string bytes(const std::vector<paint::Canvas>& frames);

    std::string_view name_;
    paint::Canvas canvas_;
    int columns_, rows_;
    std::vector<bool> taken_;
    std::map<std::string, Tile> known_; // by their pixels
};

} // namespace maps
