#include "town/site.h"

#include <algorithm>
#include <stdexcept>

#include "maps/reach.h"
#include "maps/tileset.h"
#include "town/town.h"

namespace town {

using maps::Layer;

namespace {

constexpr std::string_view PLAIN_SHEET = "tileset.png", WINTER_SHEET = "tileset_winter.png";

constexpr maps::Light WINDOW_LIGHT{2, 170, 255, 160, 80}, DOOR_LIGHT{3, 120, 255, 170, 90};
constexpr maps::Light LAMP_LIGHT{7, 200, 255, 180, 100}, FIRE_LIGHT{7, 200, 255, 140, 60},
    FLOAT_LIGHT{3, 70, 255, 50, 0};
// A faint light colours the night more than it lifts it: the game never lets a glow sink below a certain strength.
constexpr maps::Light MOONLIGHT{8, 44, 100, 145, 255};

struct Tree {
    char letter;
    Art art;
    int trunk;  // the column of the stamp that stands on the letter
};
constexpr std::array TREES{Tree{'O', Art::OAK, 1},       Tree{'L', Art::LINDEN, 1}, Tree{'B', Art::BIRCH, 1},
                           Tree{'R', Art::BLOSSOM, 1},   Tree{'P', Art::PINE, 1},   Tree{'Y', Art::TALL_PINE, 1},
                           Tree{'D', Art::DEAD_TREE, 1}, Tree{'i', Art::BUSH, 0}};

const Tree* tree_of(char letter) {
    const auto found =
        std::find_if(TREES.begin(), TREES.end(), [&](const Tree& tree) { return tree.letter == letter; });
    return found == TREES.end() ? nullptr : &*found;
}

// How a thing stands: `low` rows lie below people and block the columns from `first` to `last`.
struct Footing {
    Art art;
    int low, first, last;
};
constexpr std::array FOOTINGS{Footing{Art::OAK, 1, 1, 2},        Footing{Art::LINDEN, 1, 1, 1},
                              Footing{Art::BLOSSOM, 1, 1, 1},    Footing{Art::BIRCH, 1, 1, 1},
                              Footing{Art::PINE, 1, 1, 1},       Footing{Art::TALL_PINE, 1, 1, 1},
                              Footing{Art::DEAD_TREE, 1, 1, 1},  Footing{Art::WELL, 2, 0, 1},
                              Footing{Art::STALL_RED, 2, 0, 2},  Footing{Art::STALL_BLUE, 2, 0, 2},
                              Footing{Art::BOAT, 2, 0, 2},       Footing{Art::FERN, 1, 1, 0},
                              Footing{Art::MUSHROOMS, 1, 1, 0},  Footing{Art::HERBS, 1, 1, 0},
                              Footing{Art::TALL_GRASS, 1, 1, 0}, Footing{Art::TALL_GRASS_THICK, 1, 1, 0},
                              Footing{Art::CABBAGES, 1, 1, 0},   Footing{Art::WHEAT, 1, 1, 0},
                              Footing{Art::LILIES, 1, 1, 0}};

Footing footing(Art art) {
    const auto found =
        std::find_if(FOOTINGS.begin(), FOOTINGS.end(), [&](const Footing& entry) { return entry.art == art; });
    return found == FOOTINGS.end() ? Footing{art, 1, 0, stamp(art).columns - 1} : *found;
}

// Chance by place: the same tile gets the same picture in every season and after every edit elsewhere.
int chance(int x, int y, int end) { return paint::Dice(std::to_string(x) + ' ' + std::to_string(y)).below(end); }

Art ground_art(char letter, int x, int y) {
    const int luck = chance(x, y, 100);
    const bool spaced = (x + y * 2) % 3 == 0;  // marked cells never touch
    switch (letter) {
        case ':': return !spaced ? Art::PATH : luck < 30 ? Art::PATH_PEBBLES : luck < 60 ? Art::PATH_RUTS : Art::PATH;
        case '#': return luck < 60 ? Art::COBBLES : luck < 93 ? Art::COBBLES_WORN : Art::COBBLES_MOSSY;
        case '=': return Art::PAVING;
        case 'f':
        case 'x':
        case 'F':
            return !spaced     ? Art::FOREST_FLOOR
                   : luck < 60 ? Art::FOREST_LEAVES
                   : luck < 80 ? Art::FOREST_ROOTS
                               : Art::FOREST_FLOOR;
        case 's':
        case 'k':
        case 'w': return Art::SOIL;
        case 'b':
        case 'C':
            return !spaced     ? Art::BASALT
                   : luck < 40 ? Art::BASALT_CRACKED
                   : luck < 55 ? Art::BASALT_EMBERS
                               : Art::BASALT;
        case '~':
        case 'r':
        case 'l': return (x + y * 2) % 5 == 0 ? Art::WATER : Art::WATER_CALM;  // what rests costs the game nothing
        case ',': {
            constexpr std::array BEDS{Art::FLOWERS_RED, Art::FLOWERS_GOLD, Art::FLOWERS_WHITE, Art::FLOWERS_BLUE};
            return BEDS[chance(x / 4, y / 4, 4)];
        }
        default: break;
    }
    if (!spaced || luck < 25) return Art::GRASS;
    return luck < 50   ? Art::GRASS_BLADES
           : luck < 72 ? Art::GRASS_TUFT
           : luck < 92 ? Art::GRASS_CLOVER
                       : Art::GRASS_PEBBLES;
}

enum class Kind { TURF, PATH, STREET, WATER, FOREST, ROCK };

Kind kind_of(char letter) {
    switch (letter) {
        case ':':
        case 's':
        case 'k':
        case 'w': return Kind::PATH;
        case '#':
        case '=': return Kind::STREET;
        case '~':
        case 'r':
        case 'l':
        case 'V': return Kind::WATER;
        case 'f':
        case 'x':
        case 'F': return Kind::FOREST;
        case 'b':
        case 'C': return Kind::ROCK;
        default: return Kind::TURF;
    }
}

Shape shape_of(char letter) {
    switch (letter) {
        case '^': return Shape::HIGH;
        case 'c':
        case 'V': return Shape::CLIFF;
        case 'C': return Shape::CRAG;
        default: return kind_of(letter) == Kind::WATER ? Shape::WATER : Shape::FLAT;
    }
}

// The roof's companion of the same colour: roofs, gables and dormers are named in the same order.
Art matching(Art first, Art roof) {
    return static_cast<Art>(static_cast<int>(first) + static_cast<int>(roof) - static_cast<int>(Art::ROOF_RED));
}

Art wall_art(char letter, bool loft, bool stone) {
    if (stone) switch (letter) {
            case '[': return Art::STONE_LEFT;
            case ']': return Art::STONE_RIGHT;
            case 'W': return Art::STONE_WINDOW;
            case 'D':
            case 'd': return Art::STONE_DOOR;
            default: return Art::STONE_PLAIN;
        }
    switch (letter) {
        case '[': return loft ? Art::LOFT_LEFT : Art::WALL_LEFT;
        case ']': return loft ? Art::LOFT_RIGHT : Art::WALL_RIGHT;
        case '\\': return loft ? Art::LOFT_BRACE : Art::WALL_BRACE;
        case '/': return loft ? Art::LOFT_BRACE_BACK : Art::WALL_BRACE_BACK;
        case 'W': return loft ? Art::LOFT_WINDOW : Art::WALL_WINDOW;
        case 'D':
        case 'd':
        case 'O': return Art::WALL_DOOR;
        default: return loft ? Art::LOFT_PLAIN : Art::WALL_PLAIN;
    }
}

}  // namespace

Site::Site(const Plan& plan, Season season)
    : plan_(plan),
      season_(season),
      document_(static_cast<int>(plan.at(0).size()), static_cast<int>(plan.size())),
      terrain_(document_.width(), document_.height()),
      sheet_(tileset(season)),
      spots_(plan.size() * plan[0].size()) {
    for (std::size_t y = 0; y < plan.size(); ++y)
        if (plan[y].size() != plan[0].size())
            throw std::invalid_argument("row " + std::to_string(y) + " of a plan has another length");
    lay_ground();
    lay_terrain();
}

// What the ground is: a tree stands on the same as its nearest neighbour in the row, but never on half a path.
char Site::letter(int x, int y) const {
    x = std::clamp(x, 0, document_.width() - 1), y = std::clamp(y, 0, document_.height() - 1);
    const std::string_view row = plan_[y];
    if (!tree_of(row[x])) return row[x];
    const auto neighbour = [&](int step) {
        int at = x, away = 0;
        while (at >= 0 && at < document_.width() && tree_of(row[at])) at += step, ++away;
        return at >= 0 && at < document_.width() ? std::pair{away, row[at]} : std::pair{document_.width(), '.'};
    };
    const auto left = neighbour(-1), right = neighbour(1);
    const char nearest = left.first <= right.first ? left.second : right.second;
    const Kind kind = kind_of(nearest);
    const bool whole = kind_of(left.second) == kind_of(right.second);
    return whole || (kind != Kind::PATH && kind != Kind::WATER) ? nearest : '.';
}

// Cells without a pixel are left out, and a full one hides all below it: both keep the document small.
void Site::add(std::vector<Picture> Spot::*pile, int x, int y, Picture picture) {
    if (!inside(x, y)) return;
    const int left = picture.cell % SHEET_COLUMNS * CELL, top = picture.cell / SHEET_COLUMNS * CELL;
    int painted = 0, full = 0;
    for (int row = 0; row < CELL; ++row)
        for (int column = 0; column < CELL; ++column) {
            const int alpha = sheet_.get(left + column, top + row).a;
            painted += alpha != 0, full += alpha == 255;
        }
    if (painted == 0) return;
    auto& pictures = spot(x, y).*pile;
    picture.full = full == CELL * CELL;
    if (picture.full) pictures.clear();
    pictures.push_back(picture);
}

void Site::lay_ground() {
    for (int y = 0; y < document_.height(); ++y)
        for (int x = 0; x < document_.width(); ++x) {
            const char here = plan_[y][x], soil = letter(x, y);
            const Art art = ground_art(soil, x, y);
            spot(x, y).ground = {tile(art), stamp(art).columns};
            lay_street_end(x, y);
            switch (here) {
                case '~': document_.block(x, y); break;
                case 'r': document_.block(x, y), place(Art::REEDS, x, y); break;
                case 'l': document_.block(x, y), place(Art::LILIES, x, y); break;
                case ';': place(chance(x, y, 2) ? Art::TALL_GRASS : Art::TALL_GRASS_THICK, x, y); break;
                case '"': place(Art::TALL_GRASS_THICK, x, y), document_.encounter(x, y); break;
                case 'F': document_.encounter(x, y); break;
                case 'k': place(Art::CABBAGES, x, y); break;
                case 'w': place(Art::WHEAT, x, y); break;
                case 'V': lay_waterfall(x, y); break;
                case '+':
                case '%': {
                    const auto joined = [&](int dx, int dy) {
                        return inside(x + dx, y + dy) && plan_[y + dy][x + dx] == here;
                    };
                    const unsigned sides =
                        joined(0, -1) * NORTH + joined(1, 0) * EAST + joined(0, 1) * SOUTH + joined(-1, 0) * WEST;
                    add(&Spot::under, x, y,
                        {stamp(here == '+' ? Art::FENCE : Art::LOW_WALL).at(static_cast<int>(sides))});
                    document_.block(x, y);
                    break;
                }
                default:
                    if (const Tree* tree = tree_of(here)) place(tree->art, x - tree->trunk, y);
            }
        }
}

// Nobody climbs over the edge of high ground; steps and caves are the ways up.
void Site::lay_terrain() {
    for (int y = 0; y < document_.height(); ++y)
        for (int x = 0; x < document_.width(); ++x) terrain_.at(x, y) = {shape_of(letter(x, y)), letter(x, y) == 'x'};
    for (int y = 0; y < document_.height(); ++y)
        for (int x = 0; x < document_.width(); ++x) {
            const auto [shape, thicket] = terrain_.at(x, y);
            if (thicket || shape == Shape::CLIFF || shape == Shape::CRAG || terrain_.is_rim(x, y))
                document_.block(x, y);
        }
}

void Site::lay_waterfall(int x, int y) {
    int row = 0;
    while (row < 2 && y - row > 0 && plan_[y - row - 1][x] == 'V') ++row;
    spot(x, y).ground = {tile(Art::WATERFALL, 0, row), WATER_FRAMES};
}

// Single stones reach out over a path; all other borders are drawn when the map is finished.
void Site::lay_street_end(int x, int y) {
    if (kind_of(letter(x, y)) != Kind::PATH) return;
    const auto street = [&](int dx, int dy) { return kind_of(letter(x + dx, y + dy)) == Kind::STREET; };
    const unsigned sides = street(0, -1) * NORTH + street(1, 0) * EAST + street(0, 1) * SOUTH + street(-1, 0) * WEST;
    if (sides) add(&Spot::under, x, y, {stamp(Art::COBBLE_EDGE).at(static_cast<int>(sides))});
}

void Site::place(Art art, int x, int y) { things_.push_back({art, x, y}); }

void Site::hang(Art art, int x, int y) { hung_.push_back({art, x, y}); }

void Site::raise(const Thing& thing) {
    const Stamp place = stamp(thing.art);
    const Footing foot = footing(thing.art);
    for (int row = 0; row < place.rows; ++row)
        for (int column = 0; column < place.columns; ++column) {
            const int x = thing.x + column, y = thing.y - place.rows + 1 + row;
            const bool low = place.rows - row <= foot.low;
            add(low ? &Spot::under : &Spot::over, x, y, {place.cell(column, row)});
            if (low && column >= foot.first && column <= foot.last && inside(x, y)) document_.block(x, y);
        }
}

void Site::house(const House& house) {
    houses_.push_back(house);
    const int width = static_cast<int>(house.facade.size());
    const auto wall = [&](std::string_view facade, int foot, bool loft) {
        for (int column = 0; column < width; ++column) {
            const int x = house.x + column;
            const Art art = wall_art(facade[column], loft, house.stone);
            for (int row = 0; row < 2; ++row) {
                add(&Spot::under, x, foot - 1 + row, {tile(art, 0, row)});
                document_.block(x, foot - 1 + row);
            }
            const int custom = (house.x + house.y) % stamp(Art::DOOR_SHUT).columns; // what hangs on the door
            if (facade[column] == 'd')
                for (int row = 0; row < 2; ++row)
                    add(&Spot::under, x, foot - 1 + row, {tile(Art::DOOR_SHUT, custom, row)});
            if (facade[column] == 'W') light(x, foot - 1, WINDOW_LIGHT);
            if (facade[column] == 'O')
                add(&Spot::under, x, foot, {tile(Art::CURTAIN)}), light(x, foot, WINDOW_LIGHT), free(x, foot);
            if (facade[column] != 'D') continue;
            light(x, foot, DOOR_LIGHT), free(x, foot);
            document_.door(x, foot, {season_ == Season::WINTER ? WINTER_SHEET : PLAIN_SHEET, tile(house.door)});
            if (!house.link.empty()) pad(x, foot, house.link);
        }
    };
    wall(house.facade, house.y, false);
    if (!house.loft.empty()) wall(house.loft, house.y - 2, true);
    if (house.sign != Art::COUNT) add(&Spot::under, house.x + house.sign_at, house.y - 1, {tile(house.sign)});
    const int eaves = house.y - (house.loft.empty() ? 2 : 4);
    for (int column = 0; column < width; ++column)
        for (int row = 0; row < 2; ++row) document_.block(house.x + column, eaves - row);
}

void Site::raise_roof(const House& house, int eaves) {
    const int width = static_cast<int>(house.facade.size());
    for (int column = 0; column < width; ++column)
        for (int row = 0; row < 3; ++row)
            add(&Spot::over, house.x + column, eaves - 2 + row,
                {tile(house.roof,
                      column == 0           ? 0
                      : column == width - 1 ? 2
                                            : 1,
                      row)});
    if (house.chimney >= 0) {
        const Art art = season_ == Season::WINTER ? (house.stone ? Art::SNOWY_CHIMNEY : Art::SNOWY_CHIMNEY_BRICK)
                                                  : (house.stone ? Art::CHIMNEY : Art::CHIMNEY_BRICK);
        add(&Spot::over, house.x + house.chimney, eaves - 2, {tile(art), 1, true});
    }
    for (const int dormer : house.dormers)
        add(&Spot::over, house.x + dormer, eaves - 1, {tile(matching(Art::DORMER_RED, house.roof))});
    for (const int gable : house.gables) light(house.x + gable + 2, eaves, WINDOW_LIGHT);
    for (const int gable : house.gables)
        for (int column = 0; column < 5; ++column)
            for (int row = 0; row < 3; ++row)
                add(&Spot::over, house.x + gable + column, eaves - 2 + row,
                    {tile(matching(Art::GABLE_RED, house.roof), column, row)});
}

void Site::pier(int x, int y, int columns, int rows) {
    const auto third = [](int at, int count) { return at == 0 ? 0 : at == count - 1 ? 2 : 1; };
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            add(&Spot::under, x + column, y + row, {tile(Art::PIER, third(column, columns), third(row, rows))});
            free(x + column, y + row);
        }
}

