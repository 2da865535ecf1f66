#include "battle_view/soft_panel.h"

#include <algorithm>

#include "battle_view/work_surface.h"
#include "ui/glass.h"

namespace qm::battle_view {
namespace {

struct Style {
    float radius;
    Rgba base, top, edge, accent;
};
// clang-format off
constexpr Style STYLES[] = {
    /* ribbon   */ { 9, {8, 14, 26, 104}, {70, 124, 192, 86}, {102, 142, 198, 122}, {186, 226, 255, 120}},
    /* rail     */ {12, {7, 13, 24, 142}, {68, 118, 182, 82}, {112, 148, 204, 152}, {176, 220, 255, 124}},
    /* commands */ {10, {9, 12, 18, 178}, {66, 112, 176, 88}, {118, 152, 206, 160}, {178, 221, 255, 132}},
    /* hint     */ { 8, {8, 14, 28, 138}, {80, 118, 176, 72}, {235, 108, 102, 142}, {255, 190, 170, 120}},
};
// clang-format on
constexpr Rgba INNER_RIM{235, 245, 255, 18}, GLEAM{230, 244, 255, 150};
constexpr float HIGHLIGHT_RADIUS = 6;

WorkSurface::Shape filled(Rect rect, float radius) {
    return [=](Canvas& stencil) { stencil.fill_round(rect, WHITE, radius); };
}

WorkSurface::Shape outline(Rect rect, float radius) {
    return [=](Canvas& stencil) { stencil.frame(rect, WHITE, 1, radius); };
}

// With `by` from 0 to 1, a colour goes from itself to half as bright and transparent.
Rgba faded(Rgba colour, double by) {
    const auto channel = [by](int value) { return int(value + (value / 2 - value) * by); };
    return {channel(colour.r), channel(colour.g), channel(colour.b), int(colour.a * (1 - by))};
}

Image make_panel(Size size, const Style& style) {
    const Rect all{0, 0, size.w, size.h};
    WorkSurface panel(size);
    for (int y = 0; y < size.h; ++y) panel.line(y, 0, size.w - 1, style.base);
    for (int y = 0; y <= size.h - 3; ++y) {
        const Rgba tint = faded(style.top, double(y) / std::max(1, size.h - 3));
        if (tint.a > 0) panel.line(y + 1, 1, size.w - 2, tint);
    }
    const int shaded = std::max(6, int(size.h * 0.35));
    for (int y = 0; y < shaded; ++y) {
        panel.shade(size.h - shaded - 1 + y, 1, size.w - 2, {0, 0, 0, 66 * y / (shaded - 1)});
    }
    panel.stamp(INNER_RIM, outline(all.inset(2), style.radius - 2));
    panel.stamp(style.edge, outline(all, style.radius));
    panel.line(1, 8, std::max(8, size.w - 9), style.accent);
    panel.cut_to(filled(all, style.radius));
    return panel.take();
}

Image make_highlight(Size size) {
    const Rect all{0, 0, size.w, size.h};
    WorkSurface bar(size);
    for (int y = 0; y < size.h; ++y) {
        bar.line(y, 0, size.w - 1, {menu::ACCENT, 46});
        const int alpha = int(92 * (1 - double(y) / (size.h - 1)));
        if (alpha > 0) bar.line(y, 1, size.w - 2, {menu::ACCENT, alpha});
    }
    bar.line(1, 8, std::max(8, size.w - 9), GLEAM);
    bar.stamp({menu::ACCENT, 170}, filled({0, 1, 3, size.h - 2}, 2));
    bar.stamp({menu::ACCENT, 138}, outline(all, HIGHLIGHT_RADIUS));
    bar.cut_to(filled(all, HIGHLIGHT_RADIUS));
    return bar.take();
}

} // namespace

void draw_soft_panel(Canvas& canvas, const Rect& panel, PanelStyle style) {
    const PictureKey key{"soft panel", {panel.w, panel.h, int(style)}};
    canvas.draw(canvas.kept(key, [&] { return make_panel(panel.size(), STYLES[int(style)]); }), panel.at());
}

void draw_choice_highlight(Canvas& canvas, const Rect& bar) {
    const Size size{std::max(6, bar.w), std::max(6, bar.h)};
    canvas.draw(canvas.kept({"choice highlight", {size.w, size.h}}, [size] { return make_highlight(size); }), bar.at());
}

} // namespace qm::battle_view
