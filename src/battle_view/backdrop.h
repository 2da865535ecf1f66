#pragma once

#include <string>
#include <vector>

#include "base/lru_cache.h"
#include "engine/image.h"
#include "model/map_id.h"

namespace qm {
class Assets;
}

namespace qm::battle_view {

struct Frame;

// Finds the landscape before which the fights of a map take place: a picture of the map's own name, else what the table
// "map_backgrounds.json" says, else that of a word in its name, else the default one. In winter, a map that has a
// winter version is first looked up by that one's name.
class Backdrops {
public:
    explicit Backdrops(const Assets& assets) : assets_(assets) {}

    // No picture when there is none at all. The last few maps are remembered.
    Image of(const MapId& map, bool winter);

private:
    bool has_winter_version(const MapId& map) const;
    std::vector<std::string> own_names(const MapId& version) const;
    std::vector<std::string> names_for(const MapId& map, const MapId& shown) const;
    Image read(const std::string& path);

    const Assets& assets_;
    LruCache<MapId, Image> of_maps_{16};        // by the version that is shown
    LruCache<std::string, Image> of_paths_{16}; // maps that share a picture share all that is made from it
};

// The backdrop covers the whole screen.
void draw_backdrop(const Frame& frame);

} // namespace qm::battle_view
