#pragma once

#include "world/map_shelf.h"

namespace qm {

// The map that is shown and walked on. Whatever goes wrong with a new one, the old one stays whole: its name, tiles and
// nature change together or not at all.
class MapState {
public:
    explicit MapState(MapShelf& shelf) : shelf_(shelf) {}

    // Throws MapError or AssetError for a map that can't be had; then nothing has changed.
    void load(const MapId& map, bool winter);

    // The plain name, in winter too: it is what packets and tables know the map by.
    const MapId& id() const { return id_; }
    bool winter() const { return winter_; }
    const MapNature& nature() const { return nature_; }

    // `picture` and `document` are there only after the first `load`.
    const MapPicture& picture() const { return *picture_; }
    const MapDocument& document() const { return picture_->document(); }

private:
    MapShelf& shelf_;
    MapPicturePtr picture_;
    MapId id_;
    MapNature nature_;
    bool winter_ = false;
};

} // namespace qm
