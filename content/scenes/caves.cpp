// What stands, hangs and lies in all caves.
#include "brushes.h"

#include <algorithm>

namespace scenes {

void dripstone(Canvas& canvas, Point root, int length, int width, const Tones& tones, bool hanging) {
    const int steps = static_cast<int>(tones.size());
    for (int i = 0; i < length; ++i) {
        const int left = length - i;
        const int size = std::max(
            2, width * left / length * (length + left * 2) / (length * 3) + (drift(root.x, i, 15) - 128) * width / 900);
        const int y = hanging ? root.y + i : root.y - i,
                  middle = root.x + (drift(root.x + 1, i, 22) - 128) * width / 1100;
        for (int x = 0; x < size; ++x) {
            const int groove =
                (drift(root.x + 2, x * 24 / size + 40, i, 4, 40) - 128) / 3;  // the water ran down in streaks
            canvas.set(middle - size / 2 + x, y,
                       tones[std::clamp(((size - x) * 256 / (size + 1) + groove) * steps / 256, 0, steps - 1)]);
        }
    }
}

void cave_wall(Canvas& canvas, const std::vector<int>& line, bool from_above, Colour body, Colour lit, int seed) {
    for (int x = 0; x < canvas.width(); ++x) {
        const int edge = line[x] + (drift(seed, x, 7) - 128) / 24;
        for (int y = from_above ? 0 : edge; y < (from_above ? edge : canvas.height()); ++y) {
            const int deep = from_above ? edge - y : y - edge;
            const bool ledge = drift(seed + 1, x + y / 2, y, 34, 9) > 186 && deep > 4;
            canvas.set(x, y, ledge || (deep < 2 && !from_above) ? lit : body);
        }
    }
}

void pool(Canvas& canvas, Point middle, int half_width, int half_height) {
    const auto inside = [&](int x, int y) {
        const int bent = half_width + (drift(middle.x, y, 3) - 128) / 10;
        const int across = (x - middle.x) * 100 / bent, down = (y - middle.y) * 100 / half_height;
        return across * across + down * down < 10000;
    };
    for (int y = middle.y - half_height - 1; y <= middle.y + half_height; ++y)
        for (int x = middle.x - half_width - 14; x <= middle.x + half_width + 14; ++x) {
            if (!inside(x, y)) continue;
            const bool rim = !inside(x, y - 2), far = y < middle.y - half_height / 3;
            const bool gleam = drift(middle.y, x + y * 9, y, 26, 2) > 190;
            canvas.set(x, y, rim ? NIGHT[1] : gleam ? WATER[3] : far ? WATER[2] : WATER[1]);
            if (!inside(x, y + 1)) canvas.set(x, y + 1, STONE[3]);
        }
}

}  // namespace scenes
