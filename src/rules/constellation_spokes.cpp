/*
 * Works out where each section of a skill tree points and how its line begins, bends and widens.
 * constellation_mode picks a mode from the class name; spokes_for then gets a spoke per section
 * from shape_of, which knows only the section's index and their number. In cross mode set_by_hand
 * may replace it, and push_apart finally turns crowded spokes away from each other. Nothing is
 * kept between calls.
 */
#include "rules/constellation_spokes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "base/text.h"

namespace qm {
namespace {

using Mode = ConstellationMode;

constexpr double PI = std::numbers::pi, UP = -PI / 2, GOLDEN_ANGLE = 2.399963229728653;

// ---- Angles ---------------------------------------------------------------------------------------------------------

// Eight directions that are taken in turn. Each further round lies `step` beside the one before.
struct Compass {
    std::array<double, 8> points;
    double step;

    // Since 8 is even, `i` and `i % 8` are both odd or both even, so a direction drifts to the
    // same side in each round: CROSS[8] is UP - 0.08 and CROSS[16] is UP - 0.16.
    double operator[](int i) const { return points[std::size_t(i % 8)] + (i / 8) * (i % 2 ? step : -step); }
};

constexpr Compass SPEAR{{UP, -UP, UP - 0.22, UP + 0.22, -UP - 0.22, -UP + 0.22, 0, PI}, 0.07};
constexpr Compass DIAMOND{{UP, -PI / 4, 0, PI / 4, -UP, 3 * PI / 4, PI, -3 * PI / 4}, 0.06};
constexpr Compass CROSS{{UP, 0, -UP, PI, -PI / 4, PI / 4, 3 * PI / 4, -3 * PI / 4}, 0.08};

// clang-format off
double angle_of(Mode mode, int i, int count) {
    // A lone section points up; without this, count - 1 below would divide by zero.
    if (count == 1) return UP;
    const double t = double(i) / (count - 1), round = UP + i * 2 * PI / count;
    switch (mode) {
        case Mode::cross:    return CROSS[i];
        case Mode::halo:     return round + (i % 2 ? 0.045 : -0.045);
        case Mode::spiral:   return UP + i * GOLDEN_ANGLE;
        // Runs evenly from -0.575 PI to 0.575 PI, around the right. The fan does the same around
        // UP, with 0.475 PI to either side.
        case Mode::crescent: return -0.575 * PI + 1.15 * PI * t;
        case Mode::fan:      return UP - 0.475 * PI + 0.95 * PI * t;
        case Mode::spear:    return SPEAR[i];
        case Mode::diamond:  return DIAMOND[i];
        case Mode::ring:     break;
    }
    return round;
}

Spoke shape_of(Mode mode, int i, int count) {
    const double angle = angle_of(mode, i, count);
    // `middle` is 0 for the first and last section and 1 halfway: three sections give 0, 1, 0. A
    // lone one counts as the middle.
    const double t = count == 1 ? 0.5 : double(i) / (count - 1), middle = 1 - std::abs(2 * t - 1);
    const bool odd = i % 2 == 1;
    const double side = odd ? 1 : -1;
    switch (mode) {
        case Mode::cross: {
            // i / 8 is a whole number, so each round of the compass starts further out: sections 0
            // to 7 at 0.23, 8 to 15 at 0.282. From section 24 on it stays at 0.37.
            const double root = 0.23 + std::min(0.14, 0.052 * (i / 8));
            return i % 8 < 4 ? Spoke{angle, root, 0.16 * side, 1.18, 1.16} : Spoke{angle, root, 0.16 * side * 0.58, 1.06, 1.04};
        }
        //                          root_r                                              curve                                     spread                stretch
        case Mode::halo:     return {angle, odd ? 0.33 : 0.31,                           0.1 * side,                               1.08,                 1.02};
        case Mode::spiral:   return {angle, 0.21 + 0.2 * t,                              odd ? 0.34 : -0.26,                       1.12 + 0.16 * t,      1.14};
        case Mode::crescent: return {angle, 0.23 + 0.1 * middle,                         (t - 0.5) * 0.4,                          1.12 + 0.14 * middle, 1.08};
        case Mode::fan:      return {angle, 0.21 + 0.08 * t,                             (t - 0.5) * 0.3,                          1.18 + 0.18 * middle, 1.1};
        case Mode::spear:    return {angle, (odd ? 0.25 : 0.22) + std::min(0.1, 0.02 * (i / 2)), 0.08 * side,                      odd ? 1.16 : 1.02,    1.18};
        case Mode::diamond:  return {angle, 0.25 + std::min(0.1, 0.025 * (i / 4)),       i % 4 == 1 || i % 4 == 2 ? 0.16 : -0.16,  odd ? 1.2 : 1.1,      odd ? 1.08 : 1.16};
        case Mode::ring:     break;
    }
    return {angle, 0.23, 0.06 * side, 1.08, 1.1};
}

// The Warrior's lines are set by hand, so that each combo lies between the two lines that it joins.
struct Placed {
    std::string_view section;
    double angle, root_r, spread_by, stretch_by;
};
constexpr Placed WARRIOR[] = {
    {"shieldline",                -2.36, 0.30, 1.00, 1.00},
    {"shieldswordsmancombo",      -2.76, 0.32, 0.94, 0.98},
    {"swordsmanline",             -3.08, 0.28, 1.00, 1.04},
    {"swordsmanpaladincombo",      2.70, 0.27, 0.96, 1.00},
    {"paladinline",                2.10, 0.25, 1.02, 1.00},
    {"paladinbluntweaponcombo",    1.44, 0.25, 0.96, 1.00},
    {"bluntweaponline",            0.88, 0.27, 1.04, 1.00},
    {"bluntweaponberserkercombo",  0.30, 0.30, 0.94, 0.98},
    {"berserkerline",             -0.94, 0.28, 1.08, 1.02},
};
// clang-format on

Spoke set_by_hand(const Spoke& spoke, std::string_view section) {
    const Placed* row = std::ranges::find(WARRIOR, normalize_name(section), &Placed::section);
    if (row == std::end(WARRIOR)) return spoke;
    // The angle and root_r of the table replace the computed ones, while the other values only
    // scale them.
    return {row->angle, row->root_r, spoke.curve * 0.55, spoke.spread * row->spread_by,
            spoke.stretch * row->stretch_by};
}

// ---- Keeping them apart ---------------------------------------------------------------------------------------------

double wrap_angle(double angle) {
    while (angle <= -PI) angle += 2 * PI;
    while (angle > PI) angle -= 2 * PI;
    // Now above -PI and at most PI, so that a difference is measured the short way round: 3.0 and
    // -3.0 are about 0.28 apart, not 6.
    return angle;
}

// Says whether any two were closer than `gap`.
bool push_apart(std::vector<Spoke>& spokes, double gap) {
    bool moved = false;
    for (auto a = spokes.begin(); a != spokes.end(); ++a) {
        for (auto b = a + 1; b != spokes.end(); ++b) {
            const double between = wrap_angle(b->angle - a->angle);
            if (std::abs(between) >= gap) continue;
            // Each takes half of what is missing and 0.001 more: with a gap of 0.36, two spokes
            // 0.30 apart move by 0.031 each and end 0.362 apart. Equal angles count as positive,
            // so they part as well.
            const double push = ((gap - std::abs(between)) / 2 + 0.001) * (between >= 0 ? 1 : -1);
            a->angle = wrap_angle(a->angle - push);
            b->angle = wrap_angle(b->angle + push);
            moved = true;
        }
    }
    return moved;
}

} // namespace

ConstellationMode constellation_mode(std::string_view jobclass) {
    const std::string key = normalize_name(jobclass);
    // The first match wins, so a name that holds both "knight" and "paladin" gets the cross.
    if (contains_any(key, {"warrior", "fighter", "knight", "berserker", "barbarian"})) return Mode::cross;
    if (contains_any(key, {"paladin", "cleric", "priest", "templar"})) return Mode::halo;
    if (contains_any(key, {"mage", "wizard", "sorcerer", "warlock", "spellblade"})) return Mode::spiral;
    if (contains_any(key, {"rogue", "thief", "assassin", "ninja"})) return Mode::crescent;
    if (contains_any(key, {"archer", "bowman", "ranger", "hunter", "gunslinger"})) return Mode::fan;
    if (contains_any(key, {"lancer", "dragoon", "spearman"})) return Mode::spear;
    if (contains_any(key, {"monk", "brawler", "martialartist"})) return Mode::diamond;
    return Mode::ring;
}

std::vector<Spoke> spokes_for(ConstellationMode mode, const std::vector<std::string>& sections) {
    constexpr int MOST_PASSES = 28;
    std::vector<Spoke> spokes;
    for (const std::string& section : sections) {
        const Spoke spoke = shape_of(mode, int(spokes.size()), int(sections.size()));
        spokes.push_back(mode == Mode::cross ? set_by_hand(spoke, section) : spoke);
    }
    // Angles set by hand are pushed too: shieldline at -2.36 and shieldswordsmancombo at -2.76 are
    // only 0.40 apart.
    const double gap = mode == Mode::cross ? 0.52 : mode == Mode::halo || mode == Mode::spiral ? 0.42 : 0.36;
    // Parting two spokes may push one against a third, hence the repeated passes. With a gap of
    // 0.52 no more than 12 spokes fit around the circle; a larger number can't settle, and the
    // limit ends the loop.
    for (int pass = 0; pass < MOST_PASSES; ++pass) {
        if (!push_apart(spokes, gap)) break;
    }
    return spokes;
}

} // namespace qm
