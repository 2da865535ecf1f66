#include "world/draw/shadows.h"

#include <cmath>

#include "engine/software/software_canvas.h"

namespace qm {
namespace {

constexpr double WIDTH = 0.92, LENGTH = 0.52; // of the figure
constexpr int UNDER_FEET = 3;                 // pixels that lie under the soles, so that nobody floats
constexpr Size SPOT{22, 8};
constexpr Rgb COLOUR{18, 22, 30};

} // namespace

void draw_ground_shadow(Canvas& canvas, const Image& figure, Point feet, Point ground, double zoom) {
    if (!figure) return;
    const auto enlarged = [zoom](double pixels) { return static_cast<int>(std::lround(pixels * zoom)); };
    const Size size{enlarged(figure.width() * WIDTH), enlarged(figure.height() * LENGTH)};
    // Where the feet are in the shadow, which lies upside down.
    const Point soles{enlarged(feet.x * WIDTH), enlarged((figure.height() - feet.y) * LENGTH + UNDER_FEET)};

    const PictureKey key{"ground shadow",
                         {static_cast<int>(figure.id()), static_cast<int>(figure.id() >> 32), feet.x, feet.y, size.w}};
    const Image shadow = canvas.kept(key, [&] {
        SoftwareCanvas layer(size);
        layer.draw(figure, Rect{0, 0, size.w, size.h},
                   {.alpha = 88, .flip_y = true, .tint = COLOUR, .silhouette = true});
        // It fades towards the head, which would otherwise look like a thing of its own behind the thin legs.
        for (int y = soles.y; y < size.h; ++y) {
            const int left = 255 - 215 * (y - soles.y) / (size.h - soles.y);
            layer.fill({0, y, size.w, 1}, {255, 255, 255, static_cast<std::uint8_t>(left)}, Blend::multiply_rgba);
        }
        const Size spot{enlarged(SPOT.w), enlarged(SPOT.h)};
        layer.fill_ellipse({soles.x - spot.w / 2, soles.y - enlarged(UNDER_FEET) - spot.h / 4, spot.w, spot.h},
                           Rgba(COLOUR, 110));
        return layer.take();
    });
    canvas.draw(shadow, ground - soles);
}

} // namespace qm
