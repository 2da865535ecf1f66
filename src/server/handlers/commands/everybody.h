// The commands of every player: his words, his colours, his aura, the link to the community chat.
#pragma once

namespace qm {

struct Command;

void run_whisper(const Command& command);
void run_emote(const Command& command);
void run_friend(const Command& command);
void run_text_color(const Command& command);
void run_bubble_color(const Command& command);
void run_aura(const Command& command);
void run_link(const Command& command);

} // namespace qm
