#pragma once

#include <string>
#include <vector>

#include "base/clock.h"
#include "figures/actor_look.h"
#include "figures/walker.h"

namespace qm {

// The fading copies of himself that somebody in fast boots leaves behind while he walks.
class Trail {
public:
    struct Ghost {
        Image picture;
        Point feet;   // in the picture
        PointF place; // the middle of his tile with his way to the next one, in pixels of the map
        Tick left_at;
        std::uint8_t alpha = 0;
    };

    // In every frame. `tints` is the option of the player at this screen.
    void update(const Player& player, const ActorLook& look, const Walker& walker, PointF centre, bool tints, Tick now);

    const std::vector<Ghost>& ghosts() const { return ghosts_; } // oldest first

private:
    std::string map_;
    std::vector<Ghost> ghosts_;
};

} // namespace qm
