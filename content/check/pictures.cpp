// What the maps draw lies on their tilesets, winter changes nothing but pictures, and every sheet has the size and the
// feet that the game counts on.
#include <algorithm>

#include "check/world.h"

namespace check {
namespace {

constexpr int CELL = 16;
constexpr std::size_t LARGEST = 600'000; // bytes; the server reads whole documents

int cells_of(const World& world, std::string_view tileset) {
    const Point size = world.size_of("tiles/" + std::string(tileset));
    return size.x / CELL * (size.y / CELL);
}

void check_tiles(const World& world, const Map& map, Report& report) {
    const qm::MapDocument& document = map.document;
    std::set<std::string> told; // one wrong picture often lies in a hundred places
    const auto check = [&](const qm::TileRef& tile, Point at, std::string_view what) {
        if (!tile) return;
        const std::string tileset(document.tileset_of(tile));
        const int cells = cells_of(world, tileset);
        int last = tile.index;
        if (tile.animation) // no animation of ours is longer than a minute
            for (int ms = 0; ms < 60'000; ms += 50) last = std::max(last, static_cast<int>(document.frame(tile, ms)));
        if (!cells && told.insert(tileset).second)
            report.add(map.id, at, " shows ", what, " from the tileset ", tileset, ", which does not exist");
        else if (cells && (tile.index < 0 || last >= cells) && told.insert(tileset + std::to_string(last)).second)
            report.add(map.id, at, " shows ", what, " with the index ", last, ", but ", tileset, " has only ", cells,
                       " cells");
    };
    for (std::size_t layer = 0; layer < qm::PICTURE_LAYERS; ++layer)
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x)
                check(document.tile(static_cast<qm::PictureLayer>(layer), x, y), {x, y}, "a tile");
    for (const auto& [x, y, cell] : document.interactive()) {
        const qm::TileRef picture = cell.door() ? cell.door()->closed : cell.node() ? cell.node()->picture : cell.own;
        if (!picture) report.add(map.id, Point{x, y}, " has a door or node whose picture comes from no loaded tileset");
        check(picture, {x, y}, "a door or node");
    }
}

// What one looks for must not stand behind a roof or under a tree.
void check_hidden(const World& world, const Map& map, Report& report) {
    const auto covered = [&](Point at) {
        const paint::Canvas over = world.over(map, at);
        const auto seen =
            std::count_if(over.pixels().begin(), over.pixels().end(), [](auto pixel) { return pixel.a < 128; });
        return seen < CELL * CELL / 2;
    };
    for (const auto& [x, y, cell] : map.document.interactive())
        if (covered({x, y}))
            report.add(map.id, Point{x, y}, " has a ", cell.node() ? cell.node()->skill + " node" : "door",
                       " hidden behind something");
    for (const Point person : map.standing)
        if (covered(person)) report.add(map.id, person, " has somebody hidden behind something");
}

// All that a cell means to the game, whatever it looks like.
std::string meaning(const Map& map, Point at) {
    const qm::MapDocument& document = map.document;
    const auto [x, y] = at;
    std::string text = document.collision(x, y) ? "wall " : "";
    if (document.encounter(x, y)) text += "monsters ";
    if (const std::string* link = document.teleports().at(x, y)) text += "pad " + *link;
    if (const std::string* boss = document.bosses().at(x, y)) text += "boss " + *boss;
    if (const qm::InteractiveCell* cell = document.interactive().at(x, y)) {
        if (cell->door()) text += "door";
        if (const qm::NodeCell* node = cell->node()) text += "node " + node->skill + ' ' + node->item;
    }
    return text;
}

void check_winter(const Map& plain, const Map& winter, Report& report) {
    if (plain.document.width() != winter.document.width() || plain.document.height() != winter.document.height())
        return report.add(winter.id, " has another size than ", plain.id);
    for (int y = 0; y < plain.document.height(); ++y)
        for (int x = 0; x < plain.document.width(); ++x)
            if (const std::string in_summer = meaning(plain, {x, y}), in_winter = meaning(winter, {x, y});
                in_summer != in_winter)
                return report.add(winter.id, Point{x, y}, " has \"", in_winter, "\" where ", plain.id, " has \"",
                                  in_summer, '"' + std::string());
}

// Where players are put without asking.
struct Spot {
    std::string_view map;
    Point tile;
};
const Spot FIXED[] = {{"wendlemoor", {12, 6}}, {"wendlemoor", {12, 81}}, {"wendlemoorinn", {7, 6}}, {"jail", {4, 4}}};

void check_maps(const World& world, Report& report) {
    for (const char* id : {"wendlemoor", "wendlemoor_winter", "wendlemoorinn", "potion", "weapons", "armor",
                           "wm_blacksmith", "wm_crafting", "jail"})
        if (!world.map(id)) report.add("there is no map ", id);
    const std::set<std::string, std::less<>> rooms = world.list("night_excluded_maps.json");
    for (const auto& [id, map] : world.maps()) {
        check_tiles(world, map, report);
        check_hidden(world, map, report);
        const int width = map.document.width(), height = map.document.height();
        if (rooms.contains(id) && (width != 20 || height != 14))
            report.add(id, " is a room of ", width, " x ", height, " tiles, not of 20 x 14");
        if (!rooms.contains(id) && (width < 40 || height < 24))
            report.add(id, " has ", width, " x ", height, " tiles and would not fill the screen: 40 x 24 do");
        if (map.bytes > LARGEST) report.add(id, " has ", static_cast<int>(map.bytes / 1000), " kB, more than 600");
        if (world.is_winter_version(map)) {
            const Map* plain = world.map(std::string_view(id).substr(0, id.size() - WINTER.size()));
            if (plain)
                check_winter(*plain, map, report);
            else
                report.add(id, " is the winter of no map");
        }
    }
    for (const auto& [id, tile] : FIXED)
        if (const Map* map = world.map(id); map && (!map->free(tile) || map->pad(tile) || map->taken(tile) ||
                                                    map->document.bosses().at(tile.x, tile.y)))
            report.add(id, tile, " is not free, but players are put there");
}

struct Sheet {
    std::string_view start, end; // of the file's name
    Point size;
};
// The first one that fits a name holds.
constexpr Sheet SHEETS[] = {
    {"npcs/", ".png", {256, 256}},
    {"monsters/slime", ".png", {256, 320}}, // with a row for fights
    {"monsters/wolf", ".png", {256, 320}},
    {"monsters/", ".png", {256, 256}},
    {"tiles/familiars/", ".png", {72, 96}},
    {"tiles/player/aura_", ".png", {256, 128}},
    {"tiles/player/tools/", ".png", {192, 256}},
    {"tiles/player/", ".png", {256, 512}},
    {"tiles/professions/", ".png", {16, 128}},
    {"tiles/smoke/", ".png", {32, 32}},
    {"tiles/menu/QMIcon", ".png", {64, 64}},
    {"tiles/menu/selection", ".png", {32, 32}},
    {"tiles/menu/spellicons/", ".png", {20, 20}},
    {"tiles/menu/", "_icon.png", {20, 20}},
    {"scene/", ".png", {478, 264}},
    {"login/QMlogo", ".png", {1100, 260}},
};

void check_sizes(const World& world, Report& report) {
    for (const auto& [name, bytes] : world.data().all())
        for (const Sheet& sheet : SHEETS) {
            if (!name.starts_with(sheet.start) || !name.ends_with(sheet.end)) continue;
            if (const Point size = world.size_of(name); size != sheet.size)
                report.add(name, " has ", size.x, " x ", size.y, " pixels instead of ", sheet.size.x, " x ",
                           sheet.size.y);
            break;
        }
    if (cells_of(world, "tileset.png") < 635) report.add("tileset.png needs 635 cells: the last ones smoke");
}

int lowest_row(const paint::Canvas& cell) {
    for (int y = cell.height() - 1; y >= 0; --y)
        for (int x = 0; x < cell.width(); ++x)
            if (cell.get(x, y).a) return y;
    return -1;
}

// Figures stand on their lowest pixel: if it moved within a row of frames, they would hop.
void check_feet(const World& world, Report& report) {
    constexpr int SIDE = 64;
    for (const auto& [name, bytes] : world.data().all()) {
        const bool figure =
            name.starts_with("npcs/") || name.starts_with("monsters/") || name == "tiles/player/base.png";
        if (!figure || !name.ends_with(".png")) continue;
        const paint::Canvas sheet = paint::read_png(bytes);
        const int rows = name.starts_with("monsters/") ? 4 : sheet.height() / SIDE; // below those nobody walks
        for (int row = 0; row < rows; ++row)
            for (int column = 1; column < sheet.width() / SIDE; ++column) {
                const auto feet = [&](int at) { return lowest_row(sheet.part(at * SIDE, row * SIDE, SIDE, SIDE)); };
                if (feet(column) == feet(0)) continue;
                report.add(name, ": the feet of row ", row, ", column ", column,
                           " are not where those of column 0 are");
                break;
            }
    }
}

// How many pixels two cells have in common where either is painted, in percent.
int likeness(const paint::Canvas& one, const paint::Canvas& other) {
    int painted = 0, same = 0;
    for (std::size_t i = 0; i < one.pixels().size(); ++i) {
        if (!one.pixels()[i].a && !other.pixels()[i].a) continue;
        ++painted;
        same += one.pixels()[i] == other.pixels()[i];
    }
    return painted ? same * 100 / painted : 0;
}

// In a battle players stand on the right, so their stance there looks to the left. Clothes lie on the body in all
// poses.
void check_doll(const World& world, Report& report) {
    constexpr int SIDE = 64, LOOSE = 8; // pixels that cloth may hang away from the body
    const std::string* file = world.data().find("tiles/player/base.png");
    if (!file) return;
    const paint::Canvas body = paint::read_png(*file);
    const auto head = [&](int row, int column) { return body.part(column * SIDE, row * SIDE, SIDE, SIDE / 2); };
    const paint::Canvas stance = head(4, 3), left = head(3, 0), right = head(2, 0);
    if (likeness(stance, left) <= likeness(stance, right))
        report.add("tiles/player/base.png: the battle stance in row 4, column 3 must look to the left");
    for (const char* name : {"torso_gray_shirt", "legs_gray_pants"}) {
        const std::string* clothes = world.data().find("tiles/player/acessories/" + std::string(name) + ".png");
        if (!clothes) continue;
        const paint::Canvas cloth = paint::read_png(*clothes);
        int loose = 0;
        for (int y = 0; y < cloth.height(); ++y)
            for (int x = 0; x < cloth.width(); ++x) {
                const auto near = [&](int dx, int dy) { return body.get(x + dx, y + dy).a != 0; };
                loose += cloth.get(x, y).a && !near(0, 0) && !near(LOOSE, 0) && !near(-LOOSE, 0) && !near(0, LOOSE) &&
                         !near(0, -LOOSE);
            }
        if (loose) report.add(name, " has ", loose, " pixels that hang in the air beside the body");
    }
}

// A fight shows these cells of everything that is worn as they are: the stance, the swing and the spin of a victory.
// One that is empty would make the thing vanish for a moment. (Too large a cell is a sheet of the wrong size.)
void check_battle_cells(const World& world, Report& report) {
    constexpr int SIDE = 64, COLUMNS = 4;
    for (const auto& [name, bytes] : world.data().all()) {
        const bool worn = name.starts_with("tiles/player/accessories/") || name.starts_with("tiles/player/acessories/") ||
                          name.starts_with("tiles/player/vanity/") || name.starts_with("tiles/player/hair/");
        const bool body = name == "tiles/player/base.png" || (name.starts_with("tiles/player/") && name.ends_with("_new.png"));
        if (!(worn || body) || !name.ends_with(".png")) continue;
        const paint::Canvas sheet = paint::read_png(bytes);
        for (const int tile : {19, 28, 29, 30, 1, 5, 9, 13, 16, 17})
            if (lowest_row(sheet.part(tile % COLUMNS * SIDE, tile / COLUMNS * SIDE, SIDE, SIDE)) < 0)
                report.add(name, ": row ", tile / COLUMNS, ", column ", tile % COLUMNS, " is empty, but fights show it");
    }
}

} // namespace

void check_pictures(const World& world, Report& report) {
    check_maps(world, report);
    check_sizes(world, report);
    check_feet(world, report);
    check_doll(world, report);
    check_battle_cells(world, report);
}

} // namespace check
