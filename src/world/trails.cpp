#include "world/trails.h"

#include <utility>

#include "base/numbers.h"
#include "model/map_id.h"
#include "world/pace.h"

namespace qm {
namespace {

constexpr Milliseconds LASTS{260}, EVERY{45}, UNSEEN{35}; // a younger one would still lie under its owner

std::uint8_t alpha_at(Milliseconds age) {
    if (age < UNSEEN) return 0;
    return std::uint8_t(16 * round_even(int(160 * (1 - age / LASTS)) / 16.0));
}

} // namespace

void Trail::update(const Player& player, const ActorLook& look, const Walker& walker, PointF centre, bool tints,
                   Tick now) {
    const bool has_travelled = player.map != map_ && MapId(std::exchange(map_, player.map)) != MapId(player.map);
    const bool wears_them = wears_fast_boots(player);
    std::erase_if(ghosts_,
                  [&](const Ghost& ghost) { return has_travelled || !wears_them || now - ghost.left_at > LASTS; });
    for (Ghost& ghost : ghosts_) ghost.alpha = alpha_at(now - ghost.left_at);

    if (!wears_them || !walker.is_walking() || (!ghosts_.empty() && now - ghosts_.back().left_at < EVERY)) return;
    const Pose pose = walker.pose(player.direction);
    ghosts_.push_back({look.picture(pose, shows_tint(player, tints)), look.feet(pose), centre, now});
}

} // namespace qm