// The road goes on between the parapets.
void Site::bridge(int x, int y, int columns, int deck_rows) {
    for (int row = 0; row < deck_rows + 2; ++row)
        for (int column = 0; column < columns; ++column) {
            const int side = column < 2 ? column : std::max(2, column - columns + 5), at_x = x + column, at_y = y + row;
            const bool deck = row > 0 && row <= deck_rows;
            if (deck) add(&Spot::under, at_x, at_y, {tile(ground_art(letter(x - 1, at_y), at_x, at_y))});
            if (row <= 1 || !deck) add(&Spot::under, at_x, at_y, {tile(Art::BRIDGE, side, deck ? 1 : row ? 2 : 0)});
            document_.block(at_x, at_y, !deck);
        }
}

void Site::cave(int x, int y, std::string_view link) {
    for (int row = 0; row < 2; ++row)
        for (int column = 0; column < 3; ++column)
            add(&Spot::under, x - 1 + column, y - 1 + row, {tile(Art::CAVE_MOUTH, column, row)});
    free(x, y);
    pad(x, y, link);
}

void Site::campfire(int x, int y) {
    add(&Spot::under, x, y, {tile(Art::CAMPFIRE), WATER_FRAMES, true});
    document_.block(x, y);
    light(x, y, FIRE_LIGHT);
}

