/*
 * Draws the object layers of a map tile by tile. Flat tiles simply fill their square, while those
 * of an upright layer get a wind-blown shadow, a dark ellipse at the foot and then their enlarged
 * picture. The caller chooses the group of layers and can ask beforehand whether any of it stands
 * upright.
 */
#include "world/draw/tiles.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "engine/shadow.h"

namespace qm {
namespace {

constexpr std::array BELOW{PictureLayer::object1, PictureLayer::object2, PictureLayer::object3, PictureLayer::object4};
constexpr std::array ABOVE{PictureLayer::object5, PictureLayer::object6, PictureLayer::object7, PictureLayer::object8};

void draw_tree_shadow(Canvas& canvas, const Image& picture, const Rect& tile, int side, const Wind& wind) {
    const auto size = float(tile.w), enlarged = float(side) / float(picture.width());
    // Stays at 0.34 up to a wind strength of 1, then gains 0.05 for each further unit until it
    // stops at 0.58, at a strength of 5.8.
    const float alpha = std::min(0.58f, 0.34f + 0.05f * std::max(0.0f, wind.strength - 1));
    // The sideways offset takes the sign of the wind, but the downward one is at least 2 pixels
    // whatever the wind does.
    draw_shadow(canvas, picture, {tile.centre().x - picture.width() / 2, tile.bottom() - picture.height()},
                {.offset = {wind.direction.x * std::max(2.0f, 0.15f * size),
                            std::max(2.0f, (0.14f + 0.06f * std::abs(wind.direction.y)) * size)},
                 .scale = PointF{1.04f, 0.72f} * enlarged,
                 .colour = {16, 21, 28, int(255 * alpha)}});
}

// Centred on its tile and standing on its lower edge, on a shadow of its own.
void draw_upright(Canvas& canvas, const Image& picture, const Rect& tile, double scale, const Wind& wind) {
    const int side = std::max(1, static_cast<int>(tile.w * scale));
    draw_tree_shadow(canvas, picture, tile, side, wind);
    const Size shadow{std::max(4, tile.w * 7 / 10), std::max(3, tile.h / 4)};
    // On a tile of 32 the ellipse is 22 by 8 and ends 7 pixels above the lower edge.
    const int lift = tile.h * 7 / 32;
    canvas.fill_ellipse({tile.x + floor_div(tile.w - shadow.w, 2), tile.bottom() - shadow.h - lift, shadow.w, shadow.h},
                        Rgba(0, 0, 0, 90));
    // A larger picture spills evenly to both sides and upwards: on a tile of 32 a scale of 1.5
    // gives 48, which begins 8 to the left and 16 above the tile.
    canvas.draw(picture, Rect{tile.x + floor_div(tile.w - side, 2), tile.bottom() - side, side, side});
}

} // namespace

std::span<const PictureLayer> below_layers() { return BELOW; }
std::span<const PictureLayer> above_layers() { return ABOVE; }

bool has_upright_tiles(const MapDocument& map, std::span<const PictureLayer> layers) {
    return std::any_of(layers.begin(), layers.end(), [&](PictureLayer layer) { return map.billboard(layer).upright; });
}

void draw_upright_tiles(Canvas& canvas, const MapPicture& map, const View& view, std::span<const PictureLayer> layers,
                        std::int64_t now_ms, const Wind& wind) {
    const MapDocument& document = map.document();
    const Rect& tiles = view.tiles();
    // The order of the loops decides what hides what: rows run from top to bottom, so a tree
    // covers those behind it, and on one tile the layers follow the order of the span.
    for (int y = tiles.y; y < tiles.bottom(); ++y) {
        for (int x = tiles.x; x < tiles.right(); ++x) {
            for (const PictureLayer layer : layers) {
                const Image& picture = map.tile(document.tile(layer, x, y), now_ms);
                if (!picture) continue;
                const MapDocument::Billboard& billboard = document.billboard(layer);
                if (billboard.upright) {
                    draw_upright(canvas, picture, view.tile(x, y), billboard.scale, wind);
                } else {
                    canvas.draw(picture, view.tile(x, y));
                }
            }
        }
    }
}

} // namespace qm
