#pragma once

#include <string_view>

#include "world/sky/weather.h"

namespace qm {

// The one wind that carries rain, snow, clouds and smoke. It swings slowly from side to side, is stronger in bad
// weather, and leans its own way on each map. Its direction has the length 1.
class LiveWind {
public:
    explicit LiveWind(Random& random) : phase_(random.real(0, 2 * std::numbers::pi)) {}

    void update(const SkyStep& step, const WeatherSystem& weather, bool storm, std::string_view map);
    // Stills the wind at once, as it is indoors.
    void calm() { wind_ = {{1, 0}, 0, 0}; }

    const Wind& wind() const { return wind_; }
    // How many times its own speed a cloud goes.
    double cloud_pace(double seconds) const;

private:
    PointF heading(double seconds, const WeatherSystem& weather, bool storm, std::string_view map) const;

    double phase_;
    Wind wind_{{1, 0.2f}, 1.2f, 0.3f};
};

} // namespace qm