void Site::mill_wheel(int x, int y) {
    for (int i = 0; i < 4; ++i) {
        add(&Spot::under, x + i % 2, y - 1 + i / 2, {stamp(Art::MILL_WHEEL).at(i * WATER_FRAMES), WATER_FRAMES});
        document_.block(x + i % 2, y - 1 + i / 2);
    }
}

void Site::lamp(int x, int y) {
    place(Art::LAMP, x, y);
    light(x, y - 1, LAMP_LIGHT);
}

void Site::floating_light(int x, int y) {
    add(&Spot::under, x, y, {tile(Art::FLOATING_LIGHT)});
    light(x, y, FLOAT_LIGHT), light(x, y + 1, FLOAT_LIGHT);  // the second one is its reflection
}

void Site::moonlight(int x, int y) { light(x, y, MOONLIGHT); }

void Site::ivy(int x, int y) {
    for (int row = 0; row < 2; ++row) add(&Spot::under, x, y - 1 + row, {tile(Art::IVY, 0, row)});
}

void Site::node(int x, int y, maps::Node node, Art ready) {
    const bool fire = ready == Art::CAMPFIRE;
    node.ready = {season_ == Season::WINTER && !fire ? WINTER_SHEET : PLAIN_SHEET, tile(ready),
                  fire ? WATER_FRAMES : 1};
    document_.node(x, y, node);
}

