/*
 * Turns typed shortcuts into emoji and emoji back into shortcuts, both from one table.
 * normalize_text walks a separate list of keys, since the table's order is the one for offering
 * emoji, not the one for replacing. Table and list have to be changed together: a shortcut missing
 * from the keys is not replaced, and a key missing from the table is replaced by itself.
 */
#include "engine/emoji.h"

#include <algorithm>
#include <array>

#include "base/text.h"

namespace qm {
namespace {

struct Emoji {
    std::string_view text;
    // Unused places are empty. The first must be filled, for first_shortcut shows that one.
    std::array<std::string_view, 5> shortcuts;
};

// clang-format off
constexpr Emoji EMOJI_SHORTCUTS[] = {
    {"\U0001F642",   {":-)", ":)"}},
    {"\U0001F641",   {":-(", ":("}},
    {"\U0001F622",   {":'(", ":cry:"}},
    {"\U0001F602",   {":')", ":joy:"}},
    {"\U0001F604",   {":-D", ":D", ":smile:"}},
    {"\U0001F606",   {"XD", "xD"}},
    {"\U0001F61B",   {":-P", ":P", ":-p", ":p", ":tongue:"}},
    {"\U0001F62E",   {":-O", ":O", ":-o", ":o", ":surprised:"}},
    {"\U0001F609",   {";-)", ";)", ":wink:"}},
    {"\U0001F615",   {":/"}},
    {"\U0001F610",   {":|"}},
    {"\u2764\uFE0F", {"<3", ":heart:"}},
    {"\U0001F601",   {":grin:"}},
    {"\U0001F62D",   {":sob:"}},
    {"\U0001F525",   {":fire:"}},
    {"\U0001F44D",   {":thumbsup:"}},
    {"\U0001F44C",   {":ok:"}},
    {"\U0001F44F",   {":clap:"}},
    {"\u2B50",       {":star:"}},
    {"\U0001F480",   {":skull:"}},
    {"\U0001F4A9",   {":poop:"}},
    {"\U0001F620",   {":angry:"}},
    {"\U0001F60E",   {":cool:"}},
    {"\U0001F914",   {":thinking:"}},
};

// The order in which shortcuts are tried. Longer ones come first, or ":poop:" would stick its tongue out; of two that
// share a colon the earlier one gets it.
constexpr std::string_view EMOJI_SHORTCUT_KEYS[] = {
    ":surprised:", ":thumbsup:", ":thinking:", ":tongue:", ":smile:", ":heart:", ":skull:", ":angry:",
    ":grin:", ":fire:", ":clap:", ":star:", ":poop:", ":wink:", ":cool:", ":joy:", ":sob:", ":cry:", ":ok:",
    ":-)", ":-(", ":'(", ":')", ":-D", ":-P", ":-p", ":-O", ":-o", ";-)",
    ":)", ":(", ":D", "XD", "xD", ":P", ":p", ":O", ":o", ";)", ":/", ":|", "<3",
};
// clang-format on

constexpr auto CHOICES = [] {
    // The views are copied into one constant array, so the span from emoji_choices stays good for
    // the whole run.
    std::array<std::string_view, std::size(EMOJI_SHORTCUTS)> choices;
    std::ranges::transform(EMOJI_SHORTCUTS, choices.begin(), &Emoji::text);
    return choices;
}();

// Must not be asked for an empty shortcut: it would match the unused places of the first row.
std::string_view emoji_of(std::string_view shortcut) {
    for (const Emoji& emoji : EMOJI_SHORTCUTS) {
        if (std::ranges::count(emoji.shortcuts, shortcut) > 0) return emoji.text;
    }
    return shortcut;
}

constexpr bool between(char32_t character, char32_t first, char32_t last) {
    return character >= first && character <= last;
}

} // namespace

// Whole blocks count, so many characters pass that have no row in the table, and the font may lack
// them too.
bool is_emoji_char(char32_t c) {
    return between(c, 0x2600, 0x27BF) || between(c, 0x2B00, 0x2BFF) || between(c, 0x1F000, 0x1F02F) ||
           between(c, 0x1F100, 0x1F1FF) || between(c, 0x1F300, 0x1FAFF);
}

// The colours of skin (0x1F3FB to 0x1F3FF) lie within the last range of is_emoji_char as well, so
// callers have to ask this first.
bool is_zero_width_char(char32_t c) {
    return c == 0x200D || between(c, 0xFE0E, 0xFE0F) || between(c, 0x1F3FB, 0x1F3FF) || between(c, 0xE0100, 0xE01EF);
}

std::span<const std::string_view> emoji_choices() { return CHOICES; }

std::string_view first_shortcut(char32_t character) {
    for (const Emoji& emoji : EMOJI_SHORTCUTS) {
        // Only the first character of a row is compared: the heart is U+2764 with the selector
        // U+FE0F behind it, and is found by U+2764 alone.
        std::size_t place = 0;
        if (next_character(emoji.text, place) == character) return emoji.shortcuts.front();
    }
    return {};
}

std::string normalize_text(std::string text) {
    for (const std::string_view shortcut : EMOJI_SHORTCUT_KEYS) {
        // An emoji put in holds no ASCII byte, so later shortcuts can't match inside it.
        if (contains(text, shortcut)) text = replace_all(std::move(text), shortcut, emoji_of(shortcut));
    }
    return text;
}

} // namespace qm
