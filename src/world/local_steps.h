#pragma once

#include <optional>
#include <vector>

#include "figures/walker.h"
#include "net/picture/place.h"
#include "world/collision.h"

namespace qm {

// Turns the held direction into steps of the local player, one tile each. He walks without asking the server; what it
// has to hear comes back as news.
class LocalSteps {
public:
    struct News {
        struct Step {
            Tile from;
            Direction way;
        };
        std::vector<Step> steps;         // that have begun
        std::optional<Direction> turned; // towards something in his way
        std::optional<Tile> arrived;     // the next step may have begun there
    };
    // One frame. `map` tells the pads and bosses, behind which no step is planned: what they do comes first.
    News update(Player& player, Walker& walker, std::optional<Direction> held, const Collision& ground,
                const MapDocument& map, Milliseconds passed, Tick now);

    // After a teleport, keys do nothing for a moment, so that nobody runs on by accident.
    void freeze(Tick until) { frozen_until_ = until; }
    bool is_frozen(Tick now) const { return now < frozen_until_; }

private:
    void plan_next(const Player& player, Walker& walker, Direction way, const Collision& ground,
                   const MapDocument& map);
    void explain_block(Tile tile, const MapDocument& map, Tick now);

    Tick frozen_until_{};
    Tile explained_;
    Tick explained_at_{};
    std::optional<Direction> last_turn_;
    Tick told_{};
};

} // namespace qm
