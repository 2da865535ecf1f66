/*
 * Draws the world's weather by weighted chance from a table of four seasons, and moves weather and
 * season on by deadlines. `update` drives it: a season that is due gives way to the next row of
 * the table and brings a fresh draw, otherwise weather that is due is drawn within the running
 * season. Both ways end in `change_weather`, which sets mode, thunder and times together.
 * `to_record` and `resume` carry this state over a restart as spans of time.
 */
#include "server/realm/weather.h"

#include <algorithm>
#include <array>
#include <vector>

#include "base/numbers.h"

namespace qm {
namespace {

struct Season {
    std::string_view name;
    std::vector<std::pair<std::string_view, double>> weathers; // with their weights
    double thunder;                                            // the chance of it when it rains
};

// The order of the rows counts, because `update` steps to the next one and from the last back to
// the first. Weights are relative within a season: in spring, snow has 2 parts of 9.
const std::array<Season, 4>& seasons() {
    static const std::array<Season, 4> year{{
        {"winter", {{"snow", 1}}, 0},
        {"spring", {{"rain", 4}, {"snow", 2}, {"none", 3}}, 0.25},
        {"summer", {{"rain", 3}, {"none", 5}}, 0.35},
        {"fall", {{"rain", 5}, {"none", 3}}, 0.2},
    }};
    return year;
}

// An unknown name gives 0, the row of winter, so the result can always serve as an index.
std::size_t place_in_year(std::string_view season) {
    const auto place =
        std::find_if(seasons().begin(), seasons().end(), [season](const Season& one) { return one.name == season; });
    return place == seasons().end() ? 0 : static_cast<std::size_t>(place - seasons().begin());
}

std::chrono::milliseconds minutes(Random& random, std::int64_t low, std::int64_t high) {
    return std::chrono::milliseconds(random.whole(low * 60'000, high * 60'000));
}

} // namespace

std::vector<std::string> season_names() {
    std::vector<std::string> names;
    for (const Season& season : seasons()) names.emplace_back(season.name);
    return names;
}

Weather::Weather(Random& random, Moment now)
    : weather_last_(now.tick),
      weather_next_(now.tick + minutes(random, 30, 60)),
      season_last_(now.tick),
      season_next_(now.tick + minutes(random, 120, 180)) {}

void Weather::change_weather(Random& random, Tick now) {
    const Season& season = seasons()[place_in_year(season_)];
    double total = 0;
    for (const auto& [mode, weight] : season.weathers) total += weight;
    // In spring the total is 9. A draw of 5 leaves 1 after rain and -1 after snow, so it snows.
    double drawn = random.real(0, total);
    for (const auto& [mode, weight] : season.weathers) {
        // Set before the test, so that a rest above zero from rounding still ends on the last mode
        // of the list.
        mode_ = mode;
        drawn -= weight;
        if (drawn <= 0) break;
    }
    thunder_ = mode_ == "rain" && random.chance(season.thunder);
    weather_last_ = now;
    weather_next_ = now + minutes(random, 30, 60);
}

void Weather::start_season(std::string_view season, Random& random, Moment now) {
    // `change_weather` reads `season_`, so the name has to stand before the draw.
    season_ = seasons()[place_in_year(season)].name;
    end_season_in(minutes(random, 120, 180), now);
    change_weather(random, now.tick);
}

void Weather::end_season_in(std::chrono::milliseconds rest, Moment now) {
    season_last_ = now.tick;
    season_next_ = now.tick + rest;
}

json::object Weather::to_record(Tick now) const {
    // Spans are stored instead of points in time, so `resume` can count them from its own `now`.
    // What is overdue is stored as 0.
    const auto ms = [](Tick::duration time) {
        return std::max<std::int64_t>(0, std::chrono::duration_cast<std::chrono::milliseconds>(time).count());
    };
    return {{"season", season_},
            {"season_since_ms", ms(now - season_last_)},
            {"season_left_ms", ms(season_next_ - now)},
            {"weather", mode_},
            {"thunder", thunder_},
            {"weather_since_ms", ms(now - weather_last_)},
            {"weather_left_ms", ms(weather_next_ - now)}};
}

void Weather::resume(const json::object& record, Tick now) {
    const auto known = std::ranges::find(seasons(), text_or(record, "season", ""), &Season::name);
    // A record without a known season leaves everything as it was, the weather too.
    if (known == seasons().end()) return;
    const auto ms = [&](std::string_view key) {
        // The bounds keep a damaged number from pushing the times out of range. A missing one
        // counts as 0, so a season without its rest ends at the next `update`.
        return std::chrono::milliseconds(bound<std::int64_t>(int_or(record, key, 0), 0, LONGEST_SEASON / 1ms));
    };
    season_ = known->name;
    season_last_ = now - ms("season_since_ms");
    season_next_ = now + ms("season_left_ms");
    const std::string mode = text_or(record, "weather", "");
    // The weather must belong to the stored season: rain in winter is refused, though the season
    // itself is kept.
    const auto fits = std::ranges::find(known->weathers, mode, &std::pair<std::string_view, double>::first);
    if (fits == known->weathers.end()) {
        weather_next_ = now; // it is drawn anew at once
        return;
    }
    mode_ = mode;
    thunder_ = mode_ == "rain" && bool_or(record, "thunder", false);
    weather_last_ = now - ms("weather_since_ms");
    weather_next_ = now + ms("weather_left_ms");
}

Weather::News Weather::update(Random& random, Moment now) {
    // The season goes first, since its change draws new weather anyway. The new deadline counts
    // from now, so a late call moves on by one season only.
    if (now.tick >= season_next_) {
        start_season(seasons()[(place_in_year(season_) + 1) % seasons().size()].name, random, now);
        return News::season;
    }
    if (now.tick < weather_next_) return News::none;
    change_weather(random, now.tick);
    return News::weather;
}

json::object Weather::packet(Moment now) const {
    const std::int64_t next_change = now.ms_at(weather_next_);
    const json::object today{
        {"mode", mode_}, {"duration_ms", std::max<std::int64_t>(0, next_change - now.ms())}, {"thunder", thunder_}};
    return {{"type", "weather_state"},
            {"mode", mode_},
            {"season", season_},
            {"thunder", thunder_},
            {"next_change_ms", next_change},
            {"season_next_ms", now.ms_at(season_next_)},
            {"weather_last_ms", now.ms_at(weather_last_)},
            {"season_last_ms", now.ms_at(season_last_)},
            {"server_now_ms", now.ms()},
            {"forecast", json::array{today}}};
}

} // namespace qm
