// A character can be linked to his player's account in the community chat. The server only hands out the code; the link
// itself is written into the record's file by the bot.
#pragma once

#include <string>
#include <vector>

#include "base/files.h"
#include "base/json.h"

namespace qm {

// The record's keys for the reminder at login.
inline constexpr std::string_view LINK_PENDING = "discord_link_prompt_pending";
inline constexpr std::string_view LINK_DECLINED = "discord_link_prompt_declined";
inline constexpr std::string_view LINK_REASON = "discord_link_prompt_reason";
inline constexpr std::string_view LINK_REMINDED = "discord_link_prompt_last_ts";

// The bot is free with its types: true, a number that is not 0, and words such as "yes" and "on".
bool link_flag(const json::value& value);

bool is_linked(const json::object& record);

// Whether the bot may write into this record's file at any moment: its player has used /link, and no link has been
// seen.
bool awaits_link(const json::object& record);

// The text of a record that is about to replace `file`, with what the bot has written there.
std::string with_link_from(const fs::path& file, std::string text);

// Whose codes aren't theirs alone: all who registered in the same run of an earlier server have one. It no longer
// matters to those who are linked.
std::vector<std::string> who_shares_a_code(const fs::path& records);

} // namespace qm
