// What all landscapes are painted with: skies, clouds, leaves, hills, rocks and ground in perspective. Everything is
// whole numbers, and light always falls from the upper left.
//
// A brush that takes a `Look` is told what a thing looks like in summer, and knows by itself what winter makes of it.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "town/brush.h"

namespace scenes {

using namespace paint;
using town::Look;  // the season's colours

using Tones = std::vector<Colour>;  // neighbouring steps of a surface, dark to light

struct Band {
    Colour colour;
    int rows;  // how far the band reaches down before the next one begins
};

struct Ball {
    int x, y, across, down;  // centre and half sizes
};

// Smooth chance between 0 and 255 that belongs to a place: neighbours are alike within a cell.
int drift(int seed, int x, int y, int cell_across, int cell_down);
int drift(int seed, int x, int cell);

// How brightly a round thing is lit at a place, -255 to 255; NOT_ON_BALL outside of it.
inline constexpr int NOT_ON_BALL = -1000;
int light_on(const Ball& ball, int x, int y);

// Where the fighters and their shadows stand; nothing that sticks out may be painted there.
constexpr bool among_fighters(int x, int y) { return x > 126 && x < 338 && y < 208; }

// Fills downwards from a row; the last rows of each band are dithered into the next.
void sky(Canvas& canvas, int top, const std::vector<Band>& bands, int dithered_rows = 12);

// A heap of round puffs, lit as one cloud, cut off flat at its lower edge.
void cloud(Canvas& canvas, const std::vector<Ball>& puffs, int floor, const Tones& tones);
std::vector<Ball> cumulus(std::string_view name, int x, int floor, int width, int height);

// Leaves in clumps: dark ones below, lit ones above, so that the light side has a clear leafy edge.
void leaves(Canvas& canvas, std::string_view name, const std::vector<Ball>& clumps, int leaf, const Tones& tones);

// A line of heights across the picture through the given points, rounded between them.
std::vector<int> skyline(const std::vector<Point>& points, int width);
void below_line(Canvas& canvas, const std::vector<int>& line, int bottom, Colour colour);

struct Peak {
    Point top;
    int left, right;  // how far the foot reaches to both sides
    int snow;         // rows of snow below the top
};
void mountain(Canvas& canvas, const Peak& peak, int base, const Tones& rock, const Tones& snow);

// A way that runs down from the horizon: where it leaves the picture's middle, how wide it is in the foreground.
struct Way {
    int seed = 0, aim = 0, width = 0;
    Tones tones{};  // shaded edge, middle, lit; empty for no way
};

// Ground that runs away to the horizon in patches of neighbouring tones, with a fringe of blades on each patch. It is
// lightest where the fighters stand and darker towards the edges.
struct Ground {
    int horizon, top, seed;
    int blades;  // length of the fringe in the foreground; 0 for bare ground
    Tones tones;
    Way way{};
    int dusk = 100;  // how strongly it darkens towards the edges, in percent
};
void ground(Canvas& canvas, const Ground& look);
void ground(Canvas& canvas, const Look& look, Ground summer);  // snow covers all but the way

// Joints between slabs of rock, on ground in these tones: a dark line and a lit edge in front of it. They run out here
// and there, and stay away from the fighters.
void slabs(Canvas& canvas, int horizon, int seed, const Tones& tones);

// Steps the ground's colours down inside of an oval: the shade below a tree or a rock. On grass its edge has a fringe.
void shade(Canvas& canvas, const Ball& where, const Ramp& ramp, int blades = 6);
void shade(Canvas& canvas, const Ball& where, const Look& look);  // on grass or snow

// Small round trees or bushes in a row from left to right: woods and hedges far away.
void grove(Canvas& canvas, std::string_view name, Point from, Point to, int size, const Tones& tones);

// A trunk that spreads into roots, its bark in long ridges; from dark to lit.
struct Trunk {
    int x, foot, top, width;
    int lean = 0;  // how far the top is moved sideways
};
void trunk(Canvas& canvas, const Trunk& tree, const Tones& bark);

// A conifer in tiers of hanging branches. With snow tones given, the snow lies on the upper side of each tier.
void pine(Canvas& canvas, Point foot, int height, const Tones& needles, const Tones& snow = {});

// Steps the ramps' colours up in every other pixel of a shape: light that falls through leaves, mist or a window.
void sunbeam(Canvas& canvas, const std::vector<Point>& corners, const std::vector<Ramp>& ramps);

// A boulder with flat faces, each in the light that falls on it.
void boulder(Canvas& canvas, Point foot, int width, int height, const Tones& tones);

// Stones lying about on open ground, larger the nearer they are; none where the fighters stand.
void stones(Canvas& canvas, std::string_view name, int horizon, int count, const Tones& tones);

// A limb that grows thinner from one end to the other, lit on its left side.
void limb(Canvas& canvas, Point from, int thick, Point to, int thin, const Tones& tones);

// One leaf of grass or reed that bends over sideways, and a bush of them that spreads from one foot.
void blade(Canvas& canvas, Point foot, int height, int lean, int width, Colour colour, Colour lit);
void tuft(Canvas& canvas, Point foot, int height, const Tones& blades, Dice& dice);
void blossom(Canvas& canvas, Point at, int size, Colour leaf, Colour heart);
void cattail(Canvas& canvas, Point foot, Point top);

// Grass in front of everything: tall in the corners, low in the middle, with blossoms on some of the stems. The first
// colour of the blossoms is their heart.
void verge(Canvas& canvas, std::string_view name, int tallest, const Tones& blades, const Tones& blossoms);
void verge(Canvas& canvas, const Look& look, std::string_view name, int tallest, const Tones& blades,
           const Tones& blossoms);

// Small plants on the open ground, larger the nearer they stand; none where the fighters are, and none on a road.
void scatter(Canvas& canvas, std::string_view name, int horizon, int count, const Tones& blades, const Tones& blossoms);
void scatter(Canvas& canvas, const Look& look, std::string_view name, int horizon, int count, const Tones& blades,
             const Tones& blossoms);

// Stone that has dripped for ages: hanging from the roof or growing from the floor.
void dripstone(Canvas& canvas, Point root, int length, int width, const Tones& tones, bool hanging);

// A wall of rock that follows a line; its edge and its ledges catch the light behind it.
void cave_wall(Canvas& canvas, const std::vector<int>& line, bool from_above, Colour body, Colour lit, int seed);

// Water that has dripped into a hollow and shines with what light there is.
void pool(Canvas& canvas, Point middle, int half_width, int half_height);

// Whatever `paint` adds to the picture, in winter with `depth` rows of snow on all that is seen from above.
void snowed(Canvas& canvas, const Look& look, int depth, const std::function<void(Canvas&)>& paint);

// Still water that mirrors what is already painted above its far shore.
void mirror(Canvas& canvas, int shore, int bottom);

}  // namespace scenes
