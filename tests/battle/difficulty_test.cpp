// What the numbers of monsters and fights must keep to, whoever tunes them.
#include <gtest/gtest.h>

#include "characters/class_choice.h"
#include "tools/sparring.h"

namespace qm {
namespace {

// He strikes whoever is first, and does nothing else.
bool wins_by_attacking(std::string_view jobclass, std::int64_t level, std::string_view monster) {
    Sparring ring;
    Champion& ann = ring.join("Ann", veteran(std::string(jobclass), level));
    const Battle& battle = ring.fight(ann, {ring.monster(monster)});
    bool won = false;
    const auto is_over = [&] {
        if (!ann.battle() || battle.state() == BattleState::defeat) return true;
        won = battle.recap() != nullptr;
        if (!won && ann.may_choose()) ann.choose({"Attack"});
        return won;
    };
    EXPECT_TRUE(ring.pass_until(is_over, 30min)) << jobclass << " against " << monster;
    return won;
}

TEST(Difficulty, TheFirstFightIsWonByWhoOnlyAttacks) {
    for (const std::string_view jobclass : OFFERED_CLASSES) {
        for (const char* monster : {"Slime", "Rabbit"}) {
            EXPECT_TRUE(wins_by_attacking(jobclass, 1, monster)) << jobclass << " against " << monster;
        }
    }
}

TEST(Difficulty, ABossBeatsWhoComesTooEarlyAndOnlyAttacks) {
    constexpr std::pair<const char*, std::int64_t> RIGHT_LEVELS[] = {
        {"Skeleton King", 10}, {"Cerberus", 14}, {"Giant Flame", 18}, {"Dragon", 22}};
    for (const auto& [boss, level] : RIGHT_LEVELS) {
        for (const std::string_view jobclass : OFFERED_CLASSES) {
            EXPECT_FALSE(wins_by_attacking(jobclass, level - 3, boss)) << jobclass << " against " << boss;
        }
    }
}

} // namespace
} // namespace qm
