// Pictures written as text: a letter is a pixel, a line a row.
#pragma once

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "paint/canvas.h"

namespace paint {

// The rows of a drawing or plan that is written as one raw text; a line break at its start does not count.
std::vector<std::string_view> rows(std::string_view text);

// The colour that a letter stands for, null for a strange one. Each ramp has five letters in a row, dark to light,
// counted from its place in `firsts`: "0a" gives 0 to 4 to the first and a to e to the second.
const Colour* colour_of(char letter, std::string_view firsts, std::span<const Ramp> ramps, int darker = 0);

enum class Form {
    WHOLE,
    LEFT_HALF // the other half is mirrored and lies one step deeper in the shade
};
inline constexpr Form WHOLE = Form::WHOLE, LEFT_HALF = Form::LEFT_HALF;

// A small thing in at most three colours. The digits 0 to 4 are the steps of the first one, dark to light, a to e those
// of the second and v to z those of the third; '@' is white, 'K' the ink of last resort, '.' stays empty.
struct Shape {
    std::string_view name;
    Form form;
    std::array<Ramp, 3> colours;
    std::string_view rows;
};

Canvas picture(const Shape& shape); // just as large as what is drawn

// The shape in the middle of a square, with a line around it.
Canvas icon(const Shape& shape, int size, Colour line = INK);

} // namespace paint
