// The staff's commands that keep order.
#pragma once

namespace qm {

struct Command;

void run_kick(const Command& command);
void run_ban(const Command& command);
void run_unban(const Command& command);
void run_mute(const Command& command);
void run_unmute(const Command& command);
void run_approve_sprite(const Command& command);
void run_reject_sprite(const Command& command);

} // namespace qm
