/*
 * Derives maxima, experience and sprite sheets from a level and a class name, by formulas over one
 * constant table. Names pass through canon_jobclass_name before the table is searched, and levels
 * are bounded before any arithmetic, so odd input gives a usable number instead of an error.
 */
#include "model/job_class.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/text.h"

namespace qm {
namespace {

struct Growth {
    std::int64_t base, per_level, per_fifth_level;

    // Whole-number division makes the extra step come at levels 6, 11, 16 and so on. A Warrior at
    // level 11 has 60 + 8 * 10 + 2 * 2 = 144 hit points.
    std::int64_t at(std::int64_t level) const {
        return base + per_level * (level - 1) + per_fifth_level * ((level - 1) / 5);
    }
};

struct ClassRow {
    std::string_view name;
    Growth hp, mp;
};

// clang-format off
constexpr std::array CLASSES{
    //                         HP  level  5th     MP  level  5th
    ClassRow{"Warrior",      { 60,   8,    2 }, { 10,   1,    4 }},
    ClassRow{"Mage",         { 40,   4,    1 }, { 30,   6,    2 }},
    ClassRow{"Cleric",       { 48,   5,    1 }, { 26,   5,    2 }},
    ClassRow{"Thief",        { 50,   6,    1 }, { 18,   3,    1 }},
    ClassRow{"Lancer",       { 58,   7,    2 }, { 12,   2,    0 }},
    ClassRow{"Archer",       { 46,   5,    1 }, { 16,   3,    1 }},
    ClassRow{"Beast Master", { 54,   6,    1 }, { 20,   4,    1 }},
};
// Stands in below the level of class choice and for a class that the table doesn't have.
constexpr ClassRow EVERYBODY{"", { 50,   6,    1 }, { 16,   3,    1 }};
// clang-format on

// No character comes near the upper end; it keeps the sum of all levels' experience within a whole number when a
// record or packet claims nonsense.
constexpr std::int64_t HIGHEST_LEVEL = 10'000'000;
// The floor of the highest level is about 7.25e15, so adding or subtracting this much stays far
// within 64 bits.
constexpr std::int64_t HIGHEST_EXP = std::int64_t{1} << 53;

std::int64_t usable(std::int64_t level) { return bound<std::int64_t>(level, 1, HIGHEST_LEVEL); }

const ClassRow* find_class(std::string_view jobclass) {
    const std::string name = canon_jobclass_name(jobclass);
    const auto* row = std::find_if(CLASSES.begin(), CLASSES.end(), [&](const ClassRow& c) { return c.name == name; });
    return row == CLASSES.end() ? nullptr : row;
}

} // namespace

std::string canon_jobclass_name(std::string_view name) {
    const std::string_view text = trim(name);
    const std::string key = normalize_name(text);
    if (key == "bowman") return "Archer";
    for (const ClassRow& row : CLASSES) {
        if (key == normalize_name(row.name)) return std::string(row.name);
    }
    return title_case(text);
}

Maxima compute_max_hp_mp(std::int64_t level, std::string_view jobclass) {
    level = usable(level);
    // The class is ignored below level 10: a Warrior has 99 hit points at level 9 by the common
    // row, then 134 at level 10 by his own.
    const ClassRow* row = level >= CLASS_CHOICE_LEVEL ? find_class(jobclass) : nullptr;
    if (!row) row = &EVERYBODY;
    return {row->hp.at(level), row->mp.at(level)};
}

std::int64_t exp_to_next_level_for(std::int64_t level) {
    level = usable(level);
    return 100 + 120 * (level - 1) + 25 * std::max<std::int64_t>(0, level - 5);
}

std::int64_t exp_floor_for_level(std::int64_t level) {
    const std::int64_t below = usable(level) - 1;
    const std::int64_t steep = std::max<std::int64_t>(0, below - 5); // levels that ask for more than the first five
    // The closed sum of exp_to_next_level_for over the levels below, so the two formulas must
    // change together. Level 7: 600 + 1800 + 25 = 2425, the same as 100 + 220 + 340 + 460 + 580 +
    // 725.
    return 100 * below + 60 * below * (below - 1) + 25 * steep * (steep + 1) / 2;
}

std::int64_t total_exp_from_level_exp(std::int64_t level, std::int64_t exp) {
    // `exp` is bounded before the addition, which could overflow otherwise. A negative one may
    // take the total below the level's floor, but not below 0.
    return std::max<std::int64_t>(0, exp_floor_for_level(level) + bound(exp, -HIGHEST_EXP, HIGHEST_EXP));
}

std::string class_sprite_for(std::string_view jobclass) {
    return find_class(jobclass) ? std::string(BASE_PLAYER_SPRITE_PATH) : std::string();
}

bool can_autoset_class_sprite(std::string_view sprite_path) {
    if (sprite_path.empty()) return true;
    const std::string path = lower(replace_all(std::string(sprite_path), "\\", "/"));
    // Besides today's common sheet, the ones that classes had of their own.
    constexpr auto CLASS_SHEETS =
        std::to_array<std::string_view>({"base", "warrior", "mage", "cleric", "thief", "lancer", "archer", "player"});
    // The whole path must match, so a "mage.png" in another folder doesn't count as a class sheet.
    return std::any_of(CLASS_SHEETS.begin(), CLASS_SHEETS.end(), [&](std::string_view sheet) {
        return path == "data/tiles/player/" + std::string(sheet) + ".png";
    });
}

} // namespace qm
