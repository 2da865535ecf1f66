// What a stored character must look like: every field that others read is there and has its type.
#pragma once

#include <chrono>
#include <string>

#include "characters/hair.h"
#include "model/job_class.h"
#include "model/tally.h"
#include "server/store/map_grounds.h"
#include "server/store/player_record.h"

namespace qm {

// A new character has 4,000 bytes, and one who has everything that the game offers a third of this.
inline constexpr std::size_t LARGEST_RECORD = 200'000;

struct RecordRules {
    const HairStyles& hair;
    MapGrounds& maps;
};

// A character as it comes from its file, or a new one from an empty object. Throws when the position is no number.
PlayerRecord complete_record(const std::string& name, json::object fields, const RecordRules& rules, Moment now);

// Completes a record in play, whose fields were looked at one by one as they came in.
void tidy_record(PlayerRecord& record, const RecordRules& rules, Moment now);
// Whoever has fallen gets 1 hit point, and so can walk to an inn.
void stand_up(PlayerRecord& record);

// A character's stored maxima, and never less than his level, class and gear give.
Maxima maxima_of(const PlayerRecord& record);

Tally stats_of(const PlayerRecord& record);

// Drops the stored maxima when the new fields bring another level or class, for which the formula counts again. Call it
// before the fields are written.
void drop_outgrown_maxima(PlayerRecord& record, const json::object& new_fields);

// The sheet of his class, unless the player wears one of his own.
std::string sheet_for_class(std::string_view worn, std::string_view jobclass);

// No node where people gather stays empty for longer.
inline constexpr std::chrono::milliseconds LONGEST_NODE_REST = std::chrono::hours(1);
// A record's "prof_cooldowns" without those that are over: map key to node to the time at which it can be used again.
json::object live_cooldowns(const json::value* cooldowns, std::int64_t now_ms);

// The whole seconds that somebody online has played since they were last counted.
std::int64_t uncounted_play_time(const PlayerRecord& record, Tick now);
// Adds the time since the last call to the character's play time, in whole seconds.
void accrue_time_played(PlayerRecord& record, Moment now);

} // namespace qm
