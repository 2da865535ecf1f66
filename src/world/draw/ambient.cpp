#include "world/draw/ambient.h"

#include <algorithm>
#include <cmath>

#include "world/draw/ambient_art.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

constexpr int CLOUD_ALPHA = 100, SHADOW_ALPHA = 100 * CLOUD_ALPHA / 255;
constexpr Size SHADOW_FALLS{4, 180};

struct Plume {
    double age;   // from 0 to 1
    int lot;      // makes it differ from the others
    PointF place; // from the corner of its chimney's tile
};

Plume plume_of(Point chimney, int number, double t, const Wind& wind, double tile) {
    const std::uint64_t seed = scatter(chimney);
    const int lot = int(seed * std::uint64_t(number + 5) % 37);
    const double age = std::fmod(0.18 * t + 0.0025 * double(seed % 101) + 0.18 * number + 0.004 * lot, 1);
    const auto wave = [&](double speed, double by_number, double by_lot) {
        return std::sin(speed * t + by_number * number + by_lot * lot);
    };
    const double bend = tile * std::pow(age, 1.25) * (0.65 + 0.35 * wave(1.7, 0.9, 0.11));
    const double eddy = tile * wave(2.4, 1.3, 0.17) * (0.02 + 0.02 * wind.gust) * (0.25 + 0.75 * age);
    const PointF along = wind.direction;
    const double blown_x = along.x * bend * (0.18 + 0.16 * wind.strength + 0.2 * wind.gust) - along.y * eddy;
    const double blown_y = along.y * bend * (0.04 + 0.05 * wind.strength + 0.06 * wind.gust) + along.x * eddy * 0.35;
    return {age,
            lot,
            {float(int(0.5 * tile + 6 * wave(2, 1.1, 0.05) + blown_x)),
             float(int(0.2 * tile - 2.6 * tile * age + 4 * number + lot % 6 + blown_y))}};
}

void draw_plume(const FrameContext& frame, const Plume& plume, Point middle) {
    const int size = int(frame.view.tile_size() * (0.55 + 0.35 * plume.age + 0.01 * (plume.lot % 5)));
    const auto alpha = std::uint8_t(230 * std::pow(1 - plume.age, 1.8));
    const int side = std::max(4, size);
    const std::vector<Image>& pictures =
        frame.art.smoke(frame.scene.sky.season() == "winter", side, frame.view.tile_size());
    if (pictures.empty()) {
        return frame.canvas.fill_circle({float(middle.x), float(middle.y)}, float(std::max(2, size)),
                                        {220, 220, 220, alpha});
    }
    const auto number = std::size_t(1.2 * double(pictures.size()) * plume.age + plume.lot) % pictures.size();
    frame.canvas.draw(pictures[number], centred({side, side}, middle), {.alpha = alpha});
}

} // namespace

void draw_smoke(const FrameContext& frame) {
    const Sky& sky = frame.scene.sky;
    const int plumes = sky.season() == "fall" ? 4 : 8, tile = frame.document().tile_size();
    const Rect nearby = frame.view.tiles().inset(-2, -3);
    for (const Point chimney : sky.spots().chimneys) {
        if (!nearby.contains(chimney)) continue;
        const PointF corner{float(chimney.x * tile), float(chimney.y * tile)};
        for (int number = 0; number < plumes; ++number) {
            const Plume plume = plume_of(chimney, number, sky.now_ms() / 1000, sky.live_wind(), tile);
            if (plume.age >= 0.05) draw_plume(frame, plume, frame.view.to_screen(corner + plume.place));
        }
    }
}

void draw_clouds(const FrameContext& frame) {
    const MapDocument& map = frame.document();
    const Rect whole = frame.view.to_screen(Rect{0, 0, map.width() * map.tile_size(), map.height() * map.tile_size()});
    const Size falls = frame.view.enlarged(SHADOW_FALLS);
    const std::vector<Image>& pictures = frame.art.clouds();
    for (const Clouds::Cloud& cloud : frame.scene.sky.clouds().all()) {
        const Image& picture = pictures[cloud.picture];
        const Point at = frame.view.to_screen(PointF{float(cloud.x), float(cloud.y)});
        const Size size = frame.view.enlarged(picture.size());
        const Rect place{at.x, at.y, size.w, size.h};
        {
            // Only what is over the map casts a shadow.
            const Clip clip(frame.canvas, whole.moved(falls.w, falls.h));
            frame.canvas.draw(picture, place.moved(falls.w, falls.h),
                              {.alpha = SHADOW_ALPHA, .tint = {}, .silhouette = true});
        }
        const Clip clip(frame.canvas, whole);
        frame.canvas.draw(picture, place, {.alpha = CLOUD_ALPHA});
    }
}

} // namespace qm
