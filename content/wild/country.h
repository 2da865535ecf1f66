// Builds a map of the open country: the town's plan reader, with letters of its own and the pieces of this folder.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "paint/sketch.h"
#include "town/site.h"
#include "wild/pieces.h"

namespace wild {

using paint::Point;

// One letter a tile, as town/site.h lists them, and these:
//   '  meadow where monsters roam     "  the same in tall grass        F  forest floor with monsters
//   m  bare rock with monsters        v  trodden earth with monsters
//   *  snow that never melts          _  the same with monsters
//   h  high ground under snow         z  water under snow and ice
// and these, which stand on whatever lies to their left:
//   A  apple tree       G  old oak      t  toadstools   n  small ones     g  glowing ones     a  windfall apples
//   o  rocks            u  stump        d  dark fern    e  light fern
using town::Plan;

// What looks different in one part of the world: the town's picture and the piece that is laid in its stead.
using Exchange = std::vector<std::pair<town::Art, Art>>;

// A piece of the town's or of this folder, by the left cell of its lowest row.
struct Thing {
    std::variant<town::Art, Art> art;
    int x, y;
};

// What players gather or dig for. `icon` is the row of its resource sheet, -1 where the name finds it.
struct Source {
    std::string_view skill, product;
    int level, difficulty, xp;
    town::Art picture;
    int icon = -1, winter_icon = -1;
};
inline constexpr Source COPPER{"Mining", "Copper Ore", 1, 1, 18, town::Art::ROCK},
    TIN{"Mining", "Tin Ore", 1, 2, 20, town::Art::ROCK, 6, 6}, IRON{"Mining", "Iron Ore", 5, 6, 28, town::Art::ROCK},
    COAL{"Mining", "Coal", 5, 6, 28, town::Art::ROCK, 7, 7},
    PINE_LOG{"Woodcutting", "Pine Log", 1, 1, 16, town::Art::STUMP, 6, 7},
    OAK_LOG{"Woodcutting", "Oak Log", 5, 6, 26, town::Art::STUMP, 0, 1},
    FISH{"Fishing", "Raw Fish", 1, 1, 14, town::Art::LILIES}, HERB{"Foraging", "Wild Herb", 1, 1, 12, town::Art::FERN},
    STRAWBERRIES{"Foraging", "Strawberries", 1, 1, 12, town::Art::BUSH},
    BLUEBERRIES{"Foraging", "Blueberries", 1, 1, 12, town::Art::BUSH};

class Country {
public:
    // The pads are those that links.cpp knows for `id`.
    Country(std::string_view id, const Plan& plan, Season season, Exchange exchange = {});

    Country(const Country&) = delete;

    town::Site& site() { return site_; }  // for bridges, lamps, houses and all else that the town has

    void place(const Thing& thing);
    void boss(int x, int y, std::string_view monster) { site_.document().boss(x, y, monster); }
    void sources(const Source& source, const std::vector<Point>& places);  // one side of each stays open
    void campfire(int x, int y);                                           // one can cook on it
    void fireflies(const std::vector<Point>& places);

    town::Land finish();

private:
    char letter(int x, int y) const;
    char soil(int x, int y) const;
    bool snow_at(int x, int y) const;
    void exchange_pictures();
    void lay_snow();
    void lay_moonlight();
    void raise(Art art, int left, int foot_row);
    void raise_cell(Art art, int column, int row, int x, int y, int foot_row);
    void stack(const maps::LayerGroup& layers, int x, int y, const maps::Tile& picture, int nearer);
    int in_front(int x, int y, int foot) const;
    maps::Tile own(int cell, int frames = 1) const;

    std::string_view id_;
    std::vector<std::string> plan_;
    Season season_;
    Exchange exchange_;
    std::vector<std::string> in_town_letters_;  // the town's plan reader looks into these
    town::Site site_;
    paint::Canvas town_sheet_;
    std::vector<Thing> of_town_, pieces_;
};

}  // namespace wild
