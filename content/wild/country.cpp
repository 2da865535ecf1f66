#include "wild/country.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <string>

#include "maps/reach.h"
#include "maps/tileset.h"
#include "town/foreground.h"
#include "town/town.h"
#include "wild/links.h"

namespace wild {

using maps::Layer, maps::OVER, maps::UNDER;

namespace {

constexpr std::string_view SHEET = "wild.png", WINTER_SHEET = "wild_winter.png";
constexpr std::string_view TOWN_SHEET = "tileset.png", TOWN_WINTER_SHEET = "tileset_winter.png";
constexpr int SAIL_TIME = 350;  // a mill turns at its ease

// Small things stand on whatever lies to their left.
constexpr char SAME = 0;

struct Letter {
    char here, town;
    bool monsters = false;
    std::variant<town::Art, Art> art = Art::COUNT;
    int trunk = 0;  // the column that stands on the letter
};
constexpr std::array LETTERS{
    Letter{'\'', '.', true},
    Letter{'m', 'b', true},
    Letter{'v', ':', true},
    Letter{'*', '.'},
    Letter{'_', '.', true},
    Letter{'h', '^'},
    Letter{'z', '~'},
    Letter{'A', SAME, false, Art::APPLE_TREE, 1},
    Letter{'G', SAME, false, Art::OLD_OAK, 2},
    Letter{'t', SAME, false, Art::TOADSTOOLS},
    Letter{'n', SAME, false, Art::SMALL_TOADSTOOLS},
    Letter{'g', SAME, false, Art::GLOWCAPS},
    Letter{'d', SAME, false, Art::DARK_FERN},
    Letter{'a', SAME, false, Art::APPLES},
    Letter{'o', SAME, false, town::Art::ROCKS},
    Letter{'u', SAME, false, town::Art::STUMP},
    Letter{'e', SAME, false, town::Art::FERN},
};

const Letter* letter_of(char letter) {
    const auto found =
        std::find_if(LETTERS.begin(), LETTERS.end(), [&](const Letter& one) { return one.here == letter; });
    return found == LETTERS.end() ? nullptr : &*found;
}

// The town's trees by their letters; the trunk is always the second column.
constexpr std::array<std::pair<char, town::Art>, 7> TREES{{{'O', town::Art::OAK},
                                                           {'L', town::Art::LINDEN},
                                                           {'B', town::Art::BIRCH},
                                                           {'R', town::Art::BLOSSOM},
                                                           {'P', town::Art::PINE},
                                                           {'Y', town::Art::TALL_PINE},
                                                           {'D', town::Art::DEAD_TREE}}};

bool is_tree(char letter) {
    return std::any_of(TREES.begin(), TREES.end(), [&](const auto& tree) { return tree.first == letter; }) ||
           letter == 'A' || letter == 'G';
}

// Trees come up in a thicket wherever their crowns cover nothing else, and no other tree stands close by.
std::vector<std::string> wooded(std::vector<std::string> rows) {
    const int height = static_cast<int>(rows.size()), width = static_cast<int>(rows[0].size());
    const auto any = [&](int left, int top, int right, int bottom, const auto& test) {
        for (int y = std::max(top, 0); y <= std::min(bottom, height - 1); ++y)
            for (int x = std::max(left, 0); x <= std::min(right, width - 1); ++x)
                if (test(rows[y][x])) return true;
        return false;
    };
    paint::Dice dice(rows.front());
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const bool room = !any(x - 1, y - 2, x + 1, y, [](char one) { return one != 'x'; }) &&
                              !any(x - 2, y - 1, x + 2, y + 1, is_tree);
            if (room && dice.chance(60)) rows[y][x] = "PPPLB"[dice.below(5)];
        }
    return rows;
}

std::vector<std::string> translated(std::vector<std::string> result) {
    for (std::string& row : result) {
        char left = '.';
        for (char& letter : row) {
            if (const Letter* own = letter_of(letter)) letter = own->town == SAME ? left : own->town;
            if (!is_tree(letter)) left = letter;
        }
    }
    return result;
}

bool painted(const paint::Canvas& sheet, int cell, int frames = 1) {
    const int columns = sheet.width() / town::CELL;
    const paint::Canvas picture =
        sheet.part(cell % columns * town::CELL, cell / columns * town::CELL, town::CELL * frames, town::CELL);
    return std::any_of(picture.pixels().begin(), picture.pixels().end(),
                       [](paint::Colour pixel) { return pixel.a != 0; });
}

std::vector<Point> pads_of(std::string_view map) {
    std::vector<Point> pads;
    for (const Way& way : ways())
        for (const Place& place : {way.one, way.other})
            if (place.map == map) pads.push_back({place.x, place.y});
    return pads;
}

// Monsters stay where people come by, but leave newcomers a few steps of peace.
void settle_monsters(maps::Document& map) {
    constexpr int PEACE = 6;
    const std::vector<Point> pads = map.pads();
    const maps::Reach reach(map, pads);
    for (int y = 0; y < map.height(); ++y)
        for (int x = 0; x < map.width(); ++x) {
            const bool near = std::any_of(pads.begin(), pads.end(), [&](Point pad) {
                return (pad.x - x) * (pad.x - x) + (pad.y - y) * (pad.y - y) <= PEACE * PEACE;
            });
            if (near || !reach.at(x, y)) map.clear(Layer::ENCOUNTER, x, y);
        }
}

}  // namespace

