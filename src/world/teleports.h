#pragma once

#include <map>
#include <string>

#include "base/assets.h"
#include "base/clock.h"
#include "model/map_document.h"
#include "net/picture/place.h"

namespace qm {

// Whether somebody who steps onto this tile goes somewhere else.
bool is_pad(const MapDocument& map, Tile tile);
// Where somebody comes out who went onto a pad in the given direction: one tile further, else beside the pad, else on
// it.
Tile exit_tile(const MapDocument& map, Tile pad, Direction way);

// Where the pads of all maps lead, and when they work: not right after an arrival, or one would be thrown back.
class Teleports {
public:
    explicit Teleports(const Assets& assets);

    struct Link {
        Place pad; // on the other side
        bool respawn = false;
    };
    // Where the pad on this tile leads; nullptr when it leads nowhere.
    const Link* link(const MapDocument& map, Tile tile) const;

    bool ready(Tick now) const { return now >= ready_from_; }
    // Another pause never shortens one that runs.
    void pause(Tick until) { ready_from_ = std::max(ready_from_, until); }

private:
    std::map<std::string, Link, std::less<>> links_;
    Tick ready_from_{};
};

} // namespace qm
