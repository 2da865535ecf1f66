#include "document.h"

#include <algorithm>
#include <stdexcept>

#include "output/json.h"

namespace maps {

using namespace output;

namespace {

constexpr std::array<std::string_view, static_cast<std::size_t>(Layer::COUNT)> NAMES{
    "ground",  "shadow",  "object1",  "object2",   "object3",   "object4", "object5",     "object6",
    "object7", "object8", "teleport", "collision", "encounter", "boss",    "interactive", "light"};

std::string text_of(const Tile& tile) {
    const std::string anim = tile.frames > 1 ? object({{"ms", tile.ms}, {"frames", tile.frames}}) : "";
    return object({{"tileset", in_quotes(tile.tileset)}, {"index", tile.index}, {"anim", anim}});
}

} // namespace

Document::Document(int width, int height) : width_(width), height_(height) {
    for (auto& layer : layers_) layer.resize(static_cast<std::size_t>(width) * height);
    for (auto& layer : tiles_) layer.resize(static_cast<std::size_t>(width) * height);
}

std::string& Document::at(Layer layer, int x, int y) {
    if (x < 0 || y < 0 || x >= width_ || y >= height_) throw std::out_of_range("a cell outside the map");
    return layers_[static_cast<std::size_t>(layer)][static_cast<std::size_t>(y) * width_ + x];
}

const std::string& Document::cell(Layer layer, int x, int y) const {
    return const_cast<Document*>(this)->at(layer, x, y);
}

void Document::put(Layer layer, int x, int y, const Tile& tile) {
    at(layer, x, y) = text_of(tile);
    tiles_.at(static_cast<std::size_t>(layer))[static_cast<std::size_t>(y) * width_ + x] = tile;
}

Tile Document::tile(Layer layer, int x, int y) const {
    return cell(layer, x, y).empty()
               ? Tile{}
               : tiles_.at(static_cast<std::size_t>(layer))[static_cast<std::size_t>(y) * width_ + x];
}

void Document::shade(int x, int y, int alpha) { at(Layer::SHADOW, x, y) = object({{"alpha", alpha}}); }
void Document::block(int x, int y, bool blocked) { at(Layer::COLLISION, x, y) = blocked ? "1" : ""; }
void Document::encounter(int x, int y) { at(Layer::ENCOUNTER, x, y) = "1"; }
void Document::boss(int x, int y, std::string_view monster) {
    at(Layer::BOSS, x, y) = object({{"id", in_quotes(monster)}});
}
void Document::pad(int x, int y, std::string_view link) {
    at(Layer::TELEPORT, x, y) = object({{"id", in_quotes(link)}});
}
void Document::clear(Layer layer, int x, int y) {
    at(layer, x, y).clear();
    if (layer <= Layer::OBJECT8) tiles_[static_cast<std::size_t>(layer)][static_cast<std::size_t>(y) * width_ + x] = {};
}

void Document::light(int x, int y, const Light& light) {
    const auto number = [](int value) { return std::to_string(value); };
    at(Layer::LIGHT, x, y) = object({{"radius", light.radius},
                                     {"intensity", light.intensity},
                                     {"color", listed(std::array{light.r, light.g, light.b}, number)}});
}

void Document::door(int x, int y, const Tile& closed) {
    at(Layer::INTERACTIVE, x, y) =
        object({{"type", in_quotes("door")}, {"open", "false"}, {"sprites", object({{"closed", text_of(closed)}})}});
}

// Who fails may try again at once. With a difficulty one above the level, about half of the first swings succeed.
void Document::node(int x, int y, const Node& node) {
    at(Layer::INTERACTIVE, x, y) = object({{"skill", in_quotes(node.skill)},
                                           {"item", in_quotes(node.product)},
                                           {"difficulty", node.difficulty},
                                           {"xp", node.xp},
                                           {"min_level", node.min_level},
                                           {"fail_cd_ms", 0},
                                           {"ore_icon", node.icon < 0 ? "" : std::to_string(node.icon)},
                                           {"sprites", object({{"ready", text_of(node.ready)}})}});
    block(x, y);
}

std::vector<paint::Point> Document::pads() const {
    std::vector<paint::Point> found;
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            if (!cell(Layer::TELEPORT, x, y).empty()) found.push_back({x, y});
    return found;
}

std::string Document::text() const {
    std::string text = object({{"width", width_}, {"height", height_}, {"tile_size", 32}});
    text.pop_back(); // the layers go into the same object
    for (std::size_t layer = 0; layer < layers_.size(); ++layer) {
        const auto& cells = layers_[layer];
        if (layer != 0 && std::all_of(cells.begin(), cells.end(), [](const std::string& cell) { return cell.empty(); }))
            continue;
        text += ",\n" + in_quotes(NAMES[layer]) + ":[";
        for (int y = 0; y < height_; ++y) {
            // The game fills short rows up itself, and most rows of most layers are empty.
            const auto row = cells.begin() + static_cast<std::ptrdiff_t>(y) * width_;
            auto end = row + width_;
            while (end != row && std::prev(end)->empty()) --end;

            text += y ? ",\n[" : "[";
            for (auto cell = row; cell != end; ++cell)
                (cell != row ? text += ',' : text) += cell->empty() ? "0" : *cell;
            text += ']';
        }
        text += ']';
    }
    return text + "}\n";
}

} // namespace maps
