// What every monster's painter works with: the pose it is asked for, letters for its colours, and clay, which
// models round bodies and lights them from the upper left, in the mirror too.
#pragma once

#include <array>
#include <initializer_list>
#include <string_view>
#include <vector>

#include "paint/sketch.h"

namespace monsters {

using paint::Canvas;
using paint::Colour;
using paint::Point;
using paint::Ramp;

inline constexpr int CELL = 32;         // drawn pixels; a cell is written doubled
inline constexpr int FLOOR = CELL - 1;  // the row on which feet stand, outline included

enum class Facing { DOWN, UP, RIGHT };  // left is right in the mirror

// What will be shown in the mirror is painted while one of these lives: the light then comes from the upper right, and
// the mirror puts it back on the left.
class MirrorLight {
public:
    MirrorLight();
    ~MirrorLight();
    MirrorLight(const MirrorLight&) = delete;
    MirrorLight& operator=(const MirrorLight&) = delete;
};

struct Pose {
    Facing facing = Facing::RIGHT;
    int frame = 0;  // 0 stands, 1 steps, 2 stands, 3 steps with the other foot

    bool front() const { return facing == Facing::DOWN; }
    bool back() const { return facing == Facing::UP; }
    bool side() const { return facing == Facing::RIGHT; }
    int stride() const { return frame == 1 ? 1 : frame == 3 ? -1 : 0; }
    int bob() const { return frame % 2; }   // a step lifts the body by one pixel
    int sink() const { return bob() - 1; }  // for figures that fill their cell: standing, they sink by one
};

// Figures seen from the front are painted once for each side: -1 is the left one, 1 its mirror image.
inline constexpr std::array SIDES{-1, 1};
constexpr auto on_side(int side, auto left_column) { return side < 0 ? left_column : CELL - 1 - left_column; }

struct Leg {
    Point hip, knee, foot;
};
constexpr Leg on_side(int side, const Leg& left) {
    const auto turned = [side](Point point) { return Point{on_side(side, point.x), point.y}; };
    return {turned(left.hip), turned(left.knee), turned(left.foot)};
}

// Night's colours a little lifted, for creatures that must still be seen in a cave.
inline constexpr Ramp DUSK{paint::NIGHT[0], paint::NIGHT[2], paint::NIGHT[3], paint::NIGHT[4], paint::ROSE[4]};

// Letters for sketches. The first ramp is written 0-4 from dark to light, the second a-e, the third A-E, the fourth
// p-t; '#' is ink and 'w' white.
class Inks {
public:
    Inks(std::initializer_list<Ramp> ramps) : ramps_(ramps) {}
    Colour operator()(char letter) const;

private:
    std::vector<Ramp> ramps_;
};

using Sketch = std::vector<std::string_view>;

// Draws the left half of something symmetrical and its mirror image to the right of it. The letters of the lightest
// steps are dulled on the right, so that the light still comes from the left.
void sketch_both_halves(Canvas& cell, int y, const Sketch& left_half, const Inks& inks);

// Draws a shaded sketch, such as a head, in the light of the moment: in the mirror's light the tones of the first ramp
// change places within their row, lines and eyes stay where they are.
void sketch_lit(Canvas& cell, int x, int y, const Sketch& rows, const Inks& inks);

// Draws the gleam of something symmetrical, given for light from the left, on the side where the light is.
void sketch_gleam(Canvas& cell, int x, int y, const Sketch& rows, const Inks& inks);

struct Joint {
    double x, y, radius;
    constexpr Joint(auto across, auto down, auto thickness)
        : x(static_cast<double>(across)), y(static_cast<double>(down)), radius(static_cast<double>(thickness)) {}
};

enum class Edge {
    ALL,      // a line all round, also where the part lies on others
    OUTSIDE,  // a line only against the empty ground: the part grows out of the body
    NONE,
};

// One part of a body in one ramp. Whole coordinates are the middles of pixels; a ball of radius 3 is 7 pixels wide.
class Clay {
public:
    explicit Clay(const Ramp& ramp) : Clay(ramp, ramp[0]) {}
    Clay(const Ramp& ramp, Colour line) : ramp_(ramp), line_(line) { steps_.fill(EMPTY); }

    Clay& ball(double x, double y, double radius_x, double radius_y);
    Clay& ball(double x, double y, double radius) { return ball(x, y, radius, radius); }
    Clay& limb(const std::vector<Joint>& joints);
    Clay& flat(const std::vector<Point>& corners, int rim = 1);  // wings, capes, blades: lit along their edges
    Clay& cut_below(int y);                                      // takes away everything under row y
    Clay& dim(int steps = 1);                                    // for what is farther away or in shadow

    void onto(Canvas& cell, Edge edge = Edge::ALL) const;

private:
    static constexpr signed char EMPTY = -1;
    static constexpr std::size_t at(int x, int y) { return static_cast<std::size_t>(y * CELL + x); }
    bool filled(int x, int y) const { return x >= 0 && y >= 0 && x < CELL && y < CELL && steps_[at(x, y)] != EMPTY; }

    Ramp ramp_;
    Colour line_;
    std::array<signed char, CELL * CELL> steps_;
};

}  // namespace monsters
