#include "world/camera.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace qm {
namespace {

constexpr double DEAD_ZONE = 12; // pixels in which the walker moves and the view doesn't
constexpr double HALF_LIFE_MS = 80;
constexpr double LONGEST_STEP_MS = 120; // after a hitch the view must not leap
constexpr int ROOM_TILES = 15;
constexpr double ROOM_ZOOM = 2;

Size pixels_of(const MapDocument& map) { return {map.width() * map.tile_size(), map.height() * map.tile_size()}; }

} // namespace

double zoom_for(const MapDocument& map, Size screen) {
    const Size size = pixels_of(map);
    const double fill = std::max(double(screen.w) / size.w, double(screen.h) / size.h);
    const bool room = map.width() <= ROOM_TILES && map.height() <= ROOM_TILES;
    return std::max(1.0, room ? std::min(fill, ROOM_ZOOM) : fill);
}

void Camera::place(const MapDocument& map, Point tile, Size screen) {
    const double size = map.tile_size();
    x_ = (tile.x + 0.5) * size;
    y_ = (tile.y + 0.5) * size;
    placed_ = true;
    keep_on(map, screen);
    shown_x_ = x_;
    shown_y_ = y_;
}

void Camera::follow(const MapDocument& map, PointF target, Size screen, Milliseconds passed) {
    const double dx = target.x - x_, dy = target.y - y_, limit = 2.0 * map.tile_size();
    if (!placed_ || std::abs(dx) > limit || std::abs(dy) > limit) {
        x_ = target.x;
        y_ = target.y;
        placed_ = true;
    } else {
        const auto beyond = [](double error) {
            return std::abs(error) <= DEAD_ZONE ? 0 : error - std::copysign(DEAD_ZONE, error);
        };
        const double ms = std::clamp(passed.count(), 0.0, LONGEST_STEP_MS);
        const double gone = 1 - std::exp2(-ms / HALF_LIFE_MS);
        x_ += beyond(dx) * gone;
        y_ += beyond(dy) * gone;
    }
    keep_on(map, screen);
    keep_still(map, target, screen);
}

void Camera::keep_still(const MapDocument& map, PointF walker, Size screen) {
    constexpr double SLACK = 0.75; // more than half a pixel, or the gap itself would tremble
    const double zoom = zoom_for(map, screen);
    const double half = map.tile_size() / 2.0; // the corner of his tile is what is rounded when he is drawn
    const auto shown = [&](double at, float middle, double& beside) {
        const double corner = (middle - half) * zoom;
        if (const double now = at * zoom - corner; std::abs(now - beside) > SLACK) beside = std::round(now);
        return (double(round_even(corner)) + beside) / zoom;
    };
    shown_x_ = shown(x_, walker.x, beside_x_);
    shown_y_ = shown(y_, walker.y, beside_y_);
}

void Camera::keep_on(const MapDocument& map, Size screen) {
    const double zoom = zoom_for(map, screen);
    const Size size = pixels_of(map);
    const auto held = [zoom](double at, int of_screen, int of_map) {
        const int half = std::clamp(int(of_screen / zoom), 1, of_map) / 2;
        return std::min(std::max(at, double(half)), std::max<double>(half, of_map - half));
    };
    x_ = held(x_, screen.w, size.w);
    y_ = held(y_, screen.h, size.h);
}

} // namespace qm
