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

        {.map = "route1", .backdrop = "plains", .monsters = {"Slime", "Rabbit", "Snake", "Hawk"}, .notice = "2"},
        {.map = "route2", .backdrop = "plains", .monsters = {"Wolf", "Goblin", "Hawk"}, .pack = {2, 3}, .roaming = 4},
        {.map = "forest", .backdrop = "forest", .monsters = {"Orc", "Fae", "Treant"}, .pack = {2, 2},
         .roaming = 4, .ambushes = 15, .fireflies = true},
        {.map = "route3", .backdrop = "mountain", .monsters = {"Troll", "Hawk"}, .pack = {2, 2}, .roaming = 4},

        {.map = "cave1", .sky = Sky::ROCK, .backdrop = "cave", .monsters = {"Bat", "Spider", "Poison Spider"},
         .pack = {2, 2}, .roaming = 4},
        {.map = "caveroute1", .sky = Sky::ROCK, .backdrop = "cave", .monsters = {"Squir"}, .pack = {2, 3}, .roaming = 4},
        {.map = "caveroute2", .sky = Sky::ROCK, .backdrop = "volcano", .monsters = {"Imp", "Dark Imp"},
         .pack = {2, 3}, .roaming = 4},
        {.map = "caveroute3", .sky = Sky::ROCK, .backdrop = "volcano", .monsters = {"Dark Imp", "Scorpion"},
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

// {"map": entry, ...} of those places that have one.
std::string by_map(const std::function<std::string(const Place&)>& entry) {
    return '{' + joined(places(), ",\n", [&](const Place& place) {
        const std::string text = entry(place);
        return text.empty() ? "" : in_quotes(place.map) + ':' + text;
    }) + "}\n";
}

std::string inhabitants(const Place& place) {
    if (place.monsters.empty()) return "";
    const auto [fewest, most] = place.pack;
    return object({
        {"monsters", listed(place.monsters, in_quotes)},
        {"count", most ? '[' + std::to_string(fewest) + ',' + std::to_string(most) + ']' : ""},
        {"roaming", place.roaming ? std::to_string(place.roaming) : ""},
        {"ambush_chance", place.ambushes ? share(place.ambushes) : ""},
        {"trigger_range", std::string(place.notice)},
    });
}

}  // namespace

std::vector<File> place_files() {
    return {
        {"map_monsters.json", by_map(inhabitants)},
        {"map_backgrounds.json",
         by_map([](const Place& place) { return place.backdrop.empty() ? "" : in_quotes(place.backdrop); })},
        {"cloud_excluded_maps.json", maps_where([](const Place& place) { return place.sky != Sky::OPEN; })},
        {"night_excluded_maps.json", maps_where([](const Place& place) { return place.sky == Sky::ROOF; })},
        {"always_dark_maps.json", maps_where([](const Place& place) { return place.sky == Sky::ROCK; })},
        {"firefly_maps.json", maps_where([](const Place& place) { return place.fireflies; })},
    };
}

}  // namespace tables
