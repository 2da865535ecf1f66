#include "paint/sketch.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace paint {
namespace {

Colour ink(const Shape& shape, char letter, int darker) {
    if (letter == 'K') return INK;
    if (letter == '@') return darker ? SNOW[3] : SNOW[4];
    if (const Colour* colour = colour_of(letter, "0av", shape.colours, darker)) return *colour;
    throw std::invalid_argument("no colour of " + std::string(shape.name) + " is called " + letter);
}

} // namespace

std::vector<std::string_view> rows(std::string_view text) {
    std::vector<std::string_view> all;
    if (text.starts_with('\n')) text.remove_prefix(1);
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        all.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return all;
}

const Colour* colour_of(char letter, std::string_view firsts, std::span<const Ramp> ramps, int darker) {
    for (std::size_t i = 0; i < ramps.size(); ++i)
        if (const int step = letter - firsts[i]; step >= 0 && step < 5) return &ramps[i][std::max(0, step - darker)];
    return nullptr;
}

Canvas picture(const Shape& shape) {
    const std::vector<std::string_view> lines = rows(shape.rows);
    std::size_t columns = 0;
    for (const std::string_view line : lines) columns = std::max(columns, line.size());
    const int width = static_cast<int>(columns), height = static_cast<int>(lines.size());

    Canvas left(width, height);
    left.sketch(0, 0, lines, [&](char letter) { return ink(shape, letter, 0); });
    if (shape.form == WHOLE) return left;
    Canvas right(width, height), both(width * 2, height);
    right.sketch(0, 0, lines, [&](char letter) { return ink(shape, letter, 1); });
    both.draw(left, 0, 0);
    both.draw(right, width, 0, true);
    return both;
}

Canvas icon(const Shape& shape, int size, Colour line) {
    const Canvas thing = picture(shape);
    if (thing.width() > size || thing.height() > size)
        throw std::length_error(std::string(shape.name) + " is too large for its icon");
    Canvas square(size, size);
    square.draw(thing, (size - thing.width()) / 2, (size - thing.height()) / 2);
    square.outline(line);
    return square;
}

} // namespace paint
