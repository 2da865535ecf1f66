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
    void refresh(const MapState& map, const DoorBook& doors, const Townspeople& people);

    // What lies off the map is blocked.
    bool blocked(Tile tile) const;

private:
    std::int64_t width_ = 0, height_ = 0;
    std::vector<bool> blocked_;
};

} // namespace qm
