#pragma once

#include <chrono>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/random.h"
#include "server/common/moment.h"

namespace qm {

// The seasons in the order of the year.
std::vector<std::string> season_names();

// Season and weather of the whole world. The very first server starts in winter, with snow; the weather changes every
// half hour to hour, the season every two to three hours.
class Weather {
public:
    // The longest season that the staff can order. Its end is still a time that every clock can show.
    static constexpr std::chrono::minutes LONGEST_SEASON{100'000'000};

    Weather(Random& random, Moment now);

    enum class News { none, weather, season };
    News update(Random& random, Moment now);
    // The season begins now, with weather of its own.
    void start_season(std::string_view season, Random& random, Moment now);
    void end_season_in(std::chrono::milliseconds rest, Moment now);

    json::object packet(Moment now) const;

    // The sky as it rests in a file: season and weather, since when, and for how much longer.
    json::object to_record(Tick now) const;
    // Goes on from what `to_record` wrote. Nothing changes when the record is none.
    void resume(const json::object& record, Tick now);

private:
    void change_weather(Random& random, Tick now);

    std::string season_ = "winter", mode_ = "snow";
    bool thunder_ = false;
    Tick weather_last_, weather_next_, season_last_, season_next_;
};

} // namespace qm
