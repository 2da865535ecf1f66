#pragma once

#include <vector>

#include "net/picture/place.h"
#include "world/doors.h"
#include "world/map_state.h"
#include "world/townspeople.h"

namespace qm {

// Which tiles of the shown map can't be entered: walls, closed doors and people who stay where they are. Everybody else
// can be walked through.
class Collision {
public:
    // To be called when the map, a door or one of the people has changed. Asking costs nothing and changes nothing.
    void refresh(const MapState& map, const DoorStates& doors, const Townspeople& people);

    // What lies off the map is blocked.
    bool blocked(Tile tile) const {
        if (tile.x < 0 || tile.y < 0 || tile.x >= width_ || tile.y >= height_) return true;
        return blocked_[static_cast<std::size_t>(tile.y * width_ + tile.x)];
    }
    // Counts the refreshes, for whoever keeps a way that he has found.
    std::uint64_t revision() const { return revision_; }

private:
    std::int64_t width_ = 0, height_ = 0;
    std::vector<bool> blocked_;
    std::uint64_t revision_ = 0;
};

} // namespace qm
