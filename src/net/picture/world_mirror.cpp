#include "net/picture/world_mirror.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "net/picture/readers.h"
#include "rules/gathering.h"

namespace qm {
namespace {

using std::chrono::milliseconds;

// A number above this is a moment of the wall clock.
constexpr std::int64_t FIRST_MOMENT = 1'000'000'000;

std::optional<WallTime> moment(const json::object& packet, std::string_view key) {
    const std::int64_t ms = int_or(packet, key, 0);
    // The clock counts in smaller units, and its range ends in the year 2262.
    if (ms <= 0 || ms > std::int64_t{1} << 43) return std::nullopt;
    return WallTime(milliseconds(ms));
}

// The deadline behind a moment of the server's clock. Small numbers count on some other client's clock, and tell
// nothing here.
std::optional<Tick> deadline(const json::value& until, Tick now, WallTime wall) {
    const auto ms = as_int(until);
    if (!ms || *ms <= FIRST_MOMENT) return std::nullopt;
    return now + within_a_day(*ms - to_epoch_ms(wall));
}

std::optional<Tick> find_deadline(const std::map<std::string, Tick>& deadlines, const std::string& key) {
    const auto entry = deadlines.find(key);
    return entry == deadlines.end() ? std::nullopt : std::optional(entry->second);
}

} // namespace

double ClockReading::at(Tick now) const {
    const double passed = std::chrono::duration<double>(now - heard).count();
    const double seconds = std::fmod(time + PACE * passed, SECONDS_OF_DAY);
    return seconds < 0 ? seconds + SECONDS_OF_DAY : seconds;
}

bool WorldMirror::read_clock(const json::object& packet, Tick now) {
    if (const auto seq = find_int(packet, "seq")) {
        if (*seq < clock_seq_) return false;
        clock_seq_ = *seq;
    }
    clock_ = ClockReading{real_or(packet, "time", 0), now, !std::exchange(clock_told_, true)};
    return true;
}

bool WorldMirror::read_weather(const json::object& packet, Tick now) {
    const WeatherReport last = weather_.value_or(WeatherReport());
    WeatherReport report;
    report.heard = now;
    report.season = lower(text_or(packet, "season", last.season));
    report.mode = lower(text_or(packet, "mode", last.mode));
    if (report.season == "winter" && report.mode == "rain") report.mode = "snow";

    const json::array* forecast = find_array(packet, "forecast");
    for (const json::value& entry : forecast ? *forecast : json::array()) {
        const json::object* outlook = entry.if_object();
        if (!outlook) continue;
        const std::string mode = lower(text_or(*outlook, "mode", "none"));
        const bool thunder = bool_or(*outlook, "thunder", false) || bool_or(*outlook, "lightning", false) ||
                             mode == "thunder" || mode == "storm" || mode == "thunderstorm";
        report.forecast.push_back({mode, within_a_day(int_or(*outlook, "duration_ms", 0)), thunder});
    }
    report.thunder = bool_or(packet, "thunder", !report.forecast.empty() && report.forecast.front().thunder);
    report.last_change = moment(packet, "weather_last_ms");
    report.next_change = moment(packet, "next_change_ms");
    report.last_season = moment(packet, "season_last_ms");
    report.next_season = moment(packet, "season_next_ms");
    weather_ = std::move(report);
    return true;
}

void WorldMirror::read_encounters(const json::object& packet) {
    encounters_enabled_ = bool_or(packet, "enabled", true);
}

const WorldMirror::Doors& WorldMirror::doors(const MapId& map) const {
    static const Doors NONE;
    const auto entry = doors_.find(map);
    return entry == doors_.end() ? NONE : entry->second;
}

std::optional<WorldMirror::DoorNews> WorldMirror::read_door(const json::object& packet) {
    const auto tile = tile_in(packet);
    const MapId map(text_or(packet, "map", ""));
    if (!tile || map.empty()) return std::nullopt;
    const bool open = bool_or(packet, "open", false);
    doors_[map][{tile->x, tile->y}] = open;
    return DoorNews{map, *tile, open};
}

std::optional<TownsmanState> WorldMirror::read_townsman(const json::value& state) {
    const json::object* told = state.if_object();
    const json::value* named = told ? first_of(*told, {"id", "name"}) : nullptr;
    const auto id = named ? as_text(*named) : std::nullopt;
    const auto tile = told ? tile_in(*told) : std::nullopt;
    if (!id || id->empty() || !tile) return std::nullopt;

    TownsmanState townsman{.id = *id,
                           .name = text_or(*told, "name", *id),
                           .place = {MapId(text_or(*told, "map_id", text_or(*told, "map", ""))), *tile},
                           .facing = direction_in(*told).value_or(Direction::down),
                           .hidden = bool_or(*told, "hidden", false),
                           .stationary = bool_or(*told, "stationary", false),
                           .revision = int_or(*told, "rev", 0)};
    const auto known = townsmen_.find(*id);
    if (known != townsmen_.end() && known->second.revision > townsman.revision) return std::nullopt;
    townsmen_.insert_or_assign(*id, townsman);
    return townsman;
}

std::string node_key(const Place& place) {
    return fmt::format("{}:{}:{}", place.map.text(), place.tile.x, place.tile.y);
}

std::optional<Tick> WorldMirror::node_empty_until(const std::string& key) const { return find_deadline(empty_, key); }
std::optional<Tick> WorldMirror::node_taken_until(const std::string& key) const { return find_deadline(taken_, key); }

std::optional<std::string> WorldMirror::read_node(const json::object& packet, NodeFact fact, Tick now, WallTime wall,
                                                  const LongestRest& longest_rest) {
    const std::string key = text_or(packet, "key", "");
    if (key.empty()) return std::nullopt;
    std::optional<Tick> end;
    if (const auto duration = find_int(packet, "duration")) {
        end = now + within_a_day(*duration);
    } else if (const json::value* until = find(packet, "until")) {
        end = deadline(*until, now, wall);
    }
    if (!end || !hear_of_node(key, fact, *end, now, longest_rest)) return std::nullopt;
    return key;
}

void WorldMirror::read_nodes(const json::object& packet, Tick now, WallTime wall, const LongestRest& longest_rest) {
    const std::string of_this_map = MapId(text_or(packet, "map", "")).text() + ":";
    std::erase_if(taken_, [&](const auto& node) { return node.first.starts_with(of_this_map); });
    const auto read = [&](std::string_view part, NodeFact fact) {
        const json::object* told = find_object(packet, part);
        for (const auto& [key, until] : told ? *told : json::object()) {
            if (const auto end = deadline(until, now, wall)) hear_of_node(key, fact, *end, now, longest_rest);
        }
    };
    read("cooldowns", NodeFact::empty);
    read("locks", NodeFact::taken);
}

bool WorldMirror::hear_of_node(const std::string& key, NodeFact fact, Tick end, Tick now,
                               const LongestRest& longest_rest) {
    auto longest = longest_rest(key);
    if (!longest) return false;
    if (fact == NodeFact::taken) longest = std::min(*longest, LONGEST_WORK);
    set_node(key, fact, std::min(end, now + *longest), now);
    return true;
}

void WorldMirror::set_node(const std::string& key, NodeFact fact, Tick end, Tick now) {
    Deadlines& deadlines = fact == NodeFact::empty ? empty_ : taken_;
    if (deadlines.size() >= 1'000) std::erase_if(deadlines, [now](const auto& node) { return node.second <= now; });
    deadlines[key] = end;
}

void WorldMirror::start_anew() {
    clock_seq_ = -1;
    clock_told_ = false;
    townsmen_.clear();
    doors_.clear();
}

} // namespace qm
