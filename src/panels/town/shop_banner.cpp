/*
 * Paints a golden band with rounded corners and sets light moving over it. The shape and the gold
 * are painted once for a size and kept by the canvas; the gold is cut to the shape, and so is the
 * sweep. The movement follows from the time passed in, so nothing about it is remembered between
 * frames.
 */
#include "panels/town/shop_banner.h"

#include "base/random.h"
#include "engine/image_edit.h"
#include "engine/software/software_canvas.h"

namespace qm {
namespace {

constexpr std::chrono::milliseconds SWEEP_EVERY{6700}, SWEEP_TAKES{700}, SPARKLES_STAY{90};
constexpr int SPARKLES = 12;
constexpr float RADIUS = 10;

Image paint_shape(Size size) {
    SoftwareCanvas shape(size);
    shape.fill_round(shape.area(), WHITE, RADIUS);
    return shape.take();
}

Image paint_gold(const Image& shape) {
    SoftwareCanvas gold(shape.size());
    for (int y = 0, last = shape.height() - 1; y <= last; ++y) {
        gold.fill({0, y, shape.width(), 1}, {255, 210 - 30 * y / last, 135 - 40 * y / last, 210});
    }
    return masked(gold.take(), shape);
}

void draw_sweep(Canvas& canvas, const Rect& place, const Image& shape, float progress) {
    const auto width = float(std::max(90, place.w * 38 / 100)), slant = float(std::max(18, place.h * 7 / 10));
    // At progress 0 the light's rightmost corner is at 0, at 1 its leftmost is at place.w, so it
    // enters and leaves unseen. For a place of 400 by 40, width is 152 and slant 28, and left runs
    // from -180 to 400.
    const float left = progress * (float(place.w) + width + slant) - (width + slant), bottom = float(place.h);
    const PointF corners[] = {{left, 0}, {left + width, 0}, {left + width + slant, bottom}, {left + slant, bottom}};
    // Multiplying by the shape has to happen on a layer of its own, or it would also change the
    // band already drawn.
    canvas.draw_layer(place.size(), place, {}, [&](Canvas& layer) {
        layer.fill_polygon(corners, WHITE);
        layer.draw(shape, Point{}, {.blend = Blend::multiply_rgba});
    });
}

void draw_sparkles(Canvas& canvas, const Rect& place, Random random) {
    constexpr Rgba RAY{255, 255, 255, 220};
    for (int i = 0; i < SPARKLES; ++i) {
        const Point at{place.x + int(random.whole(6, place.w - 8)), place.y + int(random.whole(4, place.h - 6))};
        canvas.fill(centred({5, 1}, at), RAY);
        canvas.fill(centred({1, 5}, at), RAY);
        canvas.fill_circle({float(at.x) + 0.5f, float(at.y) + 0.5f}, 1.2f, WHITE);
    }
}

} // namespace

void draw_shop_banner(Canvas& canvas, const Rect& place, Tick now) {
    const Image shape = canvas.kept({"banner's shape", {place.w, place.h}}, [&] { return paint_shape(place.size()); });
    canvas.draw(canvas.kept({"banner's gold", {place.w, place.h}}, [&] { return paint_gold(shape); }), place.at());
    const auto time = std::chrono::duration_cast<std::chrono::milliseconds>(now.time_since_epoch());
    if (const auto phase = time % SWEEP_EVERY; phase < SWEEP_TAKES) {
        draw_sweep(canvas, place, shape, float(phase.count()) / float(SWEEP_TAKES.count()));
    }
    // The seed changes each 90 ms, so the sparkles stay put for that long and then jump.
    draw_sparkles(canvas, place, Random(std::uint64_t(time / SPARKLES_STAY)));
    canvas.frame(place, {255, 255, 255, 210}, 1, RADIUS);
}

} // namespace qm