maps::Tile Site::tile_of(const Picture& picture) const {
    const bool plain = picture.plain || season_ == Season::SUMMER;
    return {plain ? PLAIN_SHEET : WINTER_SHEET, picture.cell, picture.frames};
}

maps::Document& Site::lay_pictures() {
    // From the far end to the near one, so that what stands in front also lies on top.
    std::stable_sort(things_.begin(), things_.end(), [](const Thing& a, const Thing& b) { return a.y < b.y; });
    std::stable_sort(houses_.begin(), houses_.end(), [](const House& a, const House& b) { return a.y < b.y; });
    std::size_t next = 0;
    for (const House& house : houses_) {
        while (next < things_.size() && things_[next].y < house.y) raise(things_[next++]);
        raise_roof(house, house.y - (house.loft.empty() ? 2 : 4));
    }
    while (next < things_.size()) raise(things_[next++]);
    for (const Thing& thing : hung_)
        for (int row = 0, rows = stamp(thing.art).rows; row < rows; ++row)
            add(&Spot::over, thing.x, thing.y - rows + 1 + row, {tile(thing.art, 0, row)});

    for (int y = 0; y < document_.height(); ++y)
        for (int x = 0; x < document_.width(); ++x) {
            const Spot& here = spot(x, y);
            // What is wholly covered is left out: the document stays small and the game draws less. The ground is still
            // needed to draw its borders.
            const auto covers = [](const auto& pictures) { return !pictures.empty() && pictures[0].full; };
            document_.put(Layer::GROUND, x, y, tile_of(here.ground));
            const auto pile_up = [&](const std::vector<Picture>& pictures, const maps::LayerGroup& layers) {
                const std::size_t skip = pictures.size() > layers.size() ? pictures.size() - layers.size() : 0;
                for (std::size_t i = skip; i < pictures.size(); ++i)
                    document_.put(layers[i - skip], x, y, tile_of(pictures[i]));
            };
            if (!covers(here.over)) pile_up(here.under, maps::UNDER);
            pile_up(here.over, maps::OVER);
        }
    return document_;
}

