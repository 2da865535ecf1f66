#pragma once

#include <string>
#include <vector>

#include "base/clock.h"
#include "figures/sheet_store.h"

namespace qm {

// The small creature that follows a player: along the way that he has just gone, one tile behind him, as if on a soft
// spring.
class Familiar {
public:
    // In every frame, with the middle of the owner's tile and his way to the next one. A new familiar, and one whose
    // owner is on another map now, is behind him at once.
    void update(const Player& owner, PointF centre, bool owner_moves, int tile_size, Tick now, SheetStore& sheets);

    // The familiar's sheet; nullptr when the player has none, or there is no picture of it.
    const ActorSheetPtr& sheet() const { return sheet_; }
    PointF place() const { return place_; } // in pixels of the map
    Pose pose() const;

private:
    struct Footprint {
        Tick time;
        PointF place;
    };

    void note(PointF centre, bool owner_moves, Tick now);
    PointF owner_at(Tick time) const;
    void spring_to(PointF aim, bool owner_moves, int tile_size, Milliseconds passed);

    std::string chosen_, map_;
    ActorSheetPtr sheet_;
    std::vector<Footprint> way_; // oldest first
    Tick noted_, updated_;
    PointF place_, speed_;
    Direction facing_ = Direction::down;
    bool moves_ = false;
    Milliseconds walked_{0};
};

} // namespace qm
