#include "ui/glass.h"

#include <algorithm>
#include <cmath>

#include "engine/software/software_canvas.h"

namespace qm {

namespace {

constexpr int SHADOW_REACH = 4; // beyond the panel's right and bottom edge

Image build_glass(Size size, const GlassOptions& options) {
    const int more = options.shadow ? SHADOW_REACH : 0;
    SoftwareCanvas glass({size.w + more, size.h + more});
    const Rect panel{0, 0, size.w, size.h};
    if (options.shadow) {
        glass.fill_round(panel.moved(2, 2), {0, 0, 0, 32}, 12);
        glass.fill_round(panel.moved(3, 3), {0, 0, 0, 20}, 12);
        glass.fill_round(panel.moved(4, 4), {0, 0, 0, 10}, 12);
    }
    glass.fill_round(panel, {16, 48, 160, 240}, 12);
    glass.fill_round(panel, {0, 0, 0, 200}, 12);

    const int rows = std::clamp(options.header, 0, size.h) - 7;
    for (int i = 0; i < rows; ++i) {
        const double down = rows > 1 ? double(i) / (rows - 1) : 0;
        const int alpha = int(90 * std::pow(1 - down, 1.35));
        glass.fill({9, 6 + i, std::max(1, size.w - 18), 1}, {255, 255, 255, alpha});
    }
    glass.frame(panel.inset(3), {255, 255, 255, 190}, 2, 12);
    glass.frame(panel.inset(1), {255, 255, 255, 35}, 1, 14);
    return glass.take();
}

} // namespace

void draw_glass_panel(Canvas& canvas, const Rect& panel, const GlassOptions& options) {
    if (panel.empty()) return;
    const PictureKey key{"glass panel", {panel.w, panel.h, options.header, options.shadow}};
    canvas.draw(canvas.kept(key, [&] { return build_glass(panel.size(), options); }), panel.at());
    if (options.line) canvas.fill({panel.x + 6, panel.y + options.header, panel.w - 12, 1}, WHITE);
}

void draw_panel_veil(Canvas& canvas, const Rect& panel, int inset, float radius, Rgba colour) {
    canvas.fill_round(panel.inset(inset), colour, radius);
}

void draw_pill(Canvas& canvas, const Rect& pill, const PillOptions& options) {
    canvas.fill_round(pill, Rgba(options.accent, options.fill), options.radius);
    canvas.frame(pill, Rgba(options.accent, options.border), 1, options.radius);
}

} // namespace qm
