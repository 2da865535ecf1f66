#include "net/picture/roster.h"

namespace qm {

Standing* Roster::standing(std::string_view id) {
    const auto entry = people_.find(id);
    return entry == people_.end() ? nullptr : &entry->second;
}

const Standing* Roster::standing(std::string_view id) const {
    const auto entry = people_.find(id);
    return entry == people_.end() ? nullptr : &entry->second;
}

PlayerPtr Roster::find(std::string_view id) const {
    const Standing* known = standing(id);
    return known ? known->player : nullptr;
}

std::int64_t Roster::epoch(std::string_view id) const {
    const Standing* known = standing(id);
    return known ? known->epoch : 0;
}

Standing& Roster::add(PlayerPtr player) {
    Standing& entry = people_[player->id];
    entry = Standing{.player = std::move(player)};
    return entry;
}

Standing& Roster::log_in(PlayerPtr player) {
    local_id_ = player->id;
    return add(std::move(player));
}

PlayerPtr Roster::remove(std::string_view id) {
    const auto entry = people_.find(id);
    if (entry == people_.end()) return nullptr;
    PlayerPtr player = std::move(entry->second.player);
    people_.erase(entry);
    return player;
}

void Roster::lose_sight() {
    for (auto& [id, known] : people_) known.out_of_sight = !is_local(id);
}

void Roster::start_anew() {
    for (auto& [id, known] : people_) known = Standing{.player = known.player};
}

} // namespace qm
