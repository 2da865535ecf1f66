#include "engine/wind.h"

#include <cmath>

#include "base/settings.h"

namespace qm {

Wind Wind::from_settings() {
    Wind wind;
    wind.strength = float(real_setting("QM_GL_WIND_STRENGTH", wind.strength, 0));
    wind.gust = float(real_setting("QM_GL_WIND_GUST", wind.gust, 0));
    if (!flag_setting("QM_GL_FOLIAGE", true)) wind.strength = 0;
    return wind;
}

PointF Wind::sway(double seconds, double phase, double speed) const {
    const float length = std::hypot(direction.x, direction.y);
    const PointF along = length < 0.0001f ? PointF{1, 0} : direction * (1 / length);
    // Waves whose lengths have no common measure, so that the movement doesn't visibly repeat.
    const double t = seconds * speed;
    const double wave = 0.75 * std::sin(t + phase) + 0.25 * std::sin(t * 0.53 + phase * 1.73);
    const double blow = 1 + std::sin(t * 0.28 + phase * 1.37) * gust;
    return along * float(wave * blow * strength);
}

} // namespace qm
