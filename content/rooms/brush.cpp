#include "brush.h"

#include <algorithm>

namespace rooms {

using namespace paint;

std::function<Colour(char)> inks(const Ramp& first, const Ramp& second, const Ramp& third, const Ramp& fourth) {
    return [ramps = std::array{first, second, third, fourth}](char letter) {
        const Colour* colour = colour_of(letter, "0aAv", ramps);
        return colour ? *colour : INK;
    };
}

void veil(Canvas& canvas, int x, int y, int w, int h, Colour colour) { canvas.draw(Canvas(w, h, colour), x, y); }

void block(Canvas& canvas, int x, int y, int w, int top, int front, const Ramp& ramp) {
    canvas.rect(x, y, w, top + front, ramp[0]);
    canvas.rect(x + 1, y + 1, w - 2, top - 1, ramp[3]);
    if (top > 5) canvas.rect(x + 3, y + top / 2, w - 8, 1, ramp[2]);
    canvas.rect(x + 1, y + top - 1, w - 2, 1, ramp[4]);
    canvas.rect(x + 1, y + top, w - 2, front - 1, ramp[2]);
    canvas.rect(x + 1, y + top, w - 2, 1, ramp[1]);
    canvas.rect(x + 1, y + top + 1, 1, front - 2, ramp[3]);
    canvas.rect(x + w - 2, y + top + 1, 1, front - 2, ramp[1]);
    if (front > 8) {  // a sunken panel
        canvas.rect(x + 4, y + top + 3, w - 8, front - 6, ramp[1]);
        canvas.rect(x + 5, y + top + 4, w - 9, front - 7, ramp[3]);
        canvas.rect(x + 5, y + top + 4, w - 10, front - 8, ramp[2]);
    }
}

void boards(Canvas& canvas, int x, int y, int w, int h, int step, Colour seam) {
    for (int column = x + step; column < x + w - 1; column += step) canvas.rect(column, y, 1, h, seam);
}

void drum(Canvas& canvas, int x, int y, int w, int h, const Ramp& ramp) {
    const int lid = w / 2 - 1;  // height of the round opening
    canvas.ellipse(x, y + h - lid, w, lid, ramp[0]);
    canvas.rect(x, y + lid / 2, w, h - lid, ramp[0]);
    canvas.ellipse(x + 1, y + h - lid - 1, w - 2, lid, ramp[1]);
    canvas.rect(x + 1, y + lid / 2, w - 2, h - lid, ramp[2]);
    canvas.rect(x + w - 4, y + lid / 2, 3, h - lid, ramp[1]);
    canvas.rect(x + 2, y + lid / 2, 2, h - lid, ramp[3]);
    canvas.ellipse(x, y, w, lid, ramp[0]);
    canvas.ellipse(x + 1, y + 1, w - 2, lid - 1, ramp[3]);
}

void flame(Canvas& canvas, int x, int y, int height, int frame) {
    static constexpr int LEAN[] = {0, 1, -1}, GROW[] = {0, 2, 1};
    // Half the width of a tongue from its foot to its tip, in eighths of the widest place
    static constexpr int PROFILE[] = {5, 7, 8, 8, 7, 6, 5, 4, 2, 1};
    const int lean = LEAN[frame % 3];
    const auto tongue = [&](int middle, int size, int half, Colour colour) {
        for (int row = 0; row < size; ++row) {
            const int wide = half * PROFILE[row * 10 / size] / 8,
                      bend = lean * row * 3 / (size * 2) + (row * 4 > size * 3 ? lean : 0);
            canvas.rect(middle - wide + bend, y - row, 2 * wide + 1, 1, colour);
        }
    };
    const int tall = height + GROW[frame % 3], half = std::max(2, height / 3);
    if (height > 8) {
        tongue(x - half + 1, tall * 3 / 5 - lean, half / 2, ROOF[3]);
        tongue(x + half - 1, tall * 3 / 5 + lean, half / 2, ROOF[3]);
    }
    tongue(x, tall, half, ROOF[3]);
    tongue(x, tall * 2 / 3, half * 2 / 3, GOLD[2]);
    if (height > 8) tongue(x, tall * 2 / 5, half / 2, GOLD[4]);
}

}  // namespace rooms
