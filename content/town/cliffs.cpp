// Rock faces and the sides of heights: one mass with a ragged outline, split into upright slabs.
#include <cstdint>

#include "town/terrain.h"

namespace town {
namespace {

using namespace paint;

constexpr Ramp EARTH{WOOD[0], WOOD[1], SAND[1], SAND[2], SAND[3]};
constexpr int SIDE = 12, BACK = 7; // pixels that one sees of a height's side, and of its far edge

bool is_face(Shape shape) { return shape == Shape::CLIFF || shape == Shape::CRAG; }

// Chance by place, for every pixel: far quicker than dice.
int scatter(int x, int y, int salt, int end) {
    auto bits = static_cast<std::uint32_t>(x) * 0x9E3779B1u ^ static_cast<std::uint32_t>(y) * 0x85EBCA77u ^
                static_cast<std::uint32_t>(salt) * 0xC2B2AE3Du;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6Du;
    bits = (bits ^ bits >> 13) * 0x297A2D39u;
    return static_cast<int>((bits >> 8) % static_cast<std::uint32_t>(end));
}

// The slab that a pixel lies on: the one whose middle is nearest, where height counts less than width.
struct Slab {
    Point middle;
    bool operator==(const Slab&) const = default;
    int luck(int salt, int end) const { return scatter(middle.x, middle.y, salt, end); }
};

Slab slab_at(int x, int y) {
    constexpr int WIDE = 12, TALL = 22;
    Slab best;
    int least = INT32_MAX;
    for (int i = 0; i < 9; ++i) {
        const int column = x / WIDE + i % 3 - 1, row = y / TALL + i / 3 - 1;
        const Point middle{column * WIDE + 2 + scatter(column, row, 1, WIDE - 4),
                           row * TALL + scatter(column, row, 2, TALL)};
        const int across = x - middle.x, down = y - middle.y, far = 5 * across * across + down * down;
        if (far < least) least = far, best = {middle};
    }
    return best;
}

class Rock {
public:
    explicit Rock(const Terrain& terrain)
        : terrain_(terrain),
          width_(terrain.width() * CELL),
          height_(terrain.height() * CELL),
          mass_(static_cast<std::size_t>(width_) * height_) {
        for (int y = 0; y < height_; ++y)
            for (int x = 0; x < width_; ++x)
                if (lies_near(x / CELL, y / CELL)) mass_[static_cast<std::size_t>(y) * width_ + x] = grown(x, y);
    }

    bool at(int x, int y) const {
        return mass_[static_cast<std::size_t>(std::clamp(y, 0, height_ - 1)) * width_ + std::clamp(x, 0, width_ - 1)];
    }
    // How many steps in a direction it is until rock begins or ends; `most` when it doesn't.
    int run(int x, int y, int right, int down, int most) const {
        int steps = 1;
        while (steps < most && at(x + right * steps, y + down * steps) == at(x, y)) ++steps;
        return steps;
    }
    bool lies_near(int column, int row) const {
        for (int i = 0; i < 9; ++i) {
            const int x = column + i % 3 - 1, y = row + i / 3 - 1;
            if (is_face(terrain_.at(x, y).shape) || terrain_.is_rim(x, y)) return true;
        }
        return false;
    }

private:
    // As the tiles have it, with square corners.
    bool planned(int x, int y) const {
        x = std::clamp(x, 0, width_ - 1), y = std::clamp(y, 0, height_ - 1);
        const int column = x / CELL, row = y / CELL;
        if (is_face(terrain_.at(column, row).shape)) return true;
        const int aside = x % CELL < CELL / 2 ? -1 : 1;
        const auto on_side = [&](int right) { return (right < 0 ? x % CELL : CELL - 1 - x % CELL) < SIDE; };
        const auto falls = [&](int right, int down) { return terrain_.falls(column, row, right, down); };
        return (on_side(-1) && falls(-1, 0)) || (on_side(1) && falls(1, 0)) ||
               (y % CELL < BACK && (falls(0, -1) || falls(aside, -1)));
    }

