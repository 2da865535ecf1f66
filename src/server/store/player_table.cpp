/*
 * Keeps the records of the players online in one owning list, with two indexes of bare pointers
 * into it, by lowercased name and by map key. The list and the indexes must change together, or a
 * lookup returns a dead pointer. A record's own map key tells under which entry it is filed, so a
 * move refiles the pointer first and changes the record last.
 */
#include "server/store/player_table.h"

#include <algorithm>

#include "base/text.h"
#include "server/common/map_names.h"

namespace qm {

PlayerRecord& PlayerTable::add(PlayerRecord record) {
    // A record of the same name makes way first; pointers to it are dead from here on.
    remove(record.name());
    PlayerRecord& player = *players_.emplace_back(std::make_unique<PlayerRecord>(std::move(record)));
    by_name_[lower(player.name())] = &player;
    by_map_[player.map_key()].push_back(&player);
    return player;
}

void PlayerTable::remove(std::string_view name) {
    PlayerRecord* player = find(name);
    if (!player) return;
    by_name_.erase(lower(player->name()));
    // Before the record is destroyed, as leave_map reads its map key.
    leave_map(player);
    std::erase_if(players_, [player](const auto& entry) { return entry.get() == player; });
}

PlayerRecord* PlayerTable::find(std::string_view name) const {
    const auto player = by_name_.find(lower(trim(name)));
    return player == by_name_.end() ? nullptr : player->second;
}

// Clients may name any map, so those where nobody is are forgotten.
void PlayerTable::leave_map(const PlayerRecord* player) {
    const auto map = by_map_.find(player->map_key());
    std::erase(map->second, player);
    if (map->second.empty()) by_map_.erase(map);
}

const std::vector<PlayerRecord*>& PlayerTable::on_map(std::string_view map_key) const {
    static const std::vector<PlayerRecord*> nobody;
    const auto map = by_map_.find(map_key);
    return map == by_map_.end() ? nobody : map->second;
}

void PlayerTable::go_to_map(PlayerRecord& player, std::string_view map, std::int64_t x, std::int64_t y) {
    if (const std::string key = qm::map_key(canonical_map_path(map)); key != player.map_key()) {
        leave_map(&player);
        by_map_[key].push_back(&player);
    }
    player.go_to_map(map);
    player.stand_at(x, y);
}

} // namespace qm
