#pragma once

#include <deque>
#include <map>
#include <string>
#include <string_view>

#include "figures/walker.h"
#include "net/packets/world_events.h"
#include "world/collision.h"

namespace qm {

// Lets those walk whom this client doesn't steer. What is heard of somebody becomes a route of single tiles, round
// corners too, and his figure follows it without a stop: it sets off a little late, so that the next step is there
// before the last one has ended, and hurries when it falls behind.
class RemoteMoves {
public:
    // Somebody was heard of on this tile. Only from five tiles on is he put there at once.
    void hear(Player& player, Walker& walker, const WalkedStep& step, const Collision& ground);
    // The player was placed or has left.
    void forget(std::string_view id) { routes_.erase(std::string(id)); }

    // One frame. `delay` is how late a figure sets off.
    void update(Player& player, Walker& walker, Milliseconds passed, Milliseconds delay, Tick now);
    // Whether the player has a step to take or is in the midst of one.
    bool is_led(std::string_view id) const {
        const auto route = routes_.find(id);
        return route != routes_.end() && (route->second.walks || !route->second.steps.empty());
    }

private:
    struct Step {
        Tile to;
        Tick heard;
    };
    struct Route {
        std::deque<Step> steps;
        std::optional<Direction> facing; // at its end
        bool driven = false;             // after a leader, without delay
        bool walks = false;
        Tick under_way{}; // when the step that he takes now was heard of
        Tick rests{};     // since when he does
    };

    static void lead_to(Route& route, Tile from, const WalkedStep& step, const Collision& ground);

    std::map<std::string, Route, std::less<>> routes_;
};

} // namespace qm
