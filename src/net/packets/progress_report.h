#pragma once

#include <cstdint>
#include <optional>

#include "base/json.h"
#include "characters/player.h"

namespace qm {

// What of a character a report tells. His statuses are always in it.
struct ReportParts {
    bool stats = false; // level, experience, gold, strength
    bool equipment = false;
    bool inventory = false;
    bool magic = false;
    bool skills = false;
    bool hair = false;
    std::optional<bool> in_combat;

    static ReportParts everything() {
        return {.stats = true, .equipment = true, .inventory = true, .magic = true, .skills = true, .hair = true};
    }
};

// The data of a "player_update" that reports progress and never a place.
json::object progress_data(const Player& player, const ReportParts& parts, std::int64_t map_epoch);

// The data of a "player_update" that reports only what is different. Empty when nothing is.
json::object changed_data(const Player& before, const Player& after, std::int64_t map_epoch);

// The data of a "player_update" that reports where the player stands, after he went to another map by himself.
json::object arrival_data(const Player& player, std::int64_t map_epoch);

} // namespace qm
