// A map as the game reads it: layers of cells. Painters fill cells; this writes them down.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "output/place.h"
#include "paint/canvas.h"

namespace maps {

// In drawing order, then the layers that carry meaning instead of a picture.
enum class Layer {
    GROUND,
    SHADOW,
    OBJECT1,
    OBJECT2,
    OBJECT3,
    OBJECT4,
    OBJECT5,
    OBJECT6,
    OBJECT7,
    OBJECT8,
    TELEPORT,
    COLLISION,
    ENCOUNTER,
    BOSS,
    INTERACTIVE,
    LIGHT,
    COUNT
};

// The pictures below people, and those above them.
using LayerGroup = std::array<Layer, 4>;
inline constexpr LayerGroup UNDER{Layer::OBJECT1, Layer::OBJECT2, Layer::OBJECT3, Layer::OBJECT4};
inline constexpr LayerGroup OVER{Layer::OBJECT5, Layer::OBJECT6, Layer::OBJECT7, Layer::OBJECT8};

// A picture cell of a tileset. `frames` above 1 plays that many cells in a row, each for `ms`.
struct Tile {
    std::string_view tileset;
    int index = -1;
    int frames = 1;
    int ms = 250;
};

struct Light {
    int radius = 4;
    int intensity = 200;
    int r = 255, g = 214, b = 140;
};

// What a player can use up: a rock, a tree, a shoal. `icon` is the row of the resource sheet shown on it.
struct Node {
    std::string_view skill, product;
    int difficulty = 5, xp = 10, min_level = 1, icon = -1;
    Tile ready;
};

class Document {
public:
    Document(int width, int height);

    int width() const { return width_; }
    int height() const { return height_; }

    void put(Layer layer, int x, int y, const Tile& tile);
    void shade(int x, int y, int alpha = 110);
    void block(int x, int y, bool blocked = true);
    void encounter(int x, int y);
    void boss(int x, int y, std::string_view monster);
    void pad(int x, int y, std::string_view link);
    void light(int x, int y, const Light& light);
    void door(int x, int y, const Tile& closed);
    void node(int x, int y, const Node& node);
    void clear(Layer layer, int x, int y);

    Tile tile(Layer layer, int x, int y) const; // of a picture layer; without a tileset when the cell is empty

    // The cell's own text, "" when empty: enough to check a map and to draw it as one picture.
    const std::string& cell(Layer layer, int x, int y) const;

    bool blocked(int x, int y) const { return !cell(Layer::COLLISION, x, y).empty(); }
    std::vector<paint::Point> pads() const;

    std::string text() const;
    void write(const output::Place& file) const { file.write(text()); }

private:
    std::string& at(Layer layer, int x, int y);

    int width_, height_;
    std::array<std::vector<std::string>, static_cast<std::size_t>(Layer::COUNT)> layers_;
    std::array<std::vector<Tile>, static_cast<std::size_t>(Layer::OBJECT8) + 1> tiles_;
};

} // namespace maps
