// Text as the game compares and shows it. Letters beyond ASCII pass through unchanged.
#pragma once

#include <cstddef>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qm {

std::string_view trim(std::string_view text);
std::string lower(std::string_view text);
std::string upper(std::string_view text);
// "beast-master" gives "Beast-Master": a letter that follows no letter is raised, every other one lowered.
std::string title_case(std::string_view text);
// First letter raised, the rest lowered.
std::string capitalize(std::string_view text);

// The key under which abilities, sections, items and tree nodes find each other: lower case, only a-z and 0-9.
std::string normalize_name(std::string_view text);

bool contains(std::string_view text, std::string_view part);
bool contains_any(std::string_view text, std::initializer_list<std::string_view> parts);
bool equal_ignoring_case(std::string_view a, std::string_view b);

std::vector<std::string> split(std::string_view text, char separator);
std::string join(const std::vector<std::string>& parts, std::string_view separator);
std::string replace_all(std::string text, std::string_view from, std::string_view to);

// For log lines: control characters become escapes, so that outside text can't forge a line.
std::string escape_control(std::string_view text);

// The character at `place`, which moves behind it. Bytes that are not UTF-8 give nothing; one call passes as many of
// them as could have begun one character.
std::optional<char32_t> next_character(std::string_view text, std::size_t& place);
// The text's first `count` characters, or all of a shorter one.
std::string_view first_characters(std::string_view text, std::size_t count);
bool is_utf8(std::string_view text);
// The text with `replacement` in place of each group of bytes that are not UTF-8.
std::string repair_utf8(std::string_view text, std::string_view replacement);

} // namespace qm
