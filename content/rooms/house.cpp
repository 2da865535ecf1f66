#include "house.h"

#include <algorithm>

#include "brush.h"
#include "furniture.h"
#include "maps/foreground.h"

namespace rooms {
namespace {

char letter(const Room& room, int x, int y) {
    y = std::min(y, static_cast<int>(room.plan.size()) - 1); // below, the way out goes on
    if (y < 0 || x < 0 || x >= static_cast<int>(room.plan[y].size())) return '#';
    return room.plan[y][x];
}

bool is_floor(char cell) { return cell != '#' && cell != '-'; }

maps::Tile floor_cell(Sheet& sheet, const Room& room, int x, int y, int variant) {
    paint::Canvas cell(CELL, CELL);
    char kind = letter(room, x, y);
    if (kind == '@') kind = letter(room, x - 1, y);  // a keeper stands on what lies beside him
    (kind == ',' ? room.style.other_floor : room.style.floor)(cell, variant);
    // Light falls from the upper left, so the walls there shade the floor.
    paint::Canvas shade(CELL, CELL);
    if (!is_floor(letter(room, x, y - 1))) shade.rect(0, 0, CELL, 5, SHADE);
    if (!is_floor(letter(room, x - 1, y))) shade.rect(0, 0, 3, CELL, SHADE);
    cell.draw(shade, 0, 0);
    return sheet.cell(cell);
}

maps::Tile wall_cell(Sheet& sheet, const Room& room, int x, int y, int variant) {
    paint::Canvas face(CELL, 2 * CELL);
    room.style.wall(face, variant);
    // Where a wall juts into the room, its face has ends.
    if (is_floor(letter(room, x - 1, y)))
        face.rect(0, 0, 1, 2 * CELL, (*room.style.trim)[0]), face.rect(1, 0, 1, 2 * CELL, (*room.style.trim)[3]);
    if (is_floor(letter(room, x + 1, y)))
        face.rect(CELL - 1, 0, 1, 2 * CELL, (*room.style.trim)[0]), veil(face, CELL - 4, 0, 3, 2 * CELL, SHADE);
    const bool lower = is_floor(letter(room, x, y + 1));
    return sheet.cell(face.part(0, lower ? CELL : 0, CELL, CELL));
}

maps::Tile top_cell(Sheet& sheet, const Room& room, int x, int y) {
    std::array<bool, 9> open{};
    for (int i = 0; i < 9; ++i) open[i] = letter(room, x + i % 3 - 1, y + i / 3 - 1) != '#';
    paint::Canvas cell(CELL, CELL);
    wall_top(cell, open, *room.style.trim);
    return sheet.cell(cell);
}

// Nobody may be walled in, and every keeper needs a free cell beside him.
void check(const Stage& stage, const Room& room, const std::vector<paint::Point>& keepers,
           const std::vector<paint::Point>& exits) {
    for (const paint::Point keeper : keepers)
        stage.require(stage.free(keeper.x, keeper.y), "something stands on the keeper");
    for (const paint::Point place : room.kept_free)
        stage.require(stage.free(place.x, place.y), "a place of the game is blocked");
    if (exits.empty()) {
        const Reach cell(stage.map(), {room.kept_free.front()}, keepers);  // the warden stands in its door
        for (const paint::Point keeper : keepers)
            stage.require(!cell.at(keeper.x, keeper.y + 1), "the cell stands open");
        return;
    }
    const Reach reach(stage.map(), {exits.front()}, keepers);
    for (const paint::Point exit : exits) stage.require(reach.at(exit.x, exit.y - 1), "the way in is blocked");
    for (const paint::Point keeper : keepers)
        stage.require(reach.beside(keeper.x, keeper.y), "a keeper cannot be reached");
    for (const Station& station : room.stations)
        stage.require(reach.beside(station.x, station.y), "a place to work at cannot be reached");
    for (const paint::Point place : room.kept_free)
        stage.require(reach.at(place.x, place.y), "a place of the game is closed");
}

}  // namespace

Stage build(Sheet& sheet, const Room& room) {
    const int width = static_cast<int>(room.plan.front().size()), inside = static_cast<int>(room.plan.size());
    const int height = inside + maps::ROOMS_FOREGROUND;
    Stage stage(sheet, room.id, width, height);
    stage.require(width == 20 && inside == 12, "a room has 20 x 12 cells");

    paint::Dice dice(room.id);
    std::vector<paint::Point> keepers, exits;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const char cell = letter(room, x, y);
            const int variant = dice.chance(35) ? dice.between(1, VARIANTS - 1) : 0;
            stage.ground(x, y,
                         cell == '#'   ? top_cell(sheet, room, x, y)
                         : cell == '-' ? wall_cell(sheet, room, x, y, x % VARIANTS)
                                       : floor_cell(sheet, room, x, y, variant),
                         !is_floor(cell) || y >= inside);
            if (y >= inside) continue;
            if (cell == '@') keepers.push_back({x, y});
            if (cell == '=') exits.push_back({x, y});
        }
    for (const paint::Point exit : exits) {
        stage.put({&DOORMAT, exit.x, exit.y});
        stage.map().pad(exit.x, exit.y, std::string(room.id) + "_wendlemoor");
    }
    for (const Placed& thing : room.things) stage.put(thing);
    for (const Station& station : room.stations)
        stage.map().node(
            station.x, station.y,
            {.skill = station.skill, .product = station.product, .ready = sheet.cells(*station.piece).front()});

    check(stage, room, keepers, exits);
    return stage;
}

}  // namespace rooms
