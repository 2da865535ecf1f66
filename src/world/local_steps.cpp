#include "world/local_steps.h"

#include "base/log.h"
#include "model/debug_switches.h"
#include "world/pace.h"
#include "world/teleports.h"

namespace qm {
namespace {

constexpr double PLANNING_FROM = 0.6; // of a step: earlier, the next one would follow a key that was let go long ago
constexpr Milliseconds BETWEEN_TURNS{120}, BETWEEN_EXPLANATIONS{700};

} // namespace

LocalSteps::News LocalSteps::update(Player& player, Walker& walker, std::optional<Direction> held,
                                    const Collision& ground, const MapDocument& map, Milliseconds passed, Tick now) {
    News news;
    if (is_frozen(now)) held.reset();

    const Pace pace = pace_of(player);
    walker.step_time = pace.step;
    walker.frame_time = pace.frame;
    walker.steady = held.has_value();

    if (!held) {
        walker.waiting.clear();
    } else if (walker.is_walking()) {
        plan_next(player, walker, *held, ground, map);
    } else {
        const Tile from = tile_of(player);
        player.direction = *held;
        const bool blocked = ground.blocked(next_tile(from, *held));
        if (blocked && debug_switches().move_verbose) explain_block(next_tile(from, *held), map, now);
        if (!blocked) {
            const Tile way = next_tile({0, 0}, *held);
            walker.start(player, way.x, way.y);
            news.steps.push_back({from, *held});
        } else if (held != last_turn_ || now - told_ >= BETWEEN_TURNS) {
            last_turn_ = held;
            told_ = now;
            news.turned = held;
        }
    }

    const Walker::Progress progress = walker.update(player, passed);
    Tile at = tile_of(player);
    if (progress.started) {
        at = {at.x - progress.started->x, at.y - progress.started->y};
        news.steps.push_back({at, player.direction});
    }
    if (progress.arrived) news.arrived = at;
    return news;
}

void LocalSteps::plan_next(const Player& player, Walker& walker, Direction way, const Collision& ground,
                           const MapDocument& map) {
    if (!walker.waiting.empty() || walker.walked() < walker.step_time * PLANNING_FROM) return;
    const Tile next = next_tile(tile_of(player), way);
    const bool boss = map.bosses().at(player.x, player.y) != nullptr;
    if (boss || is_pad(map, tile_of(player)) || ground.blocked(next)) return;
    walker.waiting.push_back({next.x, next.y, way});
}

void LocalSteps::explain_block(Tile tile, const MapDocument& map, Tick now) {
    if (tile == explained_ && now - explained_at_ < BETWEEN_EXPLANATIONS) return;
    explained_ = tile;
    explained_at_ = now;
    const std::string_view reason = !map.contains(tile.x, tile.y)   ? "OOB"
                                    : map.collision(tile.x, tile.y) ? "TILE COLLISION"
                                                                    : "ENTITY";
    log_line("[MOVE][BLOCK] {} @({}, {})", reason, tile.x, tile.y);
}

} // namespace qm
