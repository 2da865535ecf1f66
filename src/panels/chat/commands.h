// What a line that the player has typed comes to.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"
#include "panels/chat/history.h"

namespace qm {

struct ChatOutcome {
    std::optional<json::object> packet; // for the server
    std::string notice;                 // for the player alone; empty when there is none
};

// Words for the channel of this tab, or a command. A blank line comes to nothing.
ChatOutcome read_typed_line(std::string_view typed, ChatTab tab, std::string_view local_id);
// A line that begins with "/". The few commands that have a packet of their own are put into it; all others are the
// server's to understand.
ChatOutcome handle_command(std::string_view line);

} // namespace qm
