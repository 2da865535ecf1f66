/*
 * Tracks map epochs, by which a packet sent before a forced move is told from a later one. Raising
 * an epoch leaves the older ones valid, while bumping it also moves the bar below which is_void()
 * rejects.
 */
#include "server/realm/move_state.h"

#include <algorithm>

#include "base/log.h"

namespace qm {

std::int64_t MoveState::epoch(std::string_view player) const {
    const auto track = tracks_.find(std::string(player));
    return track == tracks_.end() ? 0 : track->second.epoch;
}

void MoveState::raise_epoch(const std::string& player, std::int64_t epoch) {
    std::int64_t& known = tracks_[player].epoch;
    known = std::max(known, epoch);
}

std::int64_t MoveState::bump_epoch(const std::string& player) {
    Track& track = tracks_[player];
    track.valid_from = ++track.epoch;
    log_line("[EPOCH][BUMP] {}: {} -> {}", player, track.epoch - 1, track.epoch);
    return track.epoch;
}

// After a bump from 4 to 5, epoch 4 is void and 5 is not. If the player then raises his epoch to
// 7, 5 and 6 still pass, since valid_from stays at 5.
bool MoveState::is_void(std::string_view player, std::int64_t epoch) const {
    const auto track = tracks_.find(std::string(player));
    return epoch != 0 && track != tracks_.end() && epoch < track->second.valid_from;
}

json::object MoveState::teleport_packet(const std::string& player, std::int64_t x, std::int64_t y, std::string_view map,
                                        std::optional<std::int64_t> in_epoch) {
    // A given epoch is sent as it is: nothing is bumped, and no earlier packet becomes void.
    const std::int64_t epoch = in_epoch ? *in_epoch : bump_epoch(player);
    json::object packet{{"type", "teleport"}, {"player_id", player}, {"x", x},  {"y", y},
                        {"map", map},         {"map_epoch", epoch},  {"seq", 0}};
    log_line("[TP][PKT] -> {}", write_json(packet));
    return packet;
}

} // namespace qm
