// A map under construction: puts pieces and surfaces on the right layers and refuses what would trap a player.
#pragma once

#include <functional>
#include <string>

#include "maps/reach.h"
#include "sheet.h"

namespace rooms {

using maps::Reach;

// A piece on a map: `x` and `y` are the left cell of its lowest row.
struct Placed {
    const Piece* piece;
    int x, y;
};

class Stage {
public:
    Stage(Sheet& sheet, std::string_view id, int width, int height);

    maps::Document& map() { return map_; }
    const maps::Document& map() const { return map_; }
    Sheet& sheet() const { return sheet_; }
    std::string_view id() const { return id_; }

    void ground(int x, int y, const maps::Tile& tile, bool blocked);
    void put(const Placed& placed);
    void over(int x, int y, const maps::Tile& tile);  // on top of what already lies there, below people

    bool free(int x, int y) const;
    void require(bool good, const std::string& trouble) const;  // stops the whole run with the map's name

private:
    void stack(maps::Layer lowest, int x, int y, const maps::Tile& tile);

    Sheet& sheet_;
    std::string_view id_;
    maps::Document map_;
};

}  // namespace rooms
