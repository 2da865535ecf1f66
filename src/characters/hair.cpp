/*
 * Reduces names of hair styles to tokens and matches them with the pictures there are.
 * `sprite_token` does the reducing for keys and questions alike, which is why the two can be
 * compared as plain text. `HairStyles` fills its map once, in the constructor, and answers from it
 * afterwards. `find` tries ever looser matches, and `canonical` builds on it with a fallback, so
 * that it returns a style for whatever name it gets.
 */
#include "characters/hair.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "rules/scan.h"

namespace qm {

// clang-format off
constexpr HairPalette HAIR_COLOURS{{
    {"Black",         {44, 38, 35}},    {"Dark Brown",    {72, 42, 24}},   {"Brown",      {94, 55, 28}},
    {"Light Brown",   {102, 75, 42}},   {"Auburn",        {96, 39, 15}},   {"Chestnut",   {90, 48, 27}},
    {"Dark Blonde",   {100, 88, 37}},   {"Ash Blonde",    {98, 89, 62}},   {"Dark Red",   {92, 20, 20}},
    {"Slate Blue",    {28, 52, 94}},    {"Plum",          {80, 38, 92}},   {"Silver",     {102, 102, 102}},
    {"Copper",        {96, 45, 18}},    {"Honey Blonde",  {122, 101, 32}}, {"Golden Blonde", {132, 114, 36}},
    {"Caramel",       {112, 61, 25}},   {"Mahogany",      {88, 16, 7}},    {"Rosewood",   {96, 27, 39}},
    {"Crimson",       {108, 6, 18}},    {"Emerald",       {14, 92, 53}},   {"Teal",       {18, 87, 90}},
    {"Sapphire",      {12, 45, 108}},   {"Violet",        {69, 33, 108}},  {"Magenta",    {108, 27, 90}},
}};
// clang-format on

namespace {

// Letters beyond ASCII count as letters, whatever their script.
bool is_word_char(char c) {
    // Capitals don't count, so the text must be in lower case before it comes here.
    return (c >= 'a' && c <= 'z') || is_digit(c) || (static_cast<unsigned char>(c) & 0x80) != 0;
}

// "1_buzz_cut_hair" gives "buzz_cut_hair".
std::string_view without_number(std::string_view token) {
    while (!token.empty() && is_digit(token.front())) token.remove_prefix(1);
    while (token.starts_with('_')) token.remove_prefix(1);
    return token;
}

// "male_hair_01" once meant the style whose picture is number 1: gives "1_".
std::optional<std::string> old_number(std::string_view token) {
    const std::vector<std::string> parts = split(token, '_');
    // Parts after the third are ignored: "male_hair_01_red" means number 1 as well.
    if (parts.size() < 3 || (parts[0] != "male" && parts[0] != "female") || parts[1] != "hair") return std::nullopt;
    const std::string& number = parts[2];
    if (number.empty() || !std::all_of(number.begin(), number.end(), is_digit)) return std::nullopt;
    // The last digit stays even if it is a zero: "01" gives "1", and "00" gives "0". The
    // underscore added below keeps "1_" from matching a style that starts with "10_".
    const auto zeros = std::min(number.find_first_not_of('0'), number.size() - 1);
    return number.substr(zeros) + "_";
}

bool is_of_old_family(std::string_view name) { return name.starts_with("qev") && name.ends_with("_hair"); }

} // namespace

std::string sprite_token(std::string_view name) {
    if (const auto slash = name.find_last_of("/\\"); slash != std::string_view::npos) name.remove_prefix(slash + 1);
    // A dot at the very front starts no extension; cutting there would leave nothing of the name.
    if (const auto dot = name.rfind('.'); dot != std::string_view::npos && dot > 0) name = name.substr(0, dot);
    std::string text = lower(trim(name));
    // Without this an apostrophe would split the word, and "king's" would become "king_s" instead
    // of "kings". The curly one would even stay in the token, as its bytes lie beyond ASCII.
    for (const std::string_view apostrophe : {"'s", "\u2019s", "`s"}) text = replace_all(text, apostrophe, "s");
    return joined_words(text, '_', is_word_char);
}

std::string canonical_hair_style(std::string_view style) {
    std::string token = sprite_token(style);
    return token.empty() ? std::string(DEFAULT_HAIR_STYLE) : token;
}

HairStyles::HairStyles(const std::vector<std::string>& pictures) {
    const auto add = [this](std::string_view file) {
        // Without a slash `rfind` gives npos, and npos + 1 wraps round to 0, so nothing is
        // removed.
        file.remove_prefix(file.rfind('/') + 1);
        if (!lower(file).ends_with(".png")) return;
        if (std::string token = sprite_token(file); !token.empty()) {
            // When two files come to the same token, the later one in the list wins.
            pictures_.insert_or_assign(std::move(token), "data/tiles/player/hair/" + std::string(file));
        }
    };
    for (const std::string& picture : pictures) add(picture);
    if (!pictures_.empty()) return;
    // This also happens when files were given but none of them was a usable PNG. Thus the map is
    // never empty, which `default_style` relies on when it takes the first entry.
    for (const std::string_view picture :
         {"1-Buzz-Cut-Hair.png", "Female_Hair1.png", "Female_Hair2.png", "Female_Hair3.png", "Female_Hair4.png"}) {
        add(picture);
    }
}

std::string HairStyles::default_style() const {
    if (pictures_.contains(DEFAULT_HAIR_STYLE)) return std::string(DEFAULT_HAIR_STYLE);
    const auto style = std::find_if(pictures_.begin(), pictures_.end(),
                                    [](const auto& entry) { return !entry.first.starts_with("female_"); });
    // If every style starts with "female_", the first of those has to do.
    return style == pictures_.end() ? pictures_.begin()->first : style->first;
}

std::optional<std::string> HairStyles::find(std::string_view name) const {
    const std::string token = sprite_token(name);
    if (token.empty()) return std::nullopt;
    if (pictures_.contains(token)) return token;

    // The map is sorted by token, so among several that fit the one that sorts first wins,
    // whatever the order of the files.
    const auto first_that = [this](auto&& fits) -> std::optional<std::string> {
        for (const auto& [style, picture] : pictures_) {
            if (fits(std::string_view(style))) return style;
        }
        return std::nullopt;
    };
    if (const auto number = old_number(token)) {
        // When no style has that number, the search goes on with the looser rules below.
        if (auto style = first_that([&](std::string_view s) { return s.starts_with(*number); })) return style;
    }
    const std::string_view rest = without_number(token);
    if (rest.empty()) return std::nullopt;
    // Both sides lose their number: "3_buzz_cut_hair" finds "1_buzz_cut_hair".
    if (auto style = first_that([&](std::string_view s) { return without_number(s) == rest; })) return style;
    if (!is_of_old_family(rest)) return std::nullopt;
    // Within this family the middle of the name doesn't matter: any member of it stands in for a
    // missing one.
    return first_that([](std::string_view s) { return is_of_old_family(without_number(s)); });
}

std::string HairStyles::canonical(std::string_view name) const {
    if (auto style = find(name)) return *style;
    const std::string token = sprite_token(name);
    return token.empty() ? default_style() : token;
}

} // namespace qm
