#include "brushes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <string>

namespace scenes {

namespace {

int root(int value) {
    int guess = 0;
    for (int bit = 1 << 15; bit; bit >>= 1)
        if ((guess + bit) * (guess + bit) <= value) guess += bit;
    return guess;
}

int chance_at(int seed, int x, int y) {
    std::uint32_t mixed = static_cast<std::uint32_t>(seed) * 0x9e3779b1u + static_cast<std::uint32_t>(x) * 0x85ebca6bu +
                          static_cast<std::uint32_t>(y) * 0xc2b2ae35u;
    mixed = (mixed ^ (mixed >> 15)) * 0x2c1b3c6du;
    mixed = (mixed ^ (mixed >> 12)) * 0x297a2d39u;
    return static_cast<int>((mixed ^ (mixed >> 15)) & 255);
}

int floor_div(int value, int by) { return value >= 0 ? value / by : -((by - 1 - value) / by); }

// 0 to 256, flat at both ends.
int eased(int part, int whole) {
    const int t = part * 256 / whole;
    return t * t * (768 - 2 * t) / (256 * 256);
}

int between(int a, int b, int weight) { return a + (b - a) * weight / 256; }

}  // namespace

int drift(int seed, int x, int y, int cell_across, int cell_down) {
    const int column = floor_div(x, cell_across), row = floor_div(y, cell_down);
    const int across = eased(x - column * cell_across, cell_across), down = eased(y - row * cell_down, cell_down);
    return between(between(chance_at(seed, column, row), chance_at(seed, column + 1, row), across),
                   between(chance_at(seed, column, row + 1), chance_at(seed, column + 1, row + 1), across), down);
}

int drift(int seed, int x, int cell) { return drift(seed, x, 0, cell, 1); }

int light_on(const Ball& ball, int x, int y) {
    const int right = (x - ball.x) * 256 / ball.across, down = (y - ball.y) * 256 / ball.down;
    const int flat = right * right + down * down;
    if (flat >= 256 * 256) return NOT_ON_BALL;
    return std::clamp((-right * 120 - down * 170 + root(256 * 256 - flat) * 140) / 250, -255, 255);
}

void sky(Canvas& canvas, int top, const std::vector<Band>& bands, int dithered_rows) {
    // The 2 x 2 order in which a band gives way to the next: a quarter, a half, three quarters of its pixels.
    constexpr int ORDER[2][2] = {{0, 2}, {3, 1}};
    int y = top;
    for (std::size_t i = 0; i < bands.size(); ++i)
        for (int row = 0; row < bands[i].rows; ++row, ++y) {
            const int left = bands[i].rows - row;
            const int share =
                i + 1 < bands.size() && left <= dithered_rows ? 1 + (dithered_rows - left) * 3 / dithered_rows : 0;
            for (int x = 0; x < canvas.width(); ++x)
                canvas.set(x, y, ORDER[y & 1][x & 1] < share ? bands[i + 1].colour : bands[i].colour);
        }
}

std::vector<Ball> cumulus(std::string_view name, int x, int floor, int width, int height) {
    Dice dice(name);
    std::vector<Ball> puffs;
    const auto sprout = [&](const auto& again, Ball parent) -> void {
        puffs.push_back(parent);
        if (parent.down < 11) return;
        // Smaller heads grow out of the upper rim, as on a cauliflower.
        constexpr Point RIM[] = {{-95, -20}, {-74, -64}, {-30, -88}, {28, -84},
                                 {74, -50},  {92, -4},   {-30, -30}, {30, -20}};
        for (const Point at : RIM) {
            const int size = parent.down * dice.between(34, 56) / 100;
            again(again,
                  {parent.x + at.x * parent.across / 110, parent.y + at.y * parent.down / 110, size * 6 / 5, size});
        }
    };
    const int heaps = 3 + width / std::max(24, height), pace = (width - height / 2) / (heaps - 1);
    for (int i = 0; i < heaps; ++i) {
        const int along = i * 256 / (heaps - 1) - 128;  // -128 .. 128 from end to end
        const int rise = (170 * 170 - along * along) * 100 / (170 * 170);
        const int tall = height * rise * rise / 10000 * dice.between(60, 100) / 100;
        const int size = std::max(4, tall * 45 / 100);
        // Low heaps are drawn out sideways, so that the cloud does not fall into beads at its ends.
        const int across = std::max(size * 5 / 4, pace * 7 / 10);
        sprout(sprout,
               {x + along * (width - height / 2) / 256, floor - std::max(0, tall - size * 3 / 2), across, size});
    }
    return puffs;
}

void cloud(Canvas& canvas, const std::vector<Ball>& puffs, int floor, const Tones& tones) {
    int top = floor;
    for (const Ball& puff : puffs) top = std::min(top, puff.y - puff.down);
    const int steps = static_cast<int>(tones.size());
    for (const Ball& puff : puffs)
        for (int y = puff.y - puff.down; y <= std::min(floor, puff.y + puff.down); ++y)
            for (int x = puff.x - puff.across; x <= puff.x + puff.across; ++x) {
                const int own = light_on(puff, x, y);
                if (own == NOT_ON_BALL) continue;
                const int height = 255 * (floor - y) / std::max(1, floor - top);
                const int light = own * 5 / 10 + height * 6 / 10 + 30;
                canvas.set(x, y, tones[std::clamp(light * steps / 256, 0, steps - 1)]);
            }
}

std::vector<int> skyline(const std::vector<Point>& points, int width) {
    std::vector<int> line(width, points.back().y);
    for (std::size_t i = 0; i + 1 < points.size(); ++i)
        for (int x = std::max(0, points[i].x); x < std::min(width, points[i + 1].x); ++x)
            line[x] = between(points[i].y, points[i + 1].y, eased(x - points[i].x, points[i + 1].x - points[i].x));
    return line;
}

void below_line(Canvas& canvas, const std::vector<int>& line, int bottom, Colour colour) {
    for (int x = 0; x < static_cast<int>(line.size()); ++x) canvas.rect(x, line[x], 1, bottom - line[x], colour);
}

void mountain(Canvas& canvas, const Peak& peak, int base, const Tones& rock, const Tones& snow) {
    const int height = base - peak.top.y, seed = peak.top.x * 7 + peak.top.y;
    const auto jag = [&](int salt, int t, int reach) {
        return (drift(seed + salt, t, 11) - 128) * reach / 128 + (drift(seed + salt + 1, t, 4) - 128) * reach / 320;
    };
    for (int t = 0; t < height; ++t) {
        const int grown = std::min(8, t);
        const int ridge = peak.top.x + (peak.right - peak.left) * t / height / 5 + jag(0, t, std::min(t / 3, 9));
        const int left = peak.top.x - peak.left * t / height - 1 + jag(3, t, grown / 2);
        const int right = peak.top.x + peak.right * t / height + 1 + jag(5, t, grown / 2);
        for (int x = left; x <= right; ++x) {
            const bool lit = x < ridge;
            const int across =
                lit ? (ridge - x) * 256 / std::max(1, ridge - left) : (x - ridge) * 256 / std::max(1, right - ridge);
            // Spurs run down from the top like spokes; the further down, the wider the valleys between them.
            const int spoke = (across * 3 + jag(7, t, 60) + 256) % 256;
            const bool valley = spoke < 30 + 110 * t / height && t > 4 && across > 40;
            const int tone = lit ? (valley ? 1 : 2) : (valley ? 1 : 0);
            const int snow_ends =
                peak.snow + jag(9, across / 9 + (lit ? 40 : 0), peak.snow / 2) - (valley ? peak.snow / 4 : 0);
            canvas.set(x, peak.top.y + t, t < snow_ends ? snow[tone] : rock[tone]);
        }
    }
}

void ground(Canvas& canvas, const Ground& look) {
    const int steps = static_cast<int>(look.tones.size()), seed = look.seed, middle = canvas.width() / 2;
    for (int y = look.top; y < canvas.height(); ++y)
        for (int x = 0; x < canvas.width(); ++x) {
            const int near = y - look.horizon + 4;
            // A pixel shows the patch that a blade below it grows from; that gives each patch its fringe.
            const int deep =
                near + chance_at(seed, x, 7) * (look.blades + 1) * near / (256 * (canvas.height() - look.horizon));
            const int away = 26000 / deep;
            int across = (x - middle) * 220 / deep;
            if (!look.way.tones.empty()) {
                const int bend = (drift(look.way.seed, away, 330) - 128) * 5 / 8 + look.way.aim;
                const int width = look.way.width + (drift(look.way.seed + 1, away, 40) - 128) / 24;
                const int off = across - bend;
                if (std::abs(off) < width) {
                    const bool rut = std::abs(std::abs(off) - width * 9 / 20) < width / 9;
                    const bool worn = drift(look.way.seed + 2, across, away, 12, 30) > 178;
                    canvas.set(x, y, look.way.tones[off < -width * 8 / 10 ? 0 : rut || worn ? 1 : 2]);
                    continue;
                }
            }
            across += (drift(seed + 2, across, away, 50, 50) - 128) / 3;
            const int fine = near > 34 ? drift(seed + 1, across, away, 36, 44) : 128;
            const int off_stage = std::abs(x - middle) * 2 / 5 + std::abs(y - 166) * (y > 166 ? 14 : 4) / 10;
            const int value =
                (drift(seed, across, away, 120, 110) * 5 + fine * 2) / 7 + 34 - off_stage * 3 * look.dusk / 500;
            canvas.set(x, y, look.tones[std::clamp((value - 60) * steps / 140, 0, steps - 1)]);
        }
}

void ground(Canvas& canvas, const Look& look, Ground summer) {
    if (look.winter) {
        const Ramp& snow = look.turf;
        summer.tones = {snow[2], snow[2], snow[3], snow[3], snow[3], snow[3]};
        summer.blades = 0;
    }
    ground(canvas, summer);
}

void slabs(Canvas& canvas, int horizon, int seed, const Tones& tones) {
    constexpr int SIDE = 150;  // of a slab, on the ground
    const Canvas before = canvas;
    // How much nearer the second nearest slab's middle is than the nearest one's: little along a joint.
    const auto from_joint = [&](int across, int away) {
        const int column = (across + 100 * SIDE) / SIDE, row = away / SIDE;
        int first = 1 << 30, second = 1 << 30;
        for (int i = 0; i < 9; ++i) {
            const int c = column + i % 3 - 1, r = row + i / 3 - 1;
            const int x = (c - 100) * SIDE + 20 + chance_at(seed, c, r) * (SIDE - 40) / 256,
                      y = r * SIDE + 20 + chance_at(seed + 1, c, r) * (SIDE - 40) / 256;
            const int apart = static_cast<int>(std::sqrt((across - x) * (across - x) + (away - y) * (away - y)));
            second = std::min(second, std::max(first, apart)), first = std::min(first, apart);
        }
        return second - first;
    };
    const auto joint = [&](int x, int y) {
        const int near = y - horizon + 4, away = 60000 / near, across = (x - canvas.width() / 2) * 520 / near;
        const int edge = drift(seed + 4, x, 26) / 9;
        return near > 30 && !among_fighters(x, y - edge) && !among_fighters(x - edge, y) &&
               !among_fighters(x + edge, y) && drift(seed + 3, x, y, 44, 22) > 96 &&
               from_joint(across, away) * near < 1100;
    };
    for (int y = horizon + 30; y < canvas.height(); ++y)
        for (int x = 0; x < canvas.width(); ++x) {
            const auto tone = std::find(tones.begin(), tones.end(), before.get(x, y));
            if (tone == tones.end()) continue;
            if (joint(x, y)) canvas.set(x, y, *(tone == tones.begin() ? tone : tone - 1));
            else if (joint(x, y - 1) && tone + 1 != tones.end()) canvas.set(x, y, *(tone + 1));
        }
}

void shade(Canvas& canvas, const Ball& where, const Ramp& ramp, int blades) {
    for (int y = where.y - where.down - 6; y <= where.y + where.down; ++y)
        for (int x = where.x - where.across; x <= where.x + where.across; ++x) {
            const int blade = chance_at(where.x, x, 3) * blades / 256;
            if (light_on(where, x, y + blade) == NOT_ON_BALL) continue;
            const Colour colour = canvas.get(x, y);
            for (int step = 1; step < 5; ++step)
                if (ramp[step] == colour) canvas.set(x, y, ramp[step - 1]);
        }
}

void shade(Canvas& canvas, const Ball& where, const Look& look) {
    shade(canvas, where, look.turf, look.winter ? 0 : 6);
}

void sunbeam(Canvas& canvas, const std::vector<Point>& corners, const std::vector<Ramp>& ramps) {
    Canvas beam(canvas.width(), canvas.height());
    beam.polygon(corners, INK);
    for (int y = 0; y < canvas.height(); ++y)
        for (int x = y & 1; x < canvas.width(); x += 2) {
            if (beam.get(x, y).a == 0) continue;
            for (const Ramp& ramp : ramps)
                if (const auto step = std::find(ramp.begin(), ramp.end() - 1, canvas.get(x, y));
                    step != ramp.end() - 1) {
                    canvas.set(x, y, *(step + 1));
                    break;
                }
        }
}

void boulder(Canvas& canvas, Point foot, int width, int height, const Tones& tones) {
    Dice dice("boulder" + std::to_string(foot.x * 1000 + foot.y));
    // A few corners around the upper half; the stone sinks into the ground a little.
    constexpr Point ROUND[] = {{-100, 0}, {-97, 38}, {-72, 74}, {-34, 96}, {12, 100}, {52, 84}, {84, 52}, {100, 0}};
    std::vector<Point> outline;
    for (const Point at : ROUND) {
        const int size = at.y ? dice.between(84, 104) : 100;
        outline.push_back(foot + Point{width * at.x * size / 20000, -height * at.y * size / 10000});
    }
    for (const int at : {60, 0, -60})
        outline.push_back(foot + Point{width * at / 200, width * (100 - std::abs(at) / 2) / 1500});
    Canvas shape(canvas.width(), canvas.height());
    shape.polygon(outline, INK);

    const Ball ball{foot.x, foot.y - height / 3, width * 6 / 10, height * 3 / 4};
    struct Face {
        Point middle;
        int tone;
    };
    std::vector<Face> faces;
    const int steps = static_cast<int>(tones.size()), pace = std::clamp(std::max(width, height) / 4, 4, 15);
    for (int y = foot.y - height; y <= foot.y + pace; y += pace)
        for (int x = foot.x - width / 2; x <= foot.x + width / 2 + pace; x += pace) {
            const Point middle{x + dice.between(-pace / 3, pace / 3), y + dice.between(-pace / 3, pace / 3)};
            const int light = light_on(ball, middle.x, middle.y);
            const int shown = light != NOT_ON_BALL ? light : middle.y < ball.y ? 90 : middle.x < foot.x ? 20 : -110;
            faces.push_back({middle, std::clamp((shown + 110 + dice.between(-34, 34)) * steps / 330, 0, steps - 1)});
        }
    const auto face_at = [&](int x, int y) {
        const auto distance = [&](const Face& face) {
            return (face.middle.x - x) * (face.middle.x - x) * 3 / 2 + (face.middle.y - y) * (face.middle.y - y);
        };
        return std::min_element(faces.begin(), faces.end(),
                                [&](const Face& a, const Face& b) { return distance(a) < distance(b); }) -
               faces.begin();
    };
    for (int y = foot.y - height * 11 / 10; y <= foot.y + width / 12; ++y)
        for (int x = foot.x - width * 6 / 10; x <= foot.x + width * 6 / 10; ++x) {
            if (shape.get(x, y).a == 0) continue;
            const auto face = face_at(x, y);
            const auto other = face_at(x, y + 1) != face ? face_at(x, y + 1) : face_at(x + 1, y);
            // Some of the joints between the faces are open cracks.
            const bool crack = width > 30 && face != other && (face * 5 + other * 3) % 4 < 2;
            canvas.set(x, y, tones[std::max(0, faces[face].tone - crack)]);
        }
}

void stones(Canvas& canvas, std::string_view name, int horizon, int count, const Tones& tones) {
    Dice dice(name);
    for (int i = 0; i < count; ++i) {
        const int y = horizon + 20 + (canvas.height() - horizon - 30) * i / count, x = dice.below(canvas.width());
        if (among_fighters(x, y)) continue;
        const int size = 2 + (y - horizon) / dice.between(14, 34);
        if (size < 6) {
            canvas.rect(x - size / 2, y - 1, size, 2, tones[0]);
            canvas.rect(x - size / 2, y - 2, size - 1, 1, tones[2]);
        } else {
            boulder(canvas, {x, y}, size * 3 / 2, size, tones);
        }
    }
}

void snowed(Canvas& canvas, const Look& look, int depth, const std::function<void(Canvas&)>& paint) {
    if (!look.winter) return paint(canvas);
    Canvas thing(canvas.width(), canvas.height());
    paint(thing);
    town::snow_cap(thing, depth);
    canvas.draw(thing, 0, 0);
}

void mirror(Canvas& canvas, int shore, int bottom) {
    for (int y = shore; y < bottom; ++y) {
        const int ripple = (drift(shore, y, 2) - 128) * (y - shore + 2) / 160;
        for (int x = 0; x < canvas.width(); ++x)
            canvas.set(x, y,
                       canvas.get(std::clamp(x + ripple, 0, canvas.width() - 1), 2 * shore - 1 - y - (y - shore) / 2));
    }
}

}  // namespace scenes