Country::Country(std::string_view id, const Plan& plan, Season season, Exchange exchange)
    : id_(id),
      plan_(wooded(town::with_foreground(plan, pads_of(id)))),
      season_(season),
      exchange_(std::move(exchange)),
      in_town_letters_(translated(plan_)),
      site_({in_town_letters_.begin(), in_town_letters_.end()}, season),
      town_sheet_(town::tileset(season)) {
    for (int y = 0; y < static_cast<int>(plan_.size()); ++y)
        for (int x = 0; x < static_cast<int>(plan_[y].size()); ++x) {
            if (y >= static_cast<int>(plan.size())) site_.document().block(x, y);
            const auto tree =
                std::find_if(TREES.begin(), TREES.end(), [&](auto& entry) { return entry.first == plan_[y][x]; });
            if (tree != TREES.end()) of_town_.push_back({tree->second, x - 1, y});
            const Letter* own = letter_of(plan_[y][x]);
            if (!own) continue;
            if (own->monsters) site_.document().encounter(x, y);
            if (own->art != std::variant<town::Art, Art>(Art::COUNT)) place({own->art, x - own->trunk, y});
        }
}

char Country::letter(int x, int y) const {
    const int height = static_cast<int>(plan_.size()), width = static_cast<int>(plan_[0].size());
    return plan_[std::clamp(y, 0, height - 1)][std::clamp(x, 0, width - 1)];
}

void Country::place(const Thing& thing) {
    const auto* of_town = std::get_if<town::Art>(&thing.art);
    if (of_town) site_.place(*of_town, thing.x, thing.y);
    (of_town ? of_town_ : pieces_).push_back(thing);
}

void Country::sources(const Source& source, const std::vector<Point>& places) {
    for (const Point& place : places)
        site_.node(place.x, place.y,
                   {.skill = source.skill,
                    .product = source.product,
                    .difficulty = source.difficulty,
                    .xp = source.xp,
                    .min_level = source.level,
                    .icon = season_ == Season::WINTER ? source.winter_icon : source.icon,
                    .ready = {}},
                   source.picture);
}

void Country::campfire(int x, int y) {
    site_.campfire(x, y);
    site_.node(x, y, {.skill = "Cooking", .product = "", .ready = {}}, town::Art::CAMPFIRE);
}

void Country::fireflies(const std::vector<Point>& places) {
    for (const Point& place : places) site_.light(place.x, place.y, {2, 70, 190, 255, 110});
}

void Country::exchange_pictures() {
    maps::Document& map = site_.document();
    for (int layer = 0; layer <= static_cast<int>(Layer::OBJECT8); ++layer)
        for (int y = 0; y < map.height(); ++y)
            for (int x = 0; x < map.width(); ++x) {
                const maps::Tile tile = map.tile(static_cast<Layer>(layer), x, y);
                if (tile.tileset.empty()) continue;
                for (const auto& [from, to] : exchange_)
                    if (tile.index == town::tile(from)) map.put(static_cast<Layer>(layer), x, y, own(cell(to)));
            }
}

// What a small thing stands on lies to its left.
char Country::soil(int x, int y) const {
    const Letter* own = letter_of(letter(x, y));
    while (own && own->town == SAME && x > 0) own = letter_of(letter(--x, y));
    return letter(x, y);
}

bool Country::snow_at(int x, int y) const {
    const auto snow = [&](int column) {
        return std::string_view("*_hz").find(soil(column, y)) != std::string_view::npos;
    };
    return snow(x) || (is_tree(letter(x, y)) && (snow(x - 1) || snow(x + 1)));
}

// In summer the winter sheet's pictures are taken where snow lies all year, and for what stands at its edge.
void Country::lay_snow() {
    if (season_ == Season::WINTER) return;
    maps::Document& map = site_.document();
    const auto freeze = [&](Layer layer, int x, int y) {
        maps::Tile tile = map.tile(layer, x, y);
        if (tile.tileset != TOWN_SHEET) return;
        tile.tileset = TOWN_WINTER_SHEET;
        map.put(layer, x, y, tile);
    };
    for (int y = 0; y < map.height(); ++y)
        for (int x = 0; x < map.width(); ++x) {
            const auto snow = [&](int dx, int dy) { return snow_at(x + dx, y + dy); };
            if (snow(0, 0)) freeze(Layer::GROUND, x, y);
            bool beside = false;
            for (int i = 0; i < 9; ++i) beside |= snow(i % 3 - 1, i / 3 - 1);
            if (beside)
                for (const Layer layer : UNDER) freeze(layer, x, y);
            // Crowns are white when the ground below them is.
            for (int down = 0; down < 5; ++down)
                if (snow_at(x - 1, y + down) || snow_at(x, y + down) || snow_at(x + 1, y + down))
                    for (const Layer layer : OVER) freeze(layer, x, y);
        }
}

