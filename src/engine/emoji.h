// Emoji as text: which characters are some, and the shortcuts that people type for them. Their pictures come from
// emoji_font.h, and every Font shows them.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace qm {

bool is_emoji_char(char32_t character);
// Joiners, selectors and colours of skin: they only say something about their neighbours.
bool is_zero_width_char(char32_t character);

// The emoji that have a shortcut, in the order in which they are offered.
std::span<const std::string_view> emoji_choices();
// What stands for an emoji where it can't be shown; empty for one without a shortcut.
std::string_view first_shortcut(char32_t emoji);

// ":)" becomes a smiling face, wherever it stands.
std::string normalize_text(std::string text);

} // namespace qm
