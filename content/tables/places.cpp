#include "tables/places.h"

#include <functional>

#include "output/json.h"

namespace tables {

using namespace output;

// Bosses stand on the maps themselves and need no word here.
const std::vector<Place>& places() {
    static const std::vector<Place> ALL{
        {.map = "wendlemoor", .backdrop = "town"},
        {.map = "wendlemoorinn", .sky = Sky::ROOF},
        {.map = "potion", .sky = Sky::ROOF},
        {.map = "weapons", .sky = Sky::ROOF},
        {.map = "armor", .sky = Sky::ROOF},
        {.map = "wm_blacksmith", .sky = Sky::ROOF},
        {.map = "wm_crafting", .sky = Sky::ROOF},
        {.map = "jail", .sky = Sky::ROOF},

        {.map = "route1", .backdrop = "plains", .monsters = {"Slime", "Rabbit", "Snake", "Hawk"}, .roaming = 8,
         .notice = "2"},
        {.map = "route2", .backdrop = "watchtower", .monsters = {"Wolf", "Goblin", "Hawk"}, .pack = {2, 3},
         .roaming = 4},
        {.map = "forest", .backdrop = "forest", .monsters = {"Orc", "Fae", "Treant"}, .pack = {2, 2},
         .roaming = 4, .ambushes = 15, .fireflies = true},
        {.map = "route3", .backdrop = "mountain", .monsters = {"Troll", "Hawk"}, .pack = {2, 2}, .roaming = 4},

        {.map = "cave1", .sky = Sky::ROCK, .backdrop = "cave", .monsters = {"Bat", "Spider", "Poison Spider"},
         .pack = {2, 2}, .roaming = 4},
        {.map = "caveroute1", .sky = Sky::ROCK, .backdrop = "grotto", .monsters = {"Squir"}, .pack = {2, 3},
         .roaming = 4},
        {.map = "caveroute2", .sky = Sky::ROCK, .backdrop = "volcano", .monsters = {"Imp", "Dark Imp"},
         .pack = {2, 3}, .roaming = 4},
        {.map = "caveroute3", .sky = Sky::ROCK, .backdrop = "fire_hall", .monsters = {"Dark Imp", "Scorpion"},
         .pack = {2, 2}, .roaming = 4},
    };
    return ALL;
}

namespace {

std::string maps_where(const std::function<bool(const Place&)>& holds) {
    std::vector<std::string_view> maps;
    for (const Place& place : places())
        if (holds(place)) maps.push_back(place.map);
    return listed(maps, in_quotes) + '\n';
}

// One object of all that `entries` has to say about each place.
std::string by_map(const std::function<std::string(const Place&)>& entries) {
    return '{' + joined(places(), ",\n", entries) + "}\n";
}

std::string entry(std::string_view map, const std::string& json) { return in_quotes(map) + ':' + json; }

// Below the open sky each map has a winter version, and so has its picture.
std::string backdrops(const Place& place) {
    if (place.backdrop.empty()) return "";
    const auto version = [&](const std::string& ending) {
        return entry(std::string(place.map) + ending, in_quotes(std::string(place.backdrop) + ending));
    };
    return version("") + (place.sky == Sky::OPEN ? ",\n" + version("_winter") : "");
}

std::string inhabitants(const Place& place) {
    if (place.monsters.empty()) return "";
    const auto [fewest, most] = place.pack;
    return entry(place.map, object({
        {"monsters", listed(place.monsters, in_quotes)},
        {"count", most ? '[' + std::to_string(fewest) + ',' + std::to_string(most) + ']' : ""},
        {"roaming", place.roaming ? std::to_string(place.roaming) : ""},
        {"ambush_chance", place.ambushes ? share(place.ambushes) : ""},
        {"trigger_range", std::string(place.notice)},
    }));
}

}  // namespace

std::vector<File> place_files() {
    return {
        {"map_monsters.json", by_map(inhabitants)},
        {"map_backgrounds.json", by_map(backdrops)},
        {"cloud_excluded_maps.json", maps_where([](const Place& place) { return place.sky != Sky::OPEN; })},
        {"night_excluded_maps.json", maps_where([](const Place& place) { return place.sky == Sky::ROOF; })},
        {"always_dark_maps.json", maps_where([](const Place& place) { return place.sky == Sky::ROCK; })},
        {"firefly_maps.json", maps_where([](const Place& place) { return place.fireflies; })},
    };
}

}  // namespace tables
