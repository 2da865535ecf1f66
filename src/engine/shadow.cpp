#include "engine/shadow.h"

#include <cmath>

namespace qm {

Rect draw_shadow(Canvas& canvas, const Image& caster, Point at, const ShadowOptions& options) {
    if (!caster) return {at.x, at.y, 0, 0};
    const auto side = [](int length, float scale) { return std::max(1.0f, float(length) * std::max(0.05f, scale)); };
    const auto whole = [](float value) { return int(std::lround(value)); };
    const float width = side(caster.width(), options.scale.x), height = side(caster.height(), options.scale.y);
    const Rect place{whole(float(at.x) + options.offset.x + (float(caster.width()) - width) / 2),
                     whole(float(at.y) + options.offset.y + float(caster.height()) - height), whole(width),
                     whole(height)};
    canvas.draw(
        caster, place,
        {.alpha = options.colour.a, .flip_y = options.upside_down, .tint = options.colour.rgb(), .silhouette = true});
    return place;
}

} // namespace qm
