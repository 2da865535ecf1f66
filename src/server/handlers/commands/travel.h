// The staff's commands that move people.
#pragma once

namespace qm {

struct Command;

void run_teleport(const Command& command);
void run_goto(const Command& command);
void run_goto_npc(const Command& command);
void run_find_npc(const Command& command);
void run_bring(const Command& command);
void run_summon_all(const Command& command);
void run_jail(const Command& command);
void run_unjail(const Command& command);

} // namespace qm