// How many of the town's things stand nearer than `foot` and cover this cell.
int Country::in_front(int x, int y, int foot) const {
    return static_cast<int>(std::count_if(of_town_.begin(), of_town_.end(), [&](const Thing& thing) {
        const town::Stamp stamp = town::stamp(std::get<town::Art>(thing.art));
        const int column = x - thing.x, row = y - (thing.y - stamp.rows + 1);
        return thing.y > foot && column >= 0 && column < stamp.columns && row >= 0 && row < stamp.rows &&
               painted(town_sheet_, stamp.cell(column, row));
    }));
}

maps::Tile Country::own(int cell, int frames) const {
    return {season_ == Season::WINTER ? WINTER_SHEET : SHEET, cell, frames, SAIL_TIME};
}

void Country::raise_cell(Art art, int column, int row, int x, int y, int foot_row) {
    maps::Document& map = site_.document();
    if (x < 0 || y < 0 || x >= map.width() || y >= map.height()) return;
    const Piece& what = piece(art);
    const int low = row - what.rows + static_cast<int>(what.footprint.size());
    const char foot = low < 0 ? ' ' : what.footprint[low][column];
    if (foot == '#' || foot == '=') map.block(x, y, foot != '=');
    const int number = cell(art, column, row);
    if (!painted(wild::tileset(season_), number, what.frames)) return;

    if (foot == ' ') return stack(OVER, x, y, own(number, what.frames), in_front(x, y, foot_row));
    stack(UNDER, x, y, own(number, what.frames), foot == '.' ? 4 : 0);
}

// Adds a picture to a pile, below the `nearer` topmost ones.
void Country::stack(const maps::LayerGroup& layers, int x, int y, const maps::Tile& picture, int nearer) {
    maps::Document& map = site_.document();
    std::vector<maps::Tile> pile;
    for (const Layer layer : layers)
        if (const maps::Tile tile = map.tile(layer, x, y); !tile.tileset.empty()) pile.push_back(tile);
    pile.insert(pile.end() - std::min<int>(nearer, static_cast<int>(pile.size())), picture);
    if (pile.size() > layers.size()) pile.erase(pile.begin());  // the lowest one is hidden anyway
    for (std::size_t i = 0; i < pile.size(); ++i) map.put(layers[i], x, y, pile[i]);
}

void Country::raise(Art art, int left, int foot_row) {
    const Piece& what = piece(art);
    if (what.shine.light.radius)
        site_.light(left + what.shine.column, foot_row - what.rows + 1 + what.shine.row, what.shine.light);
    for (int row = 0; row < what.rows; ++row)
        for (int column = 0; column < what.columns; ++column)
            raise_cell(art, column, row, left + column, foot_row - what.rows + 1 + row, foot_row);
}

// Moonlight, so that one sees at night what waits on the land, and the way through it best.
void Country::lay_moonlight() {
    constexpr maps::Light ON_LAND{10, 110, 14, 32, 120}, ON_ROADS{6, 60, 34, 50, 96};
    constexpr int APART_X = 9, APART_Y = 7, ON_ROADS_APART = 6;
    const maps::Document& map = site_.document();
    std::vector<Point> lit;
    const auto each = [&](const auto& act) {
        for (int y = 0; y < map.height(); ++y)
            for (int x = 0; x < map.width(); ++x) act(x, y);
    };
    each([&](int x, int y) {
        if (!map.cell(Layer::LIGHT, x, y).empty()) lit.push_back({x, y});
    });
    each([&](int x, int y) {
        const bool near = std::any_of(lit.begin(), lit.end(), [&](Point one) {
            return std::hypot(one.x - x, one.y - y) < ON_ROADS_APART;
        });
        if (near || std::string_view(":#v").find(letter(x, y)) == std::string_view::npos) return;
        site_.light(x, y, ON_ROADS);
        lit.push_back({x, y});
    });
    for (int y = APART_Y / 2, row = 0; y < map.height(); y += APART_Y, ++row)
        for (int x = row % 2 * APART_X / 2; x < map.width(); x += APART_X)
            if (map.cell(Layer::LIGHT, x, y).empty()) site_.light(x, y, ON_LAND);
}

town::Land Country::finish() {
    lay_moonlight();
    for (const Way& way : ways()) {
        if (way.one.map == id_) site_.pad(way.one.x, way.one.y, link_name(way.one, way.other, way.lane));
        if (way.other.map == id_) site_.pad(way.other.x, way.other.y, link_name(way.other, way.one, way.lane));
    }
    site_.lay_pictures();
    exchange_pictures();
    lay_snow();
    std::stable_sort(pieces_.begin(), pieces_.end(), [](const Thing& a, const Thing& b) { return a.y < b.y; });
    for (const Thing& thing : pieces_) raise(std::get<Art>(thing.art), thing.x, thing.y);
    town::Land land =
        site_.close([](const maps::Tile& tile) { return maps::cell_of(wild::tileset(Season::SUMMER), tile.index); });
    settle_monsters(land.map);
    return land;
}

}  // namespace wild
