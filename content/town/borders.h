// Where two kinds of ground meet, the line between them takes its own way: it rounds corners off and turns stairs of
// tiles into slopes. What blocks the way still follows the tiles.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "maps/tileset.h"
#include "town/terrain.h"

namespace town {

// From low to high: the higher one hangs over the lower one's edge.
enum class Ground { WATER, PATH, SOIL, STREET, ROCK, FOREST, GRASS, SNOW, NONE };

Ground ground_of(const maps::Tile& tile); // of the outdoor tilesets; NONE for all that isn't ground

class Borders {
public:
    // `name` is the tileset that the new cells go to; one for each season.
    Borders(std::string_view name, Season season) : season_(season), sheet_(name, 64, 128) {}

    // A tileset that maps use, by its file name.
    void know(std::string_view tileset, const paint::Canvas& picture) {
        pictures_.insert_or_assign(std::string(tileset), picture);
    }

    // Draws the lines between all kinds of ground. Call it last: it also paints the terrain into the ground, and drops
    // the ground below what hides it, which keeps the document small.
    void draw(Land& land, const std::function<Ground(const maps::Tile&)>& ground = ground_of);

    void write(const output::Place& data) const { write_png(data / "tiles" / sheet_.name(), sheet_.used_part()); }

private:
    paint::Canvas picture(const maps::Tile& tile) const;

    Season season_;
    maps::Tileset sheet_;
    std::map<std::string, paint::Canvas, std::less<>> pictures_;
};

} // namespace town
