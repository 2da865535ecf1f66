// How closely packets may follow each other, given what is known of a player's line.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "server/common/settings.h"
#include "server/lines/sessions.h"

namespace qm {

// The least time between two steps of one player; 0: none. Pings through a long line arrive in bunches, so there it is
// shorter.
std::int64_t step_spacing_ms(const LineDelay& latency, const ServerSettings& settings);

// Within this time a step back onto the tile just left is taken for a stale one.
std::int64_t rewind_window_ms(const LineDelay& latency);

// The time between two "player_move" of one player to one receiver whose queue holds this much; 0: no limit.
std::int64_t move_interval_ms(std::size_t waiting_bytes, const ServerSettings& settings);

// The pause between two turns of a fight whose members' packets take this long (0: not known). A long line is a pause
// of its own.
std::int64_t turn_pause_ms(std::vector<double> rtts_ms, const ServerSettings& settings);

// One more sample of the time that a packet takes.
void add_latency_sample(LineDelay& latency, double sample_ms);

} // namespace qm
