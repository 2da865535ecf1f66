/*
 * Handles text as bytes: case, blanks and keys follow ASCII rules alone, and UTF-8 is decoded by
 * hand where whole characters matter. The case functions share two byte mappings, which the key
 * and the comparison without case use as well. next_character is the one decoder; cutting,
 * checking and repairing loop over it with a position that it moves forward. Nothing is kept
 * between calls. Functions that return a view point into the caller's text, which has to outlive
 * the result.
 */
#include "base/text.h"

#include <fmt/format.h>

#include <algorithm>

namespace qm {
namespace {

constexpr std::string_view BLANKS = " \t\n\v\f\r";

// No locale is asked, and a negative char does no harm, as it would in std::tolower.
char lower_char(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }
char upper_char(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }

// A byte of a character beyond ASCII counts as a letter, so that the "l" of "éclair" stays small.
bool is_letter(char c) {
    const char small = lower_char(c);
    return (small >= 'a' && small <= 'z') || (static_cast<unsigned char>(c) & 0x80) != 0;
}

std::string mapped(std::string_view text, char (*change)(char)) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), change);
    return result;
}

} // namespace

std::string_view trim(std::string_view text) {
    const auto first = text.find_first_not_of(BLANKS);
    // For a text of blanks alone, substr would get npos as its start and throw.
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(BLANKS) - first + 1);
}

std::string lower(std::string_view text) { return mapped(text, lower_char); }
std::string upper(std::string_view text) { return mapped(text, upper_char); }

std::string title_case(std::string_view text) {
    std::string result(text);
    bool inside_word = false;
    for (char& c : result) {
        // inside_word still speaks of the byte before. A digit is no letter, so "o'neil 2nd" gives
        // "O'Neil 2Nd".
        c = inside_word ? lower_char(c) : upper_char(c);
        inside_word = is_letter(c);
    }
    return result;
}

std::string capitalize(std::string_view text) {
    std::string result = lower(text);
    if (!result.empty()) result.front() = upper_char(result.front());
    return result;
}

std::string normalize_name(std::string_view text) {
    std::string key = lower(text);
    // Needs the lowered text, or capitals would be dropped. "Fire Ball +2" gives "fireball2"; a
    // name without ASCII letters or digits gives an empty key.
    std::erase_if(key, [](char c) { return !((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')); });
    return key;
}

bool contains(std::string_view text, std::string_view part) { return text.find(part) != std::string_view::npos; }

bool contains_any(std::string_view text, std::initializer_list<std::string_view> parts) {
    // An empty list gives false, but an empty part is found in any text.
    return std::any_of(parts.begin(), parts.end(), [text](std::string_view part) { return contains(text, part); });
}

bool equal_ignoring_case(std::string_view a, std::string_view b) {
    // With both ends given, texts of different length are unequal and neither is read past its
    // end.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char left, char right) { return lower_char(left) == lower_char(right); });
}

std::vector<std::string> split(std::string_view text, char separator) {
    std::vector<std::string> parts;
    for (std::size_t start = 0;;) {
        const auto end = text.find(separator, start);
        // For the last part end is npos, and substr cuts the huge count down to what is left.
        // "a,,b" gives "a", "" and "b"; an empty text gives one empty part.
        parts.emplace_back(text.substr(start, end - start));
        if (end == std::string_view::npos) return parts;
        start = end + 1;
    }
}

std::string join(const std::vector<std::string>& parts, std::string_view separator) {
    return fmt::format("{}", fmt::join(parts, separator));
}

std::string replace_all(std::string text, std::string_view from, std::string_view to) {
    // An empty find would never move `copied` on, and the loop would not end.
    if (from.empty()) return text;
    // Built anew: replacing in place would move the rest of the text once for every find.
    std::string result;
    std::size_t copied = 0;
    for (auto place = text.find(from); place != std::string::npos; place = text.find(from, copied)) {
        // The search goes on in the old text, so a `to` that contains `from` is not replaced
        // again.
        result.append(text, copied, place - copied).append(to);
        copied = place + from.size();
    }
    if (copied == 0) return text;
    return result.append(text, copied);
}

std::string escape_control(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        // The second row of control characters, U+0080 to U+009F, steers terminals as well.
        const bool second_row = byte == 0xC2 && i + 1 < text.size() && (text[i + 1] & 0xE0) == 0x80;
        if (byte == '\n') {
            result += "\\n";
        } else if (byte == '\r') {
            result += "\\r";
        } else if (byte == '\t') {
            result += "\\t";
        } else if (byte < 0x20 || byte == 0x7F) {
            fmt::format_to(std::back_inserter(result), "\\x{:02x}", byte);
        } else if (second_row) {
            // The second byte equals the character's number: C2 9B becomes \x9b, and ++i passes
            // both bytes.
            fmt::format_to(std::back_inserter(result), "\\x{:02x}", static_cast<unsigned char>(text[++i]));
        } else {
            result += text[i];
        }
    }
    return result;
}

std::optional<char32_t> next_character(std::string_view text, std::size_t& place) {
    // The caller makes sure that `place` lies within the text. It moves on even for a bad byte, so
    // loops over this function end.
    const auto lead = static_cast<unsigned char>(text[place++]);
    if (lead < 0x80) return lead;
    const int more = lead >= 0xC2 && lead <= 0xDF   ? 1
                     : (lead & 0xF0) == 0xE0        ? 2
                     : lead >= 0xF0 && lead <= 0xF4 ? 3
                                                    : 0;
    if (more == 0) return std::nullopt;

    // The second byte's range shuts out overlong forms, surrogates and what lies beyond U+10FFFF.
    unsigned char low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    unsigned char high = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    // Keeps the lead's payload bits: for C3 A9, C3 & 1F is 3, and 3 << 6 | 29 gives E9.
    char32_t character = lead & (0x3F >> more);
    for (int i = 0; i < more; ++i) {
        // Past the end, 0 lies below every range, so a character cut short fails like a wrong one.
        const unsigned char byte = place < text.size() ? static_cast<unsigned char>(text[place]) : 0;
        // The refused byte is not passed, since it may begin the next character: C3 41 gives
        // nothing, then "A".
        if (byte < low || byte > high) return std::nullopt;
        character = character << 6 | (byte & 0x3F);
        low = 0x80;
        high = 0xBF;
        ++place;
    }
    return character;
}

std::string_view first_characters(std::string_view text, std::size_t count) {
    std::size_t place = 0;
    while (count-- > 0 && place < text.size()) next_character(text, place);
    // The cut falls between characters; a group of broken bytes counts as one.
    return text.substr(0, place);
}

bool is_utf8(std::string_view text) {
    for (std::size_t place = 0; place < text.size();) {
        // Asks whether there is a character, not for its value: U+0000 is valid.
        if (!next_character(text, place)) return false;
    }
    return true;
}

std::string repair_utf8(std::string_view text, std::string_view replacement) {
    std::string result;
    result.reserve(text.size());
    for (std::size_t place = 0; place < text.size();) {
        const std::size_t start = place;
        if (next_character(text, place)) {
            result += text.substr(start, place - start);
        } else {
            result += replacement;
        }
    }
    return result;
}

} // namespace qm
