#include "wild/wild.h"

#include "town/borders.h"
#include "town/town.h"
#include "wild/links.h"
#include "wild/plans.h"

namespace wild {

namespace {

town::Ground ground_of(const maps::Tile& tile) {
    const bool own = tile.tileset == "wild.png" || tile.tileset == "wild_winter.png";
    for (const Art art : {Art::ROCK_GROUND, Art::ROCK_GROUND_CRACKED, Art::ROCK_GROUND_PEBBLES})
        if (own && tile.index == cell(art)) return town::Ground::ROCK;
    for (const Art art : {Art::ICE, Art::ICE_CRACKED})
        if (own && tile.index == cell(art)) return town::Ground::WATER;
    return town::ground_of(tile);
}

}  // namespace

void write_all(const output::Place& data) {
    for (const Season season : {Season::SUMMER, Season::WINTER}) {
        const std::string ending = season == Season::WINTER ? "_winter" : "";
        paint::write_png(data / ("tiles/wild" + ending + ".png"), wild::tileset(season));
        town::Borders borders(season == Season::WINTER ? "wild_borders_winter.png" : "wild_borders.png", season);
        borders.know("tileset.png", town::tileset(Season::SUMMER));
        borders.know("tileset_winter.png", town::tileset(Season::WINTER));
        borders.know("wild.png", wild::tileset(Season::SUMMER));
        borders.know("wild_winter.png", wild::tileset(Season::WINTER));
        const auto write = [&](const std::string& id, town::Land land) {
            borders.draw(land, ground_of);
            land.map.write(data / ("maps/" + id + ending + ".json"));
        };
        write("route1", route1(season));
        write("route2", route2(season));
        write("forest", forest(season));
        write("route3", route3(season));
        borders.write(data);
    }
    write_links(data);
}

}  // namespace wild