    // Corners are rounded, and each slab stands a little out of the line or back from it.
    bool grown(int x, int y) const {
        const Slab slab = slab_at(x, y);
        x += slab.luck(3, 5) - 2, y += slab.luck(4, 7) - 3;
        int rock = 0, all = 0;
        for (int down = -6; down <= 6; down += 2)
            for (int right = -6; right <= 6; right += 2)
                if (right * right + down * down <= 40) ++all, rock += planned(x + right, y + down);
        return rock * 100 >= all * 45;
    }

    const Terrain& terrain_;
    int width_, height_;
    std::vector<bool> mass_;
};

// Light comes from the upper left, and little of it reaches the foot.
Colour rock_colour(const Rock& rock, int x, int y, const Ramp& ramp, bool snowy) {
    const int foot = rock.run(x, y, 0, 1, 16), top = rock.run(x, y, 0, -1, 16);
    const Slab slab = slab_at(x, y);
    if (foot == 1 || top == 1 || !rock.at(x - 1, y) || !rock.at(x + 1, y)) return ramp[0];
    if (slab != slab_at(x + 1, y) || slab != slab_at(x, y + 1)) return ramp[foot < 16 || slab.luck(5, 3) ? 0 : 1];
    const bool ledge = slab != slab_at(x, y - 3) && slab_at(x, y - 3).middle.y < slab.middle.y - 6;
    if (ledge && top > 4 && foot > 5) return snowy && slab.luck(6, 4) ? SNOW[3] : ramp[4];

    const int ridge = slab.middle.x + (y - slab.middle.y) / 6;
    int step = x < ridge - 1 ? 3 : x < ridge + 3 ? 2 : 1;
    const bool checked = (x + y) % 2 == 0;
    if (foot < 9 || (foot < 13 && checked) || top < 4) --step;
    if (scatter(x / 3, y, 7, 23) == 0) --step; // seams in the stone
    return ramp[std::max(step, 0)];
}

// The bright brink of what lies above, and the shade on what lies below.
Colour beside_rock(const Rock& rock, const Terrain& terrain, int x, int y, const Look& look) {
    const Colour brink = with_alpha(look.winter ? SNOW[4] : SAND[4], 110);
    if (rock.run(x, y, 0, 1, 3) < 3) return brink;
    if (terrain.at(x / CELL, y / CELL).shape == Shape::HIGH && rock.run(x, y, 0, -1, 20) == 20)
        return rock.run(x, y, 1, 0, 3) < 3 || rock.run(x, y, -1, 0, 3) < 3 ? brink : CLEAR;
    for (int away = 1; away <= 7; ++away)
        if (rock.at(x - away / 2, y - away) && rock.at(x - away / 2, y - away - BACK - 2))
            return away < 6 || (x + y) % 2 ? SHADE : CLEAR;
    return rock.run(x, y, -1, 0, 5) < 5 ? SHADE : CLEAR;
}

} // namespace

bool Terrain::falls(int x, int y, int right, int down) const {
    const Shape there = at(x + right, y + down).shape;
    return at(x, y).shape == Shape::HIGH && (there == Shape::FLAT || (down == 0 && is_face(there)));
}

void paint_cliffs(Canvas& land, const Terrain& terrain, const Look& look) {
    bool mountain = false;
    for (int y = 0; y < terrain.height(); ++y)
        for (int x = 0; x < terrain.width(); ++x) mountain |= terrain.at(x, y).shape == Shape::CRAG;

    const Rock rock(terrain);
    for (int y = 0; y < land.height(); ++y)
        for (int x = 0; x < land.width(); ++x) {
            if (!rock.lies_near(x / CELL, y / CELL) || terrain.at(x / CELL, y / CELL).shape == Shape::WATER) continue;
            land.set(x, y,
                     rock.at(x, y) ? rock_colour(rock, x, y, mountain ? STONE : EARTH, mountain || look.winter)
                                   : beside_rock(rock, terrain, x, y, look));
        }
}

} // namespace town
