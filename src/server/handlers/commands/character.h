// The staff's commands that change a character.
#pragma once

namespace qm {

struct Command;

void run_give(const Command& command);
void run_take(const Command& command);
void run_set_level(const Command& command);
void run_set_exp(const Command& command);
void run_respec(const Command& command);
void run_invis(const Command& command);
void run_godmode(const Command& command);
void run_encounter(const Command& command);

} // namespace qm
