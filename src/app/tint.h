// The colour that a player lays over his character.
#pragma once

#include <optional>
#include <string>

#include "base/json.h"
#include "characters/player.h"

namespace qm {

using Tint = std::optional<Appearance::Overlay>;

inline constexpr int CHARACTER_TINT_DEFAULT_ALPHA = 220;

// From [r, g, b], [r, g, b, a], or the number by which old versions named one of seven colours. All else is no tint,
// and so is one without strength.
Tint coerce_color_overlay(const json::value& value);
json::value tint_to_json(const Tint& tint);

// "#5A8CFF", and 86 for 220.
std::string hex_label(const Appearance::Overlay& tint);
int strength_in_percent(const Appearance::Overlay& tint);
// "#5A8CFF (86%)", without the brackets at full strength; "Default" for none.
std::string format_tint_label(const Tint& tint);

} // namespace qm
