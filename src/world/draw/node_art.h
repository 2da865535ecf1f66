#pragma once

#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "base/lru_cache.h"
#include "engine/image.h"
#include "model/map_document.h"

namespace qm {

class Assets;

// What lies on a gathering node while it has something to give: ore, a crown, berries, a fish. Each sheet is read when
// it is first needed, and looked for once.
class NodeArt {
public:
    explicit NodeArt(const Assets& assets) : assets_(assets) {}

    // What the node has to give, as large as a tile. No picture for a station, and for a row that the sheet doesn't
    // have.
    Image icon(const NodeCell& node, int tile_size);
    // A tree's crown, from the nearest row that the sheet has.
    Image crown(std::int64_t row, int tile_size);
    // Where a picture of a tile's size stands on the ground.
    Point foot(const Image& picture);

private:
    const std::vector<Image>& icons(std::string_view skill, int tile_size);

    const Assets& assets_;
    std::map<std::pair<std::string_view, int>, std::vector<Image>> icons_; // by the sheet's skill and the size
    LruCache<std::uint64_t, Point> feet_{256};
};

} // namespace qm
