/*
 * Checks the quest table and what is done with it: the chain of story quests, the credit for kills
 * and the daily selection. Each test starts from default_quest_defs, so it depends on the quests
 * that the game really has. Kill credit changes the player's state in place, which is why the
 * calls in that test build on each other.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "rules/quest_table.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Quests, TheStoryIsOneChainAndEveryQuestSurvivesTheWire) {
    const QuestDefs defs = default_quest_defs();
    std::vector<std::string> story;
    // The walk ends at the first next_id that no quest has. A chain that led back into itself
    // would never end here.
    for (const Quest* quest = find_quest(defs, "story_a"); quest; quest = find_quest(defs, quest->next_id)) {
        story.push_back(quest->id);
    }
    EXPECT_EQ(story.size(), 15U);
    EXPECT_EQ(story.back(), "story_o");
    for (const Quest& quest : defs) EXPECT_EQ(Quest::from_dict(quest.to_dict()), quest) << quest.id;
    EXPECT_THROW(Quest::from_dict({{"id", "x"}, {"title", "y"}}), std::invalid_argument);
}

TEST(Quests, KillsCountByWholeNameAndUpToTheGoal) {
    const QuestDefs defs = default_quest_defs();
    PlayerQuestState state = PlayerQuestState::from_dict(
        parse_json(R"({"active":{"story_e":{},"rep_slime_cleaner":null,"gone":{},"story_a":{"counters":{"0":2}}}})")
            .as_object(),
        7);
    // The name matches despite the space and the case. Two more slimes on top of 2 stop at the
    // goal of 3.
    EXPECT_THAT(apply_kill_credit(state, defs, {{" slime", 2}, {"Poison Spider", 9}}), ElementsAre("story_a"));
    EXPECT_EQ(state.progress_of("story_a")->kills_for(0), 3);
    // Nine Poison Spiders fill counter 1 up to its goal of 3 and don't count as Spiders, or there
    // would be a second counter.
    EXPECT_EQ(state.progress_of("story_e")->counters, (Tally{{"1", 3}}));
    EXPECT_THAT(apply_kill_credit(state, defs, {{"Slime", 8}, {"Spider", 6}}),
                ElementsAre("story_e", "rep_slime_cleaner"));
    // Finished quests aren't reported again.
    EXPECT_THAT(apply_kill_credit(state, defs, {{"Slime", 1}}), IsEmpty());
    EXPECT_FALSE(state.progress_of("gone")->completed);
}

TEST(Quests, TheDayDecidesOverTheDailyOnes) {
    const QuestDefs defs = default_quest_defs();
    std::set<std::string> seen;
    // Starting at 10 keeps the day at two digits without padding.
    for (int number = 10; number < 31; ++number) {
        const std::string day = "2026-01-" + std::to_string(number);
        const auto pick = pick_daily_quests(defs, "starter", 2, day);
        ASSERT_EQ(pick.size(), 2U);
        EXPECT_NE(pick[0], pick[1]);
        EXPECT_EQ(pick, pick_daily_quests(defs, "starter", 2, day));
        seen.insert(pick.begin(), pick.end());
    }
    // Three weeks are enough for each of the five to turn up. The set sorts them, so the order of
    // picking doesn't matter.
    EXPECT_THAT(seen,
                ElementsAre("daily_goblin_1", "daily_hawk_1", "daily_slime_1", "daily_snake_1", "daily_wolves_1"));
    // Asking for more than there are gives what there is.
    EXPECT_EQ(pick_daily_quests(defs, "advanced", 7, "2026-01-01").size(), 5U);
    EXPECT_THAT(pick_daily_quests(defs, "", 2, "2026-01-01"), IsEmpty());
}

} // namespace
} // namespace qm
