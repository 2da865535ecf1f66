// What the menu tells of the weather and the season.
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "net/picture/world_mirror.h"

namespace qm {

// One line for each spell of weather, such as "rain + thunder for ~2m". All of them count down from when the report
// was heard.
std::vector<std::string> forecast_summary(const WeatherReport& report, Tick now);

struct SeasonProgress {
    double done = 0; // from 0 to 1
    std::chrono::seconds left{};
};
// Nothing when the server has not said when the season began and when it ends.
std::optional<SeasonProgress> season_progress(const WeatherReport& report, WallTime now);

} // namespace qm
