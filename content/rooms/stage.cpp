#include "stage.h"

#include <stdexcept>

namespace rooms {

using maps::Layer;

Stage::Stage(Sheet& sheet, std::string_view id, int width, int height) : sheet_(sheet), id_(id), map_(width, height) {}

void Stage::require(bool good, const std::string& trouble) const {
    if (!good) throw std::runtime_error(std::string(id_) + ": " + trouble);
}

bool Stage::free(int x, int y) const {
    return x >= 0 && y >= 0 && x < map_.width() && y < map_.height() && map_.cell(Layer::COLLISION, x, y).empty();
}

void Stage::ground(int x, int y, const maps::Tile& tile, bool blocked) {
    map_.put(Layer::GROUND, x, y, tile);
    map_.block(x, y, blocked);
}

// Moving cells are drawn over all still ones of their four layers, so they belong on the topmost.
void Stage::stack(Layer lowest, int x, int y, const maps::Tile& tile) {
    const int top = static_cast<int>(lowest) + 3;
    int layer = top;
    while (layer > static_cast<int>(lowest) && map_.cell(static_cast<Layer>(layer - 1), x, y).empty()) --layer;
    if (tile.frames > 1) layer = top;
    require(map_.cell(static_cast<Layer>(layer), x, y).empty(),
            "too many things lie on each other at " + std::to_string(x) + ", " + std::to_string(y));
    map_.put(static_cast<Layer>(layer), x, y, tile);
}

void Stage::over(int x, int y, const maps::Tile& tile) { stack(Layer::OBJECT1, x, y, tile); }

void Stage::put(const Placed& placed) {
    const Piece& piece = *placed.piece;
    const std::vector<maps::Tile>& tiles = sheet_.cells(piece);
    const int top = placed.y - piece.high + 1;
    for (int row = 0; row < piece.high; ++row)
        for (int column = 0; column < piece.wide; ++column) {
            const int x = placed.x + column, y = top + row;
            const bool on_floor = piece.way == Way::STANDS && row >= piece.high - piece.habits.deep;
            if (on_floor) map_.block(x, y);
            if (const maps::Tile& tile = tiles[row * piece.wide + column]; tile.index >= 0)
                stack(on_floor || piece.way == Way::LIES ? Layer::OBJECT1 : Layer::OBJECT5, x, y, tile);
        }
    if (piece.habits.light.radius > 0) map_.light(placed.x + piece.wide / 2, placed.y, piece.habits.light);
}

}  // namespace rooms
