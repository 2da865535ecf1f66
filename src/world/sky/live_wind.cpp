/*
 * Blends the wind step by step towards a target made of slow sine waves, the lean of the map, the
 * kind of weather and the sideways speed of what falls. That speed comes from the wind in turn, so
 * `pull_of` is cut to 0.6 each way, which keeps the loop in bounds.
 */
#include "world/sky/live_wind.h"

#include <algorithm>

namespace qm {
namespace {

// `BLOWS` is indexed by the value of `Precipitation`, so its rows must keep the order of that
// enum.
struct Blow {
    float strength, gust;
    double swing, downward; // of its direction
};
// clang-format off
constexpr Blow BLOWS[] = {
    /* none */ {0.7f,  0.14f, 0.22, 0.14},
    /* rain */ {1.35f, 0.4f,  0.34, 0.16},
    /* snow */ {1.0f,  0.25f, 0.34, 0.20},
};
// clang-format on

const Blow& blow_of(const WeatherSystem& weather) { return BLOWS[static_cast<std::size_t>(weather.mode())]; }

PointF direction_of(PointF way) {
    const float length = std::hypot(way.x, way.y);
    // Two opposite directions can cancel out; without this the length would be divided by nearly
    // zero.
    return length > 0.0001f ? way * (1 / length) : PointF{1, 0.2f};
}

double lean_of(std::string_view map) {
    int sum = 0;
    for (const char letter : map) sum += static_cast<unsigned char>(letter);
    // Gives -0.175 to 0.175: for "ab" the sum is 195, 195 % 31 is 9, and (0.3 - 0.5) * 0.35 is
    // -0.07.
    return (sum % 31 / 30.0 - 0.5) * 0.35;
}

// What falls pulls the wind along, so that a gust lasts.
double pull_of(const std::vector<WeatherSystem::Particle>& particles) {
    double sum = 0;
    int asked = 0;
    // Looks at fewer than 48 particles however many there are: of 100 it takes every fourth.
    for (std::size_t i = 0; i < particles.size(); i += std::max<std::size_t>(1, particles.size() / 24), ++asked) {
        sum += particles[i].speed.x;
    }
    return asked == 0 ? 0 : std::clamp(sum / (asked * 35), -0.6, 0.6);
}

} // namespace

void LiveWind::update(const SkyStep& step, const WeatherSystem& weather, bool storm, std::string_view map) {
    const Blow& blow = blow_of(weather);
    // Closes about 99% of the gap in a second, whatever the number of frames.
    const auto part = float(1 - std::exp(-4.6 * step.passed_ms / 1000));
    const PointF wanted = heading(step.seconds(), weather, storm, map);
    wind_.direction = direction_of(wind_.direction + (wanted - wind_.direction) * part);
    wind_.strength += ((storm ? blow.strength * 1.45f : blow.strength) - wind_.strength) * part;
    wind_.gust += ((storm ? blow.gust + 0.35f : blow.gust) - wind_.gust) * part;
}

PointF LiveWind::heading(double seconds, const WeatherSystem& weather, bool storm, std::string_view map) const {
    const Blow& blow = blow_of(weather);
    const auto wave = [&](double speed, double shift) { return std::sin(speed * seconds + shift * phase_); };
    const double x = lean_of(map) + 0.78 * wave(0.09, 1) + blow.swing * wave(0.37, 1.7) +
                     (storm ? 0.42 * wave(1.9, 2.3) : 0) + pull_of(weather.particles());
    const double y = blow.downward + 0.08 * wave(0.07, 0.6) + (storm ? 0.03 : 0);
    return direction_of({float(x), float(y)});
}

double LiveWind::cloud_pace(double seconds) const {
    const double wave = 0.5 + 0.5 * std::sin(1.05 * seconds + 1.31 * phase_);
    return 0.58 + 0.95 * wind_.strength + wind_.gust * (0.45 + 0.55 * wave);
}

} // namespace qm
