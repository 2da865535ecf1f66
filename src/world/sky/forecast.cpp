/*
 * Turns a weather report into lines for reading and into the progress of the season. Both work
 * from a time that the caller hands in, so the report itself is not changed as it ages.
 */
#include "world/sky/forecast.h"

#include <fmt/format.h>

#include <algorithm>

namespace qm {
namespace {

using std::chrono::duration_cast;

// A storm that thunders is named once, not as "storm + thunder".
std::string label_of(const WeatherReport::Outlook& outlook) {
    if (!outlook.thunder) return outlook.mode;
    const bool is_storm = outlook.mode == "thunder" || outlook.mode == "storm" || outlook.mode == "thunderstorm";
    return is_storm ? "thunderstorm" : outlook.mode + " + thunder";
}

// Cuts off what is left over: 119 seconds become "~1m". Time that has run out, below zero too,
// gives "soon".
std::string roughly(Tick::duration left) {
    if (left >= 1min) return fmt::format("~{}m", duration_cast<std::chrono::minutes>(left).count());
    if (left >= 1s) return fmt::format("~{}s", duration_cast<std::chrono::seconds>(left).count());
    return "soon";
}

} // namespace

std::vector<std::string> forecast_summary(const WeatherReport& report, Tick now) {
    // A `now` from before the report counts as no time passed, or the spells would grow longer.
    const Tick::duration passed = std::max(now - report.heard, Tick::duration());
    std::vector<std::string> lines;
    for (const WeatherReport::Outlook& outlook : report.forecast) {
        lines.push_back(fmt::format("{} for {}", label_of(outlook), roughly(outlook.lasts - passed)));
    }
    return lines;
}

std::optional<SeasonProgress> season_progress(const WeatherReport& report, WallTime now) {
    if (!report.last_season || !report.next_season) return std::nullopt;
    const std::int64_t start = to_epoch_ms(*report.last_season), end = to_epoch_ms(*report.next_season);
    // Keeps the division below from a span of zero or less.
    if (end <= start) return std::nullopt;
    const std::int64_t now_ms = to_epoch_ms(now);
    return SeasonProgress{.done = std::clamp(double(now_ms - start) / double(end - start), 0.0, 1.0),
                          .left = std::chrono::seconds(std::max<std::int64_t>(0, end - now_ms) / 1000)};
}

} // namespace qm
