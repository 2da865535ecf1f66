#pragma once

#include <functional>
#include <stdexcept>

#include "base/random.h"
#include "pilgrim/atlas.h"
#include "pilgrim/body.h"

namespace qm {

// Something in the world holds the pilgrim up for good. What it says is a fault to be mended, there or in him.
struct Stuck : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Brings the body wherever one can walk, through doors and over pads, and begins anew when a fight has thrown it
// elsewhere. All of these throw Stuck when no way leads there.
class Traveller {
public:
    Traveller(Body& body, const Atlas& atlas) : body_(body), atlas_(atlas) {}

    asio::awaitable<void> go_to(MapId map, std::function<bool()> gives_up = {});
    // To whichever of the tiles is nearest.
    asio::awaitable<void> go_to(MapId map, std::vector<Tile> goals);
    asio::awaitable<void> go_to(MapId map, Tile tile) { return go_to(std::move(map), std::vector{tile}); }
    // Stands beside the place and looks at it.
    asio::awaitable<void> face(Place place);
    asio::awaitable<void> speak_to(std::string_view townsman);
    // One step towards one of these tiles of the shown map, or a moment of waiting. False when there is no way.
    asio::awaitable<bool> step_towards(std::vector<Tile> goals);
    asio::awaitable<bool> step_towards(Tile goal) { return step_towards(std::vector{goal}); }

private:
    asio::awaitable<void> leave_pad();
    // A fight or a defeat may have left him with half of his keys pressed, and with a question that he never meant to
    // hear. Nobody walks before that is gone.
    asio::awaitable<void> lay_all_aside();

    Body& body_;
    const Atlas& atlas_;
    Random random_; // his own
};

} // namespace qm
