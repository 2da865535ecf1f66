/*
 * Picks a beginner's lesson by how many monsters the player has beaten, all kinds added up.
 */
#include "battle/lessons.h"

#include <iterator>

#include "base/numbers.h"

namespace qm {
namespace {

constexpr std::string_view LESSONS[] = {
    " Attack is free. Magic and Skills cost SP, which is your mana.",
    " Left and Right set BOOST: your boost points (BP) make one action stronger.",
    " SH are your barriers: each stops one poison, sleep or the like, but no damage.",
    " The row at the top left shows who comes next.",
    "",
};
constexpr std::int64_t LAST = std::ssize(LESSONS) - 1;

} // namespace

std::string lesson_for(const Player& player) {
    std::int64_t beaten = 0;
    // Bounding each sum keeps the index inside the list: kills of 2 and 5 give 2, then 4, the
    // empty last entry.
    for (const auto& [monster, times] : player.monster_kills) beaten = bound<std::int64_t>(beaten + times, 0, LAST);
    return std::string(LESSONS[beaten]);
}

} // namespace qm
