/*
 * Keeps profession records and does their arithmetic. Experience is a running total, and one table
 * of totals, built on first use, turns it into a level and back: level_for_xp searches it,
 * xp_floor and xp_to_next read the two ends of a level, and add_xp and xp_progress build on these.
 * success_chance stands apart and needs just a level and a difficulty.
 */
#include "rules/professions.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"

namespace qm {
namespace {

// Up to 2^53 a double holds whole numbers exactly. The limit also keeps the sum in add_xp far from
// overflow.
constexpr std::int64_t MAX_XP = std::int64_t{1} << 53;

// Entry i is the total at which level i + 1 begins.
using XpTable = std::array<std::int64_t, MAX_PROFESSION_LEVEL>;

const XpTable& xp_table() {
    static const XpTable table = [] {
        XpTable totals{};
        double sum = 0;
        for (std::size_t level = 1; level < totals.size(); ++level) {
            const auto step = static_cast<double>(level);
            // The sum is carried on undivided, so the rounding of the division doesn't pile up:
            // 332 / 4 = 83 begins level 2, (332 + 367) / 4 = 174 begins level 3.
            sum += std::floor(step + 300 * std::pow(2, step / 7));
            totals[level] = static_cast<std::int64_t>(sum / 4);
        }
        return totals;
    }();
    return table;
}

std::int64_t total_at(std::int64_t entry) {
    return xp_table()[static_cast<std::size_t>(bound<std::int64_t>(entry, 0, MAX_PROFESSION_LEVEL - 1))];
}

std::string_view known_skill(std::string_view name) {
    const auto skill = std::ranges::find_if(SKILLS, [name](auto known) { return equal_ignoring_case(known, name); });
    return skill == SKILLS.end() ? std::string_view{} : *skill;
}

} // namespace

Professions default_professions() {
    Professions professions;
    for (const std::string_view skill : SKILLS) professions.emplace(skill, Profession{});
    return professions;
}

json::object to_json(const Professions& professions) {
    json::object object;
    const auto write = [&object](std::string_view name, const Profession& entry) {
        object[name] = json::object{{"level", entry.level}, {"xp", entry.xp}};
    };
    for (const std::string_view skill : SKILLS) {
        if (const auto entry = professions.find(skill); entry != professions.end()) write(skill, entry->second);
    }
    for (const auto& [name, entry] : professions) {
        if (!object.contains(name)) write(name, entry);
    }
    return object;
}

Professions professions_from_json(const json::value& value) {
    Professions professions = default_professions();
    if (!value.is_object()) return professions;
    for (const auto& [name, entry] : value.get_object()) {
        // An entry that is no object leaves the default in place.
        if (!entry.is_object()) continue;
        professions.insert_or_assign(std::string(name),
                                     Profession{std::max<std::int64_t>(1, int_or(entry.get_object(), "level", 1)),
                                                std::max<std::int64_t>(0, int_or(entry.get_object(), "xp", 0))});
    }
    return professions;
}

std::int64_t level_for_xp(std::int64_t xp) {
    const XpTable& table = xp_table();
    // The search skips the first entry, so anything below 83, negative numbers too, is level 1. 83
    // is level 2, and a total past the whole table is level 121.
    return std::upper_bound(table.begin() + 1, table.end(), xp) - table.begin();
}

std::int64_t xp_to_next(std::int64_t level) { return total_at(std::max<std::int64_t>(1, level)); }

std::int64_t xp_floor(std::int64_t level) { return total_at(std::max<std::int64_t>(1, level) - 1); }

// At the last level both ends are the same total, so the length would be 0; it is raised to 1 to
// stay fit for division.
XpProgress xp_progress(std::int64_t level, std::int64_t xp) {
    const std::int64_t floor = xp_floor(level);
    return {std::max<std::int64_t>(0, std::max<std::int64_t>(0, xp) - floor),
            std::max<std::int64_t>(1, xp_to_next(level) - floor)};
}

XpGain add_xp(Professions& professions, std::string_view skill, std::int64_t amount) {
    const std::string_view name = known_skill(trim(skill));
    if (name.empty()) return {};
    Profession& entry = professions.try_emplace(std::string(name)).first->second;
    const std::int64_t old_level = std::max<std::int64_t>(1, entry.level);
    // A record may know the level and have lost the experience; nobody falls back because of that.
    const std::int64_t old_xp = bound(entry.xp, xp_floor(old_level), MAX_XP);
    // Level 3 with 0 xp has been raised to 174 by now: a gain of 100 makes 274 and stays at level
    // 3, a gain of 102 makes 276 and reaches level 4. A negative amount adds nothing.
    entry.xp = std::min(MAX_XP, old_xp + bound<std::int64_t>(amount, 0, MAX_XP));
    entry.level = level_for_xp(entry.xp);
    return {entry.level, entry.xp, entry.level > old_level};
}

double success_chance(std::int64_t level, double difficulty) {
    const double skill = static_cast<double>(std::max<std::int64_t>(1, level));
    const double task = difficulty > 1 ? std::min(difficulty, 1e9) : 1; // also 1 when it is no number
    // The divisor grows with the difficulty but is at least 6. For difficulty 8 it is 9.6, so
    // level 8 has a chance of 0.55 and level 14 one of 0.925.
    const double lead = (skill - task) / std::max(6.0, 1.2 * task);
    return std::clamp(0.55 + 0.6 * lead, 0.3, 0.98);
}

bool roll_success(std::int64_t level, double difficulty, Random& random) {
    return random.chance(success_chance(level, difficulty));
}

} // namespace qm
