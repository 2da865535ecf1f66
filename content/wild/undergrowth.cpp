// Mushrooms and windfalls.
#include <algorithm>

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
