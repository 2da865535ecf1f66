#include "world/draw/shadows.h"

#include <cmath>

namespace qm {
namespace {

constexpr double WIDTH = 0.92, LENGTH = 0.52; // of the figure
constexpr int UNDER_FEET = 3;                 // pixels that lie under the soles, so that nobody floats
constexpr Size SPOT{22, 8};
constexpr Rgb COLOUR{18, 22, 30};

} // namespace

void draw_ground_shadow(Canvas& canvas, const Image& figure, Point feet, Point ground, double zoom) {
    const auto enlarged = [zoom](double pixels) { return static_cast<int>(std::lround(pixels * zoom)); };
    const int below_feet = figure.height() - feet.y;
    const Rect outline{ground.x - enlarged(feet.x * WIDTH), ground.y - enlarged(below_feet * LENGTH + UNDER_FEET),
                       enlarged(figure.width() * WIDTH), enlarged(figure.height() * LENGTH)};
    canvas.draw(figure, outline, {.alpha = 58, .flip_y = true, .tint = COLOUR, .silhouette = true});

    const Size spot{enlarged(SPOT.w), enlarged(SPOT.h)};
    canvas.fill_ellipse({ground.x - spot.w / 2, ground.y - enlarged(UNDER_FEET) - spot.h / 4, spot.w, spot.h},
                        Rgba(COLOUR, 110));
}

} // namespace qm
