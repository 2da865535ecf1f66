// The packets that say who fights, how they stand and in which order they act.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "characters/monster.h"
#include "model/tally.h"

namespace qm {

// How one fighter stands, as far as a packet tells.
struct Vitals {
    std::string id, name;
    std::optional<std::int64_t> hp, mp, max_hp, max_mp;
    Tally statuses;
};

// The entry of a member in "battle_start".
json::object member_entry(const Actor& member);
std::vector<Vitals> read_vitals(const json::object& packet, std::string_view key);

// Throws std::invalid_argument for more enemies or longer names than a fight can have.
std::vector<Monster> read_enemies(const json::object& packet, std::string_view key);

// What "battle_turn_queue", "battle_active_turn" and "battle_start" have in common.
struct Lineup {
    std::string battle_id;
    std::vector<std::string> party; // the leader first
    std::vector<Vitals> members;
    std::vector<std::string> order;
    std::string actor_id; // whose turn it is

    // A full lineup begins a fight, or its order anew; the short ones between the turns have no party.
    bool is_full() const { return !battle_id.empty() && !party.empty(); }
};

Lineup read_lineup(const json::object& packet);

} // namespace qm
