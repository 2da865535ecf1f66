#include "characters/party.h"

#include <algorithm>

namespace qm {

std::vector<PlayerPtr> Party::alive_members() const {
    std::vector<PlayerPtr> alive;
    std::copy_if(members_.begin(), members_.end(), std::back_inserter(alive),
                 [](const PlayerPtr& member) { return member->is_alive(); });
    return alive;
}

void Party::add_member(const PlayerPtr& player) {
    if (player && !is_member(player)) members_.push_back(player);
}

void Party::remove_member(const PlayerPtr& player) { std::erase(members_, player); }

void Party::promote_leader(const PlayerPtr& player) {
    const auto place = std::find(members_.begin(), members_.end(), player);
    if (place != members_.end()) std::rotate(members_.begin(), place, place + 1);
}

bool Party::is_member(const PlayerPtr& player) const {
    return std::find(members_.begin(), members_.end(), player) != members_.end();
}

} // namespace qm
