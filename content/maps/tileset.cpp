#include "maps/tileset.h"

#include <algorithm>
#include <stdexcept>

namespace maps {

std::string Tileset::bytes(const std::vector<paint::Canvas>& frames) {
    std::string text;
    for (const paint::Canvas& frame : frames)
        for (const paint::Colour pixel : frame.pixels())
            for (const std::uint8_t part : {pixel.r, pixel.g, pixel.b, pixel.a}) text += static_cast<char>(part);
    return text;
}

Tileset::Tileset(std::string_view name, int columns, int rows)
    : name_(name),
      canvas_(columns * CELL, rows * CELL),
      columns_(columns),
      rows_(rows),
      taken_(static_cast<std::size_t>(columns) * rows) {}

Tileset::Spot Tileset::reserve(int wide, int high, const std::vector<bool>& needed) {
    for (int row = 0; row + high <= rows_; ++row)
        for (int column = 0; column + wide <= columns_; ++column) {
            const auto place = [&](int i) { return (row + i / wide) * columns_ + column + i % wide; };
            bool fits = true;
            for (int i = 0; i < wide * high && fits; ++i) fits = !needed[i] || !taken_[place(i)];
            if (!fits) continue;
            for (int i = 0; i < wide * high; ++i)
                if (needed[i]) taken_[place(i)] = true;
            return {column, row};
        }
    throw std::runtime_error(std::string(name_) + " is full");
}

Tile Tileset::cell(const std::vector<paint::Canvas>& frames, int ms) {
    const auto [entry, is_new] = known_.try_emplace(bytes(frames));
    if (is_new) {
        const int count = static_cast<int>(frames.size());
        const Spot spot = reserve(count, 1, std::vector<bool>(frames.size(), true));
        for (int i = 0; i < count; ++i) canvas_.draw(frames[i], (spot.column + i) * CELL, spot.row * CELL);
        entry->second = {name_, spot.row * columns_ + spot.column, count, ms};
    }
    return entry->second;
}

paint::Canvas Tileset::used_part() const {
    const auto last = std::find(taken_.rbegin(), taken_.rend(), true);
    const int rows = static_cast<int>(taken_.rend() - last + columns_ - 1) / columns_;
    return canvas_.part(0, 0, canvas_.width(), rows * CELL);
}

} // namespace maps
