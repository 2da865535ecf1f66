#include "town/town.h"

#include "town/borders.h"
#include "town/plan.h"

namespace town {

paint::Canvas tileset(Season season) {
    const Look look(season);
    Sheet sheet;
    paint_ground(sheet, look);
    paint_edges(sheet, look);
    paint_trees(sheet, look);
    paint_plants(sheet, look);
    paint_rocks(sheet, look);
    paint_roofs(sheet, look);
    paint_walls(sheet, look);
    paint_street(sheet, look);
    paint_props(sheet, look);
    paint_shore(sheet, look);
    return sheet.picture();
}

void write_all(const output::Place& data) {
    for (const Season season : {Season::SUMMER, Season::WINTER}) {
        const std::string ending = season == Season::WINTER ? "_winter" : "";
        write_png(data / ("tiles/tileset" + ending + ".png"), tileset(season));
        Borders borders(season == Season::WINTER ? "borders_winter.png" : "borders.png", season);
        borders.know("tileset.png", tileset(Season::SUMMER));
        borders.know("tileset_winter.png", tileset(Season::WINTER));
        Land land = wendlemoor(season);
        borders.draw(land);
        land.map.write(data / ("maps/wendlemoor" + ending + ".json"));
        borders.write(data);
    }
}

}  // namespace town
