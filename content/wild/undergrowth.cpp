// Mushrooms and windfalls.
#include <algorithm>

#include "town/edges.h"
#include "wild/painters.h"

namespace wild {

using namespace paint;

namespace {

// A cap on a stem; (x, y) is the cap's upper left corner.
struct Mushroom {
    int x, y, w, h, stem;  // `stem` is its height below the cap
};

void mushroom(Canvas& canvas, const Mushroom& m, const Ramp& cap, const Ramp& flesh, bool dots, bool snowy) {
    const int middle = m.x + m.w / 2, wide = m.w / 4 + 1, foot = m.y + m.h + m.stem;
    canvas.ellipse(m.x, foot - 3, m.w + 3, 5, town::SHADE);
    Canvas body(canvas.width(), canvas.height());
    body.rect(middle - wide / 2 - 1, m.y + m.h / 2, wide + 1, foot - m.y - m.h / 2, flesh[3]);
    body.rect(middle + wide / 2 - 1, m.y + m.h / 2, 2, foot - m.y - m.h / 2, flesh[1]);
    body.rect(middle - wide / 2 - 2, foot - 2, wide + 3, 2, flesh[2]);
    body.outline(flesh[0]);
    canvas.draw(body, 0, 0);

    Canvas head(canvas.width(), canvas.height());
    head.ellipse(m.x, m.y, m.w, m.h * 2 - m.h / 2, cap[1]);
    head.rect(m.x, m.y + m.h, m.w, m.h, CLEAR);
    head.ellipse(m.x, m.y + m.h - 3, m.w, 5, cap[1]);
    for (int y = m.y; y < m.y + m.h - 1; ++y)
        for (int x = m.x; x < m.x + m.w * 3 / 4; ++x)
            if (head.get(x, y).a) head.set(x, y, cap[2]);
    head.ellipse(m.x + m.w / 6, m.y + 1, m.w / 2, m.h / 2, cap[3]);
    if (m.w > 10) head.rect(m.x + m.w / 4, m.y + 2, m.w / 5, 1, cap[4]);
    if (dots && m.w > 10)
        for (const Point& dot : {Point{20, 45}, Point{50, 20}, Point{72, 55}, Point{45, 70}})
            head.ellipse(m.x + m.w * dot.x / 100 - 1, m.y + m.h * dot.y / 100, m.w / 7 + 1, m.w / 9 + 1, SNOW[3]);
    if (dots && m.w <= 10) head.rect(m.x + 2, m.y + 1, 2, 1, SNOW[3]), head.rect(m.x + m.w - 4, m.y + 2, 2, 1, SNOW[3]);
    if (snowy) town::snow_cap(head, m.w > 10 ? 3 : 1);
    head.outline(cap[0]);
    canvas.draw(head, 0, 0);
}

// Their light is cold and never goes out.
const Ramp GLOW{WATER[0], WATER[1], WATER[3], WATER[4], SNOW[4]};

}  // namespace

Canvas toadstool(const Look& look) {
    Canvas cell(32, 48);
    mushroom(cell, {3, 8, 26, 17, 17}, ROOF, SAND, true, look.winter);
    mushroom(cell, {1, 32, 9, 6, 5}, ROOF, SAND, true, look.winter);
    return cell;
}

Canvas toadstools(const Look& look) {
    Canvas cell(32, 32);
    mushroom(cell, {13, 3, 16, 11, 11}, ROOF, SAND, true, look.winter);
    mushroom(cell, {2, 12, 13, 9, 8}, ROOF, SAND, true, look.winter);
    mushroom(cell, {17, 20, 8, 5, 4}, ROOF, SAND, true, look.winter);
    return cell;
}

Canvas small_toadstools(const Look& look) {
    Canvas cell(16, 16);
    const Ramp cap = look.winter ? Ramp{ROOF[0], ROOF[1], ROOF[2], SNOW[3], SNOW[4]}
                                 : Ramp{ROOF[0], ROOF[1], ROOF[2], ROOF[3], SNOW[4]};
    cell.ellipse(7, 9, 9, 4, town::SHADE), cell.ellipse(1, 12, 8, 4, town::SHADE);
    town::sketch(cell, 6, 1, {"..0000...", ".033330..", "03433420.", "033334210", "024322210", ".0000000."}, cap);
    town::sketch(cell, 8, 7, {"0440", "0430", "0430", ".00."}, {SAND[0], SAND[1], SAND[2], SAND[3], SAND[4]});
    town::sketch(cell, 1, 7, {".0000.", "033420", "034210", ".0000."}, cap);
    town::sketch(cell, 2, 11, {"0430", "0430", ".00."}, {SAND[0], SAND[1], SAND[2], SAND[3], SAND[4]});
    return cell;
}

Canvas glowcaps(const Look&) {
    Canvas cell(16, 16);
    mushroom(cell, {6, 1, 7, 5, 5}, GLOW, SNOW, false, false);
    mushroom(cell, {1, 7, 6, 4, 3}, GLOW, SNOW, false, false);
    mushroom(cell, {10, 9, 5, 3, 2}, GLOW, SNOW, false, false);
    return cell;
}

Canvas tall_glowcaps(const Look&) {
    Canvas cell(32, 32);
    mushroom(cell, {4, 2, 14, 9, 17}, GLOW, SNOW, false, false);
    mushroom(cell, {17, 9, 12, 8, 11}, GLOW, SNOW, false, false);
    mushroom(cell, {10, 20, 8, 5, 5}, GLOW, SNOW, false, false);
    return cell;
}

Canvas apples(const Look& look) {
    Canvas cell(16, 16);
    for (const Point& apple : {Point{3, 4}, Point{10, 6}, Point{5, 11}}) {
        cell.rect(apple.x, apple.y + 3, 5, 1, town::SHADE);
        cell.rect(apple.x, apple.y, 4, 3, ROOF[look.winter ? 1 : 2]);
        cell.rect(apple.x, apple.y, 2, 1, look.winter ? SNOW[3] : ROOF[4]);
        cell.rect(apple.x + 2, apple.y - 1, 1, 1, WOOD[1]);
    }
    return cell;
}

// Undergrowth that lets nobody through. Every cell is a bush that leans into its neighbours; the two moods alternate
// like the fields of a chessboard, so that a bush meets the same neighbour everywhere.
Canvas thicket(const Look& look) {
    constexpr int SIDE = town::CELL;
    const Ramp leaves = look.winter ? Ramp{PINE[0], PINE[1], SNOW[0], SNOW[1], SNOW[3]}
                                    : Ramp{PINE[0], PINE[0], PINE[1], PINE[2], PINE[3]};
    Canvas all(16 * SIDE, 2 * SIDE);
    for (int mood = 0; mood < 2; ++mood)
        for (unsigned sides = 0; sides < 16; ++sides) {
            Canvas bushes(3 * SIDE, 3 * SIDE);
            const auto grows = [&](int x, int y) {
                return (y != 0 || sides & town::NORTH) && (x != 2 || sides & town::EAST) &&
                       (y != 2 || sides & town::SOUTH) && (x != 0 || sides & town::WEST);
            };
            for (int y = 0; y < 3; ++y)
                for (int x = 0; x < 3; ++x) {
                    if (!grows(x, y)) continue;
                    const int left = x * SIDE, top = y * SIDE;
                    // no ground shows between neighbours
                    if (grows(std::min(x + 1, 2), y)) bushes.rect(left + 8, top + 3, SIDE, 11, leaves[0]);
                    if (grows(x, std::min(y + 1, 2))) bushes.rect(left + 2, top + 8, 12, SIDE, leaves[0]);
                    const bool other = (x + y + mood) % 2;
                    Dice dice(other ? "bramble" : "hazel");
                    town::foliage(bushes, left - (other ? 0 : 1), top - (other ? 1 : 2), other ? 16 : 18,
                                  other ? 16 : 18, leaves, dice);
                }
            // Where two open sides meet, the bush is round, and its edges are ragged.
            constexpr int ROUND = 9;
            constexpr std::array<int, SIDE> RAGS{0, 1, 2, 1, 1, 0, 1, 2, 2, 1, 0, 0, 1, 2, 1, 0};
            const auto from_side = [&](unsigned near, unsigned far, int at) {
                const int before = sides & near ? ROUND : at, after = sides & far ? ROUND : SIDE - 1 - at;
                return std::min(before, after);
            };
            for (int y = 0; y < SIDE; ++y)
                for (int x = 0; x < SIDE; ++x) {
                    const int across = from_side(town::WEST, town::EAST, x), down = from_side(town::NORTH, town::SOUTH, y);
                    const int a = ROUND - across, b = ROUND - down;
                    if (across < RAGS[y] || down < RAGS[x] || (a > 0 && b > 0 && a * a + b * b > ROUND * ROUND))
                        bushes.set(SIDE + x, SIDE + y, CLEAR);
                }
            bushes.outline(leaves[0]);
            all.draw(bushes.part(SIDE, SIDE, SIDE, SIDE), static_cast<int>(sides) * SIDE, mood * SIDE);
        }
    return all;
}

Canvas dark_fern(const Look& look) {
    Canvas cell(16, 16);
    const Ramp leaf = look.winter ? Ramp{STONE[1], WOOD[2], WOOD[3], SNOW[2], SNOW[3]} : PINE;
    cell.ellipse(1, 9, 14, 6, leaf[0]);
    for (const Point& tip : {Point{0, 7}, Point{3, 3}, Point{8, 1}, Point{13, 4}, Point{15, 8}}) {
        cell.line({8, 13}, tip, leaf[0], 3), cell.line({8, 13}, tip, leaf[2], 2);
        cell.line({(8 + tip.x) / 2, (13 + tip.y) / 2 - 1}, {tip.x, tip.y}, leaf[tip.x < 9 ? 4 : 3]);
    }
    return cell;
}

}  // namespace wild
