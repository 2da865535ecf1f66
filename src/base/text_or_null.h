#pragma once

#include <string_view>

#include "base/json.h"

namespace qm {

// For the fields that packets and files give as null when they are empty.
inline json::value text_or_null(std::string_view text) { return text.empty() ? json::value() : json::value(text); }

} // namespace qm
