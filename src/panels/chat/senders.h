// Who wrote a line of chat, and how that makes it look.
#pragma once

#include <string>
#include <string_view>

#include "engine/color.h"
#include "net/picture/roster.h"
#include "panels/chat/history.h"

namespace qm {

// What all spellings of a name have in common: "[GM] Ann" is "ann".
std::string sender_key(std::string_view sender);
bool is_local_sender(const Roster& roster, std::string_view sender);
// Who wrote a message; nullptr for the game's own voices, and for who has left.
PlayerPtr sender_player(const Roster& roster, const ChatMessage& message);

struct MessageStyle {
    Rgba background, border;
    Rgb text, meta;
};
// How a message looks: by the kind of sender, with the colours that he has chosen himself.
MessageStyle message_style(const Roster& roster, const ChatMessage& message);

// The menu icon beside the sender's name. Empty for one's own lines and for the game's.
std::string sender_icon(const Roster& roster, const ChatMessage& message);

} // namespace qm