void Site::close_edges() {
    const int width = document_.width(), height = document_.height();
    const maps::Reach reach(document_, document_.pads());
    const bool mountain = std::any_of(plan_.begin(), plan_.end(), [](auto row) { return row.find('C') != row.npos; });
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int inland = std::min({x, y, width - 1 - x, height - 1 - y});
            Terrain::Spot& here = terrain_.at(x, y);
            // In the woods the undergrowth comes a little further, so that it is no hedge.
            const bool closes = inland == 0 || (inland == 1 && letter(x, y) == 'f' && chance(x, y, 5) < 3);
            const bool open = here.shape == Shape::FLAT || (here.shape == Shape::HIGH && reach.at(x, y));
            const bool pad = !document_.cell(Layer::TELEPORT, x, y).empty();
            if (!closes || !open || pad || here.thicket || plan_[y][x] == '+') continue;
            if (mountain && y < height - 1) here.shape = Shape::CRAG;
            else here.thicket = true;
            document_.block(x, y);
        }
}

// A road that goes on behind a river can be walked over it in its whole width.
void Site::require_crossings() const {
    constexpr std::string_view WATER = "~rl", ROAD = ":#";
    constexpr std::size_t WIDEST = 6;
    for (int y = 0; y < static_cast<int>(plan_.size()); ++y) {
        const std::string_view row = plan_[y];
        for (std::size_t from = 0, to = 0; (from = row.find_first_of(WATER, to)) != row.npos;) {
            to = std::min(row.find_first_not_of(WATER, from), row.size());
            const bool crossed = from > 0 && to < row.size() && to - from <= WIDEST &&
                                 ROAD.find(row[from - 1]) != ROAD.npos && ROAD.find(row[to]) != ROAD.npos;
            for (std::size_t x = from; crossed && x < to; ++x)
                if (document_.blocked(static_cast<int>(x), y))
                    throw std::logic_error("a road ends in the water at " + std::to_string(x) + ", " +
                                           std::to_string(y));
        }
    }
}

Land Site::close(const maps::Pictures& others) {
    // Both seasons go by the pictures of summer, so that they block alike.
    const paint::Canvas summer = tileset(Season::SUMMER);
    const auto picture = [&](const maps::Tile& tile) {
        const bool own = tile.tileset == PLAIN_SHEET || tile.tileset == WINTER_SHEET;
        return own ? maps::cell_of(summer, tile.index) : others(tile);
    };
    maps::lower_last_leaves(document_, picture);
    maps::close_hideouts(document_, picture);
    close_edges();
    require_crossings();
    return {document_, terrain_};
}

}  // namespace town
