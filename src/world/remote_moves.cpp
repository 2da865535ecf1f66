#include "world/remote_moves.h"

#include <algorithm>
#include <cstdlib>

#include "model/debug_switches.h"
#include "world/pace.h"

namespace qm {
namespace {

constexpr std::int64_t TOO_FAR = 5; // tiles

constexpr std::int64_t sign(std::int64_t way) { return (way > 0) - (way < 0); }

// The tiles from one to another by way of one corner, without the first.
std::vector<Tile> corner_path(Tile from, Tile to, bool sideways_first) {
    std::vector<Tile> path;
    const auto walk = [&](std::int64_t Tile::*axis) {
        while (from.*axis != to.*axis) {
            from.*axis += sign(to.*axis - from.*axis);
            path.push_back(from);
        }
    };
    walk(sideways_first ? &Tile::x : &Tile::y);
    walk(sideways_first ? &Tile::y : &Tile::x);
    return path;
}

bool is_free(const std::vector<Tile>& path, const Collision& ground) {
    return std::none_of(path.begin(), path.end(), [&](Tile tile) { return ground.blocked(tile); });
}

// Part of what he is late is made up within one step, as long as it still looks like walking. A little is only the
// line's unrest: to hurry after that would leave him waiting for the next step. Who is early takes his time.
Milliseconds time_for(Milliseconds usual, Milliseconds late) {
    if (late < Milliseconds(0)) return usual + std::min(-late / 2, usual * 0.1);
    return usual - std::clamp((late - usual / 4) / 2, Milliseconds(0), usual * 0.4);
}

} // namespace

void RemoteMoves::hear(Player& player, Walker& walker, const WalkedStep& step, const Collision& ground) {
    Route& route = routes_[player.id];
    const Tile stands = tile_of(player);
    route.facing = step.facing;
    route.driven = step.driven;
    walker.waiting.clear(); // `update` gives him the next one of the new route

    if (std::max(std::abs(step.to.x - stands.x), std::abs(step.to.y - stands.y)) >= TOO_FAR) {
        remote_trace(player.id, "QUEUE_SNAP_GAP cur=({},{}) tgt=({},{})", stands.x, stands.y, step.to.x, step.to.y);
        route.steps.clear();
        player.x = step.to.x;
        player.y = step.to.y;
        player.direction = step.facing;
        walker.stop();
        return;
    }
    lead_to(route, stands, step, ground);
    remote_trace(player.id, "{} cur=({},{}) tgt=({},{}) queue={}",
                 route.steps.empty() ? "NOOP_AT_TARGET" : "QUEUE_PATH_BUFFERED", stands.x, stands.y, step.to.x,
                 step.to.y, route.steps.size());
}

void RemoteMoves::lead_to(Route& route, Tile from, const WalkedStep& step, const Collision& ground) {
    // Whoever comes back to where his route leads anyway needs no detour.
    if (step.to == from) return route.steps.clear();
    const auto crossing =
        std::find_if(route.steps.begin(), route.steps.end(), [&](const Step& known) { return known.to == step.to; });
    if (crossing != route.steps.end()) {
        route.steps.erase(std::next(crossing), route.steps.end());
        return;
    }
    const Tile end = route.steps.empty() ? from : route.steps.back().to;
    // Steps between the two went missing. He came the way he looks, unless a wall says otherwise.
    const bool came_sideways = step.facing == Direction::left || step.facing == Direction::right;
    std::vector<Tile> path = corner_path(end, step.to, !came_sideways);
    if (!is_free(path, ground)) {
        std::vector<Tile> other = corner_path(end, step.to, came_sideways);
        if (is_free(other, ground)) path = std::move(other);
    }
    for (const Tile tile : path) route.steps.push_back({tile, step.heard});
}

void RemoteMoves::update(Player& player, Walker& walker, Milliseconds passed, Milliseconds delay, Tick now) {
    const Pace pace = pace_of(player);
    walker.frame_time = pace.frame;
    const auto known = routes_.find(player.id);
    if (known == routes_.end()) {
        walker.update(player, passed);
        return;
    }

    Route& route = known->second;
    const auto trace_start = [&] {
        remote_trace(player.id, "START_STEP tgt=({},{}) queue={}", player.x, player.y, route.steps.size());
    };
    if (route.driven) delay = {};
    if (!walker.is_walking() && !route.steps.empty()) {
        const Step next = route.steps.front();
        // Who only just stopped for want of the next step goes on at once.
        if (route.steps.size() > 1 || now - next.heard >= delay || now - route.rests <= delay) {
            route.steps.pop_front();
            route.under_way = next.heard;
            walker.start(player, next.to.x - player.x, next.to.y - player.y);
            trace_start();
        }
    }
    if (walker.is_walking()) {
        walker.steady = route.walks = true;
        if (walker.waiting.empty() && !route.steps.empty()) {
            walker.waiting.push_back({route.steps.front().to.x, route.steps.front().to.y, std::nullopt});
        }
        if (walker.walked() == Milliseconds(0)) walker.step_time = time_for(pace.step, now - route.under_way - delay);
    }
    if (walker.update(player, passed).started) {
        route.under_way = route.steps.front().heard;
        route.steps.pop_front();
        trace_start();
    }
    if (!walker.is_walking()) {
        if (route.walks) route.rests = now;
        route.walks = false;
        if (route.steps.empty() && route.facing) player.direction = *std::exchange(route.facing, std::nullopt);
    }
}

} // namespace qm
