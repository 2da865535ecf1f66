/*
 * Scatters clouds over the map in rows at the first step, then drifts them with the wind. `update`
 * measures each against a box around the view, and `upwind` replaces one that has left it.
 */
#include "world/sky/clouds.h"

#include "base/numbers.h"

namespace qm {
namespace {

constexpr int IN_A_ROW = 8, ROW_HEIGHT = 256;
constexpr Size BEYOND_THE_VIEW{640, 440};

} // namespace

void Clouds::update(const SkyStep& step, PointF direction, double pace) {
    if (pictures_.empty()) return;
    if (clouds_.empty()) gather(step);
    const Rect box = step.view.inset(-BEYOND_THE_VIEW.w, -BEYOND_THE_VIEW.h);
    // Speeds are told in beats, so the drift doesn't depend on the frame rate.
    const double beats = step.passed_ms / SkyStep::BEAT_MS;
    for (Cloud& cloud : clouds_) {
        cloud.x += direction.x * cloud.speed * pace * beats;
        cloud.y += direction.y * cloud.speed * pace * beats * 0.72;
        const bool is_gone = cloud.x < box.x || cloud.x > box.right() || cloud.y < box.y || cloud.y > box.bottom();
        if (is_gone) cloud = upwind(step, direction, box);
    }
}

void Clouds::gather(const SkyStep& step) {
    // Only full rows are laid, unless there are fewer than eight clouds: with `most_` at 20 and a
    // map 1024 high, two rows of the six that would fit give 16 clouds.
    const int rows = std::min(step.map.h / ROW_HEIGHT + 2, std::max(1, most_ / IN_A_ROW));
    for (int i = 0; i < std::min(most_, rows * IN_A_ROW); ++i) {
        const auto picture = std::size_t(step.whole(0, int(pictures_.size()) - 1));
        const int x = step.whole(-512, step.map.w + 512);
        const int y = bound(i / IN_A_ROW * ROW_HEIGHT + step.whole(-16, 32), 0, step.map.h - pictures_[picture].h);
        clouds_.push_back({picture, double(x), double(y), step.real(0.2, 0.5)});
    }
}

// Anywhere across the map. Where that lies outside the box, the next step tries again.
Clouds::Cloud Clouds::upwind(const SkyStep& step, PointF direction, const Rect& box) const {
    const auto picture = std::size_t(step.whole(0, int(pictures_.size()) - 1));
    Point at{step.whole(0, step.map.w - pictures_[picture].w), step.whole(0, step.map.h - pictures_[picture].h)};
    // The stronger part of the wind chooses the edge. The new corner lies a little inside the box,
    // or the next step would find it gone again.
    if (std::abs(direction.x) >= std::abs(direction.y)) {
        at.x = direction.x >= 0 ? box.x + step.whole(96, 320) : box.right() - step.whole(96, 320);
    } else {
        at.y = direction.y >= 0 ? box.y + step.whole(64, 260) : box.bottom() - step.whole(64, 260);
    }
    return {picture, double(at.x), double(at.y), step.real(0.22, 0.56)};
}

} // namespace qm
