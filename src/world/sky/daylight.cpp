/*
 * Runs a clock of the game's day that is corrected by what is heard, and derives from it how
 * strong the night is and how the twilight is tinted. `update` sets the time of day and the
 * strength that `tint` reads.
 */
#include "world/sky/daylight.h"

#include <algorithm>
#include <cmath>

namespace qm {
namespace {

constexpr double DAY = ClockReading::SECONDS_OF_DAY;
constexpr double UNTOLD_HOUR = DAY / 4;
constexpr double CLOSE_ENOUGH = 5, LONGEST_CATCH_UP = 120; // seconds of the game
constexpr double HALF_LIFE_S = 0.35;

// From 0 by day to 1 at night, evenly through dawn and dusk.
double into_night(double time_of_day) {
    // Dawn runs from 0.2 to 0.3 of the day and dusk from 0.7 to 0.8; at 0.25 it is half night.
    return std::clamp(time_of_day < 0.5 ? 3 - 10 * time_of_day : 10 * time_of_day - 7, 0.0, 1.0);
}

struct Twilight {
    Rgb night, low_sun;
    int alpha;
};
constexpr Twilight CLEAR_SKY{{20, 36, 76}, {255, 182, 92}, 190}, OVERCAST{{22, 38, 74}, {126, 138, 164}, 165};

} // namespace

void Daylight::hear(const ClockReading& told) {
    if (!clock_ || told.first) return set(told);
    const double own = clock_->at(told.heard);
    // Ten seconds before midnight here and twenty after it there make 30, not nearly a day less.
    const double behind = std::fmod(told.at(told.heard) - own + 1.5 * DAY, DAY) - DAY / 2; // the shorter way round
    // A clock that is ahead is not turned back. One that is 300 seconds behind gains 120 now, and
    // more when the time is next heard.
    if (behind >= CLOSE_ENOUGH) set({own + std::min(behind, LONGEST_CATCH_UP), told.heard});
}

void Daylight::update(Tick now, const MapNature& map) {
    if (!clock_) set({UNTOLD_HOUR, now});
    time_of_day_ = clock_->at(now) / DAY;
    if (map.always_day) return;

    const double night = into_night(time_of_day_);
    const double wanted = map.always_dark ? 1 : night * night * (3 - 2 * night);
    if (map.always_dark || !strength_at_) {
        strength_ = wanted;
    } else {
        const double passed = std::chrono::duration<double>(now - *strength_at_).count();
        // The distance to the wanted strength halves every 0.35 seconds, whatever the frame rate:
        // after 0.7 a quarter is left.
        strength_ = wanted + (strength_ - wanted) * std::exp2(-std::max(0.0, passed) / HALF_LIFE_S);
    }
    strength_at_ = now;
}

Rgba Daylight::tint(bool clear_sky) const {
    const Twilight& sky = clear_sky ? CLEAR_SKY : OVERCAST;
    const double night = into_night(time_of_day_);
    const auto mixed = [night](int low_sun, int dark) { return int(low_sun + (dark - low_sun) * night); };
    // The tint gives way as the night gains strength: under a clear sky, half night with strength
    // 0.5 leaves an alpha of 47.
    return {mixed(sky.low_sun.r, sky.night.r), mixed(sky.low_sun.g, sky.night.g), mixed(sky.low_sun.b, sky.night.b),
            int(int(sky.alpha * night) * (1 - strength_))};
}

} // namespace qm
