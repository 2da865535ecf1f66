/*
 * Supplies what the choice of a new character shows: class texts with their accent colours, the
 * hair styles in display order, and a sample figure. The class table is compared with
 * OFFERED_CLASSES at compile time, so a class added, renamed or moved in one of the two alone does
 * not build. offered_hair gets a label for each picture from hair_label, then sorts by the key of
 * place_in_list, which reads the style and not the label.
 */
#include "front/new_character.h"

#include <algorithm>
#include <cstdint>
#include <tuple>

#include "base/text.h"

namespace qm {

// clang-format off
constexpr std::array<OfferedClass, OFFERED_CLASSES.size()> CLASS_CHOICES{{
    {"Warrior", "Frontline Tank / Bruiser",
     "High durability and strong melee pressure. Best for players who like leading fights.",
     {"Primary stats: STR, DEF", "Playstyle: pressure and survivability", "Best for: frontline control"},
     {196, 84, 84}},
    {"Mage", "Arcane Damage Dealer",
     "Explosive spell damage and elemental control with high MP scaling.",
     {"Primary stats: INT, MDEF", "Playstyle: burst magic and status pressure", "Best for: high damage casting"},
     {120, 132, 235}},
    {"Cleric", "Healer / Holy Support",
     "Sustain, cleansing, and holy utility to keep the party alive in long fights.",
     {"Primary stats: INT, MDEF", "Playstyle: healing and support control", "Best for: team sustain"},
     {120, 196, 214}},
    {"Thief", "Speed / Crit Specialist",
     "Fast turns, evasive play, and opportunistic burst through precision attacks.",
     {"Primary stats: SPD, LCK", "Playstyle: fast strikes and evasion", "Best for: hit-and-run pressure"},
     {184, 126, 220}},
    {"Archer", "Ranged Striker",
     "Reliable ranged offense with agile positioning and consistent pressure.",
     {"Primary stats: SPD, LCK", "Playstyle: ranged offense and mobility", "Best for: sustained safe damage"},
     {120, 188, 120}},
    {"Beast Master", "Primal Summoner",
     "Elemental companion-focused class with hybrid pressure and utility.",
     {"Primary stats: INT, SPD", "Playstyle: companion pressure and elemental control", "Best for: flexible offense"},
     {140, 190, 160}},
}};
// clang-format on
static_assert(std::ranges::equal(CLASS_CHOICES, OFFERED_CLASSES, {}, &OfferedClass::name));

namespace {

bool is_letter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool is_digit(char c) { return c >= '0' && c <= '9'; }

// Styles for women come last, and those without a number after those with one.
auto place_in_list(const OfferedHair& hair) {
    // Greater than what nine digits can give, 999,999,999, so a numbered style comes before one
    // without a number.
    constexpr std::int64_t UNNUMBERED = 1'000'000'000;
    std::int64_t number = 0;
    std::size_t digits = 0;
    // Digits after the ninth stay in the rest of the style and are compared as text.
    while (digits < hair.style.size() && digits < 9 && is_digit(hair.style[digits])) {
        number = number * 10 + hair.style[digits++] - '0';
    }
    // Tuples compare from left to right: "2_bob" gives (false, 2, "_bob") and comes before
    // "10_bob", which plain text order would put first. A style that starts with "female_" has no
    // leading digit, so those are ordered among themselves by text alone.
    return std::tuple(hair.style.starts_with("female_"), digits ? number : UNNUMBERED, hair.style.substr(digits));
}

Item starter_item(std::string_view name, std::string_view slot, std::string_view sprite) {
    Item item;
    item.name = name;
    item.type = "equipment";
    item.slot = slot;
    item.bonus = {{"sprite", sprite}};
    return item;
}

} // namespace

std::string hair_label(std::string_view picture) {
    // Without a separator, npos + 1 wraps round to 0 and the whole name is kept.
    picture = picture.substr(picture.find_last_of("/\\") + 1);
    picture = picture.substr(0, picture.rfind('.'));
    std::string label;
    for (const char c : picture) {
        const bool is_gap = c == '_' || c == '-' || c == ' ';
        // An empty label counts as ending in a blank, so gaps at the start add nothing, and
        // several gaps in a row add one blank.
        const char last = label.empty() ? ' ' : label.back();
        const bool between = (is_letter(last) && is_digit(c)) || (is_digit(last) && is_letter(c));
        if ((is_gap || between) && last != ' ') label += ' ';
        if (!is_gap) label += c;
    }
    // A gap at the end has left a blank, which trim takes off. A name of nothing but gaps ends up
    // empty and gets the default label.
    label = title_case(trim(label));
    return label.empty() ? "Default Hair" : label;
}

std::vector<OfferedHair> offered_hair(const HairStyles& styles) {
    std::vector<OfferedHair> offered;
    for (const auto& [style, picture] : styles.pictures()) offered.push_back({style, hair_label(picture)});
    // Styles with equal keys, such as "1_a" and "01_a", keep the order in which pictures() gave
    // them.
    std::stable_sort(offered.begin(), offered.end(),
                     [](const OfferedHair& a, const OfferedHair& b) { return place_in_list(a) < place_in_list(b); });
    return offered;
}

Player sample_character(const HairChoice& hair, std::string_view jobclass) {
    Player player(0, 0);
    player.jobclass = jobclass;
    player.look.hair_style = hair.style;
    player.look.hair_color = hair.colour;
    player.gear[GearSlot::vanity_body] = starter_item("Grey Shirt", "vanity_body", "torso_gray_shirt");
    player.gear[GearSlot::vanity_legs] = starter_item("Gray Pants", "vanity_legs", "legs_gray_pants");
    return player;
}

} // namespace qm
