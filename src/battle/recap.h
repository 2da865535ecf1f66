#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"
#include "battle/fighters.h"
#include "model/item.h"
#include "model/tally.h"

namespace qm {

// "broadcast_battle_victory", as it reaches one member.
struct Spoils {
    std::string battle_id;
    std::int64_t exp = 0, gold = 0; // of the whole party
    Tally exp_by_member;
    std::vector<Item> loot; // the member's own
    Tally monster_kills;    // of the member's whole life; may be left out
};

Spoils read_spoils(const json::object& packet, const std::string& member_id);

// What a victory brought, and how it is split: evenly among those who stand, the rest to the leader. The fallen get a
// share all the same.
struct Recap {
    struct Split {
        std::int64_t total = 0, each = 0, rest = 0;
    };
    struct Share {
        std::string id, name;
        bool is_leader = false;
        std::int64_t exp = 0, gold = 0; // the experience is the server's word, where it gave one
    };

    Recap(const Spoils& spoils, const std::vector<Fighter>& members, Tick when);
    // In company it closes by itself.
    std::optional<Tick> closes() const;
    // nullptr for somebody who was not in the fight.
    const Share* share_of(std::string_view id) const;

    Tick shown;                // from then on
    std::int64_t standing = 0; // by how many the spoils were divided
    Split exp, gold;
    std::vector<Share> shares; // in the party's order
    std::vector<Item> loot;
};

} // namespace qm
