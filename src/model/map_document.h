// A map as its document describes it: pictures, what blocks, and what a player can find there. Read once and never
// changed; what happens on the map (an opened door, a used-up node) is kept by whoever runs it.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/json.h"

namespace qm {

struct MapError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// In drawing order: ground and the next four lie below the actors, the last four above them.
enum class PictureLayer { ground, object1, object2, object3, object4, object5, object6, object7, object8 };
inline constexpr std::size_t PICTURE_LAYERS = 9;

// A picture cell: a cell of a tileset, both by number. 8 bytes, since a map holds tens of thousands of them.
struct TileRef {
    std::int32_t index = -1;
    std::uint16_t tileset = 0;   // place in MapDocument::tilesets() plus 1; 0 for an empty cell
    std::uint16_t animation = 0; // place in the document's animations plus 1; 0 for a still picture

    explicit operator bool() const { return tileset != 0; }
    bool operator==(const TileRef&) const = default;
};

struct DoorCell {
    bool open = false; // before anybody touched it
    TileRef closed;    // an open door has no picture
};

// A place where a profession is practised. What the document leaves out follows from the skill and is empty here.
struct NodeCell {
    struct Levels {
        std::int64_t lowest = 1, highest = 999;
    };

    std::string skill; // lower case, as the document has it
    std::string item;
    std::string id;
    std::optional<double> difficulty;
    std::optional<std::int64_t> xp;
    std::string rarity = "common";
    std::int64_t respawn_ms = 60'000;
    std::int64_t failure_ms = 60'000; // until the node can be used again after a failure
    std::optional<Levels> levels;
    TileRef picture;
    std::optional<std::int64_t> icon; // row of the skill's icon sheet
};

// What stands in front of a player. Some cells are only a picture, such as a smoking chimney.
struct InteractiveCell {
    TileRef own;
    std::variant<std::monostate, DoorCell, NodeCell> kind;

    const DoorCell* door() const { return std::get_if<DoorCell>(&kind); }
    const NodeCell* node() const { return std::get_if<NodeCell>(&kind); }
};

struct LightCell {
    std::int32_t radius = 1; // tiles
    std::uint8_t intensity = 200;
    Rgb color{255, 235, 170};
};

// Cells of a kind that a map has few of, row by row.
template <class Cell>
class SparseLayer {
public:
    struct Place {
        int x, y;
        Cell cell;
    };

    // The cell at this place; nullptr where there is none, also off the map.
    const Cell* at(std::int64_t x, std::int64_t y) const {
        using RowFirst = std::pair<std::int64_t, std::int64_t>;
        const auto place = std::ranges::lower_bound(places_, RowFirst(y, x), {},
                                                    [](const Place& one) { return RowFirst(one.y, one.x); });
        return place != places_.end() && place->x == x && place->y == y ? &place->cell : nullptr;
    }
    auto begin() const { return places_.begin(); }
    auto end() const { return places_.end(); }
    std::size_t size() const { return places_.size(); }

    // Adds a cell. They come in reading order: each place behind the one before.
    void append(int x, int y, Cell cell) { places_.push_back(Place{x, y, std::move(cell)}); }

private:
    std::vector<Place> places_;
};

class MapDocument {
public:
    // Throws MapError for a text that describes no map. A cell that can't be read becomes an empty one.
    explicit MapDocument(std::string_view text);

    int width() const { return width_; }
    int height() const { return height_; }
    int tile_size() const { return tile_size_; } // pixels on the screen
    bool contains(std::int64_t x, std::int64_t y) const { return x >= 0 && y >= 0 && x < width_ && y < height_; }

    // Off the map every cell is empty.
    TileRef tile(PictureLayer layer, int x, int y) const;
    // The number of the tileset's cell to show at a moment. An animated one may lie outside the tileset, whose first or
    // last cell is meant then.
    std::int64_t frame(const TileRef& tile, std::int64_t now_ms) const;
    // The image files, below data/tiles/, that the picture cells name.
    const std::vector<std::string>& tilesets() const { return tilesets_; }
    std::string_view tileset_of(const TileRef& tile) const;

    // Tiles of a billboard layer stand upright instead of lying flat.
    struct Billboard {
        bool upright = false;
        double scale = 1.0;
    };
    const Billboard& billboard(PictureLayer layer) const { return billboards_[static_cast<std::size_t>(layer)]; }

    bool collision(std::int64_t x, std::int64_t y) const { return has(COLLISION, x, y); }
    bool encounter(std::int64_t x, std::int64_t y) const { return has(ENCOUNTER, x, y); }
    // How dark the ground is drawn, 0 to 240.
    int shadow(int x, int y) const { return !shadows_.empty() && contains(x, y) ? shadows_[place(x, y)] : 0; }

    const SparseLayer<std::string>& teleports() const { return teleports_; } // link ids
    const SparseLayer<std::string>& bosses() const { return bosses_; }       // boss ids
    const SparseLayer<InteractiveCell>& interactive() const { return interactive_; }
    const SparseLayer<LightCell>& lights() const { return lights_; }

private:
    static constexpr std::uint8_t COLLISION = 1, ENCOUNTER = 2;

    struct Animation {
        std::int64_t frame_ms = 200;
        std::int64_t count = 0;           // of consecutive cells, when `frames` is empty
        std::vector<std::int32_t> frames; // cells in the order in which they are shown
        bool operator==(const Animation&) const = default;
    };

    std::size_t place(std::int64_t x, std::int64_t y) const { return static_cast<std::size_t>(y * width_ + x); }
    bool has(std::uint8_t mark, std::int64_t x, std::int64_t y) const {
        return contains(x, y) && (marks_[place(x, y)] & mark) != 0;
    }
    void read_size(const json::object& document);
    void read_pictures(const json::object& document);
    void read_interactive(const json::object& document);
    template <class Use>
    void each_cell(const json::object& document, std::string_view layer, Use use) const;

    enum class NewTileset { add, refuse };
    TileRef read_tile(const json::value& cell, NewTileset new_tileset);
    std::uint16_t read_animation(const json::object& animation);
    NodeCell read_node(const json::object& cell, std::string skill, TileRef own);

    int width_ = 0, height_ = 0, tile_size_ = 32;
    std::array<std::vector<TileRef>, PICTURE_LAYERS> pictures_; // a layer without any tile takes no memory
    std::array<Billboard, PICTURE_LAYERS> billboards_;
    std::vector<std::string> tilesets_;
    std::vector<Animation> animations_;
    std::vector<std::uint8_t> marks_, shadows_;
    SparseLayer<std::string> teleports_, bosses_;
    SparseLayer<InteractiveCell> interactive_;
    SparseLayer<LightCell> lights_;
};

} // namespace qm
