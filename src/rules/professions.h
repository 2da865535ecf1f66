// The gathering and crafting professions: their levels, what experience makes of them, and whether a piece of work
// succeeds.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/random.h"

namespace qm {

// The professions in the order in which lists and progress bars show them.
inline constexpr auto SKILLS = std::to_array<std::string_view>(
    {"Mining", "Smithing", "Foraging", "Cooking", "Fishing", "Woodcutting", "Crafting"});
inline constexpr std::int64_t MAX_PROFESSION_LEVEL = 121;

struct Profession {
    std::int64_t level = 1;
    std::int64_t xp = 0; // all that was ever gathered
    bool operator==(const Profession&) const = default;
};

// A character's professions by name. Names outside SKILLS, as an older or newer program may have written them, are
// carried along.
using Professions = std::map<std::string, Profession, std::less<>>;

Professions default_professions();

// Writes the seven professions in the order of SKILLS, then all others.
json::object to_json(const Professions& professions);
// Whatever is missing or unreadable becomes level 1 without experience, so the seven are always there.
Professions professions_from_json(const json::value& value);

std::int64_t level_for_xp(std::int64_t xp);
// The totals at which the next level begins, and at which this one began.
std::int64_t xp_to_next(std::int64_t level);
std::int64_t xp_floor(std::int64_t level);

// For a progress bar: how far into the level, and how long the level is. `into` may lie beyond `span`.
struct XpProgress {
    std::int64_t into, span;
    bool operator==(const XpProgress&) const = default;
};
XpProgress xp_progress(std::int64_t level, std::int64_t xp);

struct XpGain {
    std::int64_t level = 1, xp = 0;
    bool rose = false;
    bool operator==(const XpGain&) const = default;
};
// Adds experience to a skill, in any letter case. Names outside SKILLS gain nothing.
XpGain add_xp(Professions& professions, std::string_view skill, std::int64_t amount);

// The chance that a piece of work succeeds: from 0.3 for hopeless work to 0.98 for trivial work.
double success_chance(std::int64_t level, double difficulty);
bool roll_success(std::int64_t level, double difficulty, Random& random);

} // namespace qm
