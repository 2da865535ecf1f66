// Experience, levels, and the hit points and mana that come with them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "characters/player.h"
#include "characters/surroundings.h"
#include "model/job_class.h"

namespace qm {

// No character comes near these limits. They keep sums within a whole number, and loops short, when a record or packet
// claims nonsense.
inline constexpr std::int64_t MAX_LEVEL = 1'000'000;
inline constexpr std::int64_t MAX_EXP = 1'000'000'000;    // within one level, and for one gain
inline constexpr std::int64_t MAX_POINTS = 1'000'000'000; // hit points or mana

std::int64_t exp_to_next_level(const Player& player);

// Adds experience and whatever levels come of it; the result is that of the last level reached. A negative amount
// lowers the experience within the level, and never the level.
std::optional<ActionResult> gain_exp(Player& player, std::int64_t amount, const Surroundings& around);

// Lowers hit points and mana to their maxima.
void clamp_hp_mp(Player& player);
// Sets the maxima to what level, class and gear give, without the extras of past level-ups.
void recalculate_max_hp_mp(Player& player);

// What levels and classes have given a character, which is his for good: his maxima without the hit points and mana
// that gear has put among his stats. A record has both as JSON, so these take the numbers.
Maxima without_gear(Maxima maxima, const Tally& stats);
// A character's maxima, where levels and classes have given him `given`. Nobody has less than his level and class give,
// nor than he had before his class counted.
Maxima maxima_at(std::int64_t level, std::string_view jobclass, const Tally& stats, Maxima given);

Maxima own_maxima(const Player& player);
// Gives a character the maxima that `maxima_at` finds for him; his hit points and mana stay within them.
void set_own_maxima(Player& player, Maxima given);

// What a class adds. The stats come three times: with each level, once more from level 11 on, and with the choice of
// the first class; the last two bring hit points and mana as well.
struct ClassGrowth {
    std::string_view name;
    Tally stats;
    struct Extra {
        std::int64_t hp, mp;
    } from_level_11, first_choice;
};
// nullptr for no class and for those that the game doesn't know.
const ClassGrowth* class_growth(std::string_view jobclass);
// How often the stats of a class have come to somebody who has reached this level with it.
std::int64_t class_gifts(std::int64_t level);

// Each level may raise each of these by one.
inline constexpr auto LUCKY_STATS = std::to_array<std::string_view>({"STR", "INT", "SPD", "LCK"});
void add_luck_of_level(Tally& stats, Random& random);

// A character speaks for himself only on the screen of his own player. Without a link there is nobody else.
bool is_local(const Player& player, const Surroundings& around);
ActionResult level_up_result(const Player& player, std::string text);

} // namespace qm
