#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/json.h"
#include "server/common/moment.h"

namespace qm {

// What the server remembers of everybody's steps, by the player's exact name. Sequence numbers and map epochs only grow
// and outlive a connection, since receivers drop what is older than what they have seen.
class MoveState {
public:
    // The next number for a "player_move" or a follower's "teleport" of this player; the first is 1.
    std::int64_t next_seq(const std::string& player) { return ++tracks_[player].seq; }

    // 0 until the player has logged in.
    std::int64_t epoch(std::string_view player) const;
    // Takes over an epoch that the player begins himself, or shares with those he walks with. Never lowers the epoch.
    void raise_epoch(const std::string& player, std::int64_t epoch);
    // Begins a new epoch because the server puts the player somewhere: what his client said before it heard of that is
    // void.
    std::int64_t bump_epoch(const std::string& player);
    // Whether a packet with this epoch is void. One that names none, 0, never is.
    bool is_void(std::string_view player, std::int64_t epoch) const;

    // What the gates of a step compare with; starts anew at each login.
    struct Gate {
        std::int64_t client_seq = 0; // the highest one accepted
        Tick next_step{};            // the earliest time for one
    };
    Gate& gate(const std::string& player) { return tracks_[player].gate; }

    // The last accepted step, for telling a stale step back from a real one.
    struct Step {
        std::int64_t x = 0, y = 0;           // where it led
        std::int64_t from_x = 0, from_y = 0; // where it began
        Tick when{};
    };
    Step& last_step(const std::string& player) { return tracks_[player].last; }

    // The player has an epoch from the beginning, which his client can name: else nothing that it says before the
    // server first moves him could be told from what it says after that.
    void start_login(const std::string& player) {
        tracks_[player].gate = {};
        raise_epoch(player, 1);
    }

    // A "teleport" for the player with his freshly raised epoch, or with the one given. The caller sends it.
    json::object teleport_packet(const std::string& player, std::int64_t x, std::int64_t y, std::string_view map,
                                 std::optional<std::int64_t> in_epoch = std::nullopt);

private:
    struct Track {
        std::int64_t seq = 0, epoch = 0;
        std::int64_t valid_from = 0; // the epoch in which the server last moved him
        Gate gate;
        Step last;
    };
    std::unordered_map<std::string, Track> tracks_;
};

} // namespace qm
