// Steps for finding numbers in sentences. A place is an index into the text.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string_view>

namespace qm {

// Larger numbers in a text count as this one, so that products of two of them still fit.
inline constexpr std::int64_t LARGEST_WRITTEN_NUMBER = 1'000'000'000;

inline bool is_digit(char c) { return c >= '0' && c <= '9'; }
inline bool is_letter_or_digit(char c) { return is_digit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
inline bool is_blank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

inline std::size_t skip_blanks(std::string_view text, std::size_t place) {
    while (place < text.size() && is_blank(text[place])) ++place;
    return place;
}

// The next place that holds a digit, or the end.
inline std::size_t find_digit(std::string_view text, std::size_t place) {
    while (place < text.size() && !is_digit(text[place])) ++place;
    return place;
}

// The number that begins here; moves the place behind it.
inline std::int64_t read_number(std::string_view text, std::size_t& place) {
    std::int64_t number = 0;
    for (; place < text.size() && is_digit(text[place]); ++place) {
        number = std::min(number * 10 + (text[place] - '0'), LARGEST_WRITTEN_NUMBER);
    }
    return number;
}

// The first whole number, below zero when a minus sign stands right before it.
inline std::optional<std::int64_t> first_number(std::string_view text) {
    const std::size_t start = find_digit(text, 0);
    if (start == text.size()) return std::nullopt;
    std::size_t place = start;
    const std::int64_t number = read_number(text, place);
    return start > 0 && text[start - 1] == '-' ? -number : number;
}

} // namespace qm
