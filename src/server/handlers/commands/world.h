// The staff's commands that concern everybody.
#pragma once

namespace qm {

struct Command;

void run_season(const Command& command);
void run_season_timer(const Command& command);
void run_announce(const Command& command);
void run_reload(const Command& command);
void run_reload_npcs(const Command& command);

} // namespace qm
