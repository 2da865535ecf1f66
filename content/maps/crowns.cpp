#include "maps/crowns.h"

#include <algorithm>
#include <cstdlib>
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

paint::Canvas all_over(const Document& map, const Pictures& pictures, int x, int y) {
    paint::Canvas all(CELL, CELL);
    for (const Tile& tile : pile(map, OVER, x, y)) all.draw(pictures(tile), 0, 0);
    return all;
}

// With everything that comes by: a mill's sail hides people too.
paint::Canvas swept_over(const Document& map, const Pictures& pictures, int x, int y) {
    paint::Canvas all(CELL, CELL);
    for (Tile tile : pile(map, OVER, x, y))
        for (int frame = 0; frame < tile.frames; ++frame, ++tile.index) all.draw(pictures(tile), 0, 0);
    return all;
}

} // namespace

int hidden_feet(const paint::Canvas& over_him) { return hidden(over_him, 0); }
int hidden_head(const paint::Canvas& over_the_tile_above) { return hidden(over_the_tile_above, 6); }

bool hides_all(const paint::Canvas& over_him, const paint::Canvas& over_the_tile_above) {
    constexpr int NEARLY = 85; // percent
    return hidden_feet(over_him) >= NEARLY && hidden_head(over_the_tile_above) >= NEARLY;
}

std::vector<std::vector<paint::Point>> groups_of(const std::vector<paint::Point>& tiles) {
    std::vector<paint::Point> left = tiles;
    std::vector<std::vector<paint::Point>> groups;
    while (!left.empty()) {
        std::vector<paint::Point>& group = groups.emplace_back(1, left.back());
        left.pop_back();
        for (std::size_t i = 0; i < group.size(); ++i) {
            const paint::Point from = group[i];
            const auto apart = std::partition(left.begin(), left.end(), [from](paint::Point tile) {
                return std::abs(tile.x - from.x) + std::abs(tile.y - from.y) > 1;
            });
            group.insert(group.end(), apart, left.end());
            left.erase(apart, left.end());
        }
    }
    return groups;
}

void close_hideouts(Document& map, const Pictures& pictures) {
    for (int y = 1; y < map.height(); ++y)
        for (int x = 0; x < map.width(); ++x)
            if (!map.blocked(x, y) &&
                hides_all(swept_over(map, pictures, x, y), swept_over(map, pictures, x, y - 1)))
                map.block(x, y);
}

void lower_last_leaves(Document& map, const Pictures& pictures) {
    constexpr int FEW = 40; // percent
    for (int y = 1; y + 1 < map.height(); ++y)
        for (int x = 0; x < map.width(); ++x) {
            const bool is_lowest = !pile(map, OVER, x, y).empty() && pile(map, OVER, x, y + 1).empty();
            if (map.blocked(x, y) || !is_lowest || pile(map, OVER, x, y - 1).empty()) continue;
            if (hidden_feet(all_over(map, pictures, x, y)) < FEW) take_down(map, x, y);
        }
}

} // namespace maps
