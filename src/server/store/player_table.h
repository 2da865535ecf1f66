#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "server/store/player_record.h"

namespace qm {

// The loaded records: those of everybody who is online. Found by name, whatever the letter case, and by map.
class PlayerTable {
public:
    PlayerRecord& add(PlayerRecord record);
    void remove(std::string_view name);

    // A pointer stays good until the player leaves; never keep one beyond the packet or the update at hand.
    PlayerRecord* find(std::string_view name) const;
    // Whoever stands on this map, by its key.
    const std::vector<PlayerRecord*>& on_map(std::string_view map_key) const;
    // The one way to another map.
    void go_to_map(PlayerRecord& player, std::string_view map, std::int64_t x, std::int64_t y);

    // The loaded records in the order in which their players came online.
    const std::vector<std::unique_ptr<PlayerRecord>>& all() const { return players_; }

private:
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
    };

    void leave_map(const PlayerRecord* player);

    std::vector<std::unique_ptr<PlayerRecord>> players_;
    std::unordered_map<std::string, PlayerRecord*, Hash, std::equal_to<>> by_name_;
    std::unordered_map<std::string, std::vector<PlayerRecord*>, Hash, std::equal_to<>> by_map_;
};

} // namespace qm
