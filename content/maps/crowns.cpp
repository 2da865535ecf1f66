#include "maps/crowns.h"

#include <vector>

#include "maps/tileset.h"

namespace maps {
namespace {

// Of a figure's middle, from this row of the cell downwards.
int hidden(const paint::Canvas& over, int first_row) {
    constexpr int LEFT = 4, WIDE = 8;
    int count = 0;
    for (int y = first_row; y < CELL; ++y)
        for (int x = LEFT; x < LEFT + WIDE; ++x) count += over.get(x, y).a >= 128;
    return count * 100 / (WIDE * (CELL - first_row));
}

std::vector<Tile> pile(const Document& map, const LayerGroup& layers, int x, int y) {
    std::vector<Tile> tiles;
    for (const Layer layer : layers)
        if (const Tile tile = map.tile(layer, x, y); !tile.tileset.empty()) tiles.push_back(tile);
    return tiles;
}

void take_down(Document& map, int x, int y) {
    std::vector<Tile> tiles = pile(map, UNDER, x, y);
    for (const Tile& tile : pile(map, OVER, x, y)) tiles.push_back(tile);
    while (tiles.size() > UNDER.size()) tiles.erase(tiles.begin()); // the lowest one is hidden anyway
    for (const Layer layer : OVER) map.clear(layer, x, y);
    for (std::size_t i = 0; i < tiles.size(); ++i) map.put(UNDER[i], x, y, tiles[i]);
}

} // namespace

int hidden_feet(const paint::Canvas& over_him) { return hidden(over_him, 0); }
int hidden_head(const paint::Canvas& over_the_tile_above) { return hidden(over_the_tile_above, 6); }

void lower_crowns(Document& map, const Pictures& pictures, const std::function<bool(int, int)>& overhead) {
    constexpr int NOTICED = 15, SOLID = 40; // percent
    const auto over = [&](int x, int y) {
        paint::Canvas all(CELL, CELL);
        for (const Tile& tile : pile(map, OVER, x, y)) all.draw(pictures(tile), 0, 0);
        return all;
    };
    // Upwards, since an edge that stays open makes room for the next figure.
    for (int y = map.height() - 1; y > 0; --y)
        for (int x = 0; x < map.width(); ++x) {
            if (map.blocked(x, y) || overhead(x, y)) continue;
            const paint::Canvas edge = over(x, y - 1);
            if (hidden_head(edge) < NOTICED || hidden_feet(over(x, y)) >= NOTICED) continue;
            take_down(map, x, y - 1);
            if (hidden_feet(edge) >= SOLID) map.block(x, y - 1);
        }
}

} // namespace maps
