#pragma once

#include <cstdint>
#include <span>

#include "engine/canvas.h"
#include "engine/wind.h"
#include "world/draw/view.h"
#include "world/map_shelf.h"

namespace qm {

// The object layers of a group, the lowest first. Those below the actors and those above them are four each.
std::span<const PictureLayer> below_layers();
std::span<const PictureLayer> above_layers();

// Whether a group has a layer whose tiles stand upright. It is drawn tile by tile, for they reach over their
// neighbours: a tree hides what stands behind it, and its shadow lies where the wind blows.
bool has_upright_tiles(const MapDocument& map, std::span<const PictureLayer> layers);
void draw_upright_tiles(Canvas& canvas, const MapPicture& map, const View& view, std::span<const PictureLayer> layers,
                        std::int64_t now_ms, const Wind& wind = {});

} // namespace qm
