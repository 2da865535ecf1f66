#pragma once

#include <charconv>
#include <optional>
#include <string_view>

#include "base/text.h"

namespace qm {

// The number that a text is, with blanks or a plus around it or not; nothing when there is more in it.
template <class Number>
std::optional<Number> read_number(std::string_view text) {
    text = trim(text);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc{} || end != text.data() + text.size()) return std::nullopt;
    return number;
}

} // namespace qm
