#include "model/actor.h"

#include <gmock/gmock.h>

#include "base/log.h"
#include "dummy.h"

using testing::ElementsAre;

namespace {

class Log {
public:
    Log() {
        qm::set_log_sink([this](std::string_view line) { lines.emplace_back(line); });
    }
    ~Log() { qm::set_log_sink({}); }
    std::vector<std::string> lines;
};

} // namespace

TEST(Actor, WakesUpAndFadesBackIntoView) {
    Dummy mira(30, 50);
    mira.statuses = {{"sleep", 1}, {"stun", 2}, {"blind", 2}};
    mira.stats = {{"SPD", 3}, {"LCK", 9}};
    mira.shadowstep_turns = 2;
    mira.shadowstep_bonus = {{"SPD", 5}, {"LCK", 5}};

    Log log;
    mira.tick_status_effects();
    EXPECT_EQ(mira.statuses, (qm::Tally{{"sleep", 0}, {"stun", 1}, {"blind", 2}}));
    EXPECT_EQ(mira.stats["LCK"], 9);
    mira.tick_status_effects();
    mira.tick_status_effects();
    EXPECT_EQ(mira.stats, (qm::Tally{{"SPD", 0}, {"LCK", 4}}));
    EXPECT_TRUE(mira.shadowstep_bonus.empty());
    EXPECT_THAT(log.lines, ElementsAre("[STATUS][SLEEP] Mira woke up.", "[STATUS][STUN] Mira recovered from stun.",
                                       "[STATUS][SHADOWSTEP] Mira fades back into view."));
}

TEST(ActionResult, LogsWhatItSays) {
    Log log;
    qm::ActionExtras extras;
    extras.special = "sleep";
    extras.applied_statuses = {{"sleep", 2, 1}};
    extras.skill_tree = qm::SkillTreeChange{"", 0, 4};
    qm::ActionResult("Mira yawns.", 3, extras);
    EXPECT_THAT(log.lines, ElementsAre("[ACTIONRESULT] text='Mira yawns.', dmg=3, extras={\"special\":\"sleep\","
                                       "\"applied_statuses\":[{\"name\":\"sleep\",\"duration\":2,\"stacks\":1}],"
                                       "\"skill_tree_respec\":true,\"skill_points_left\":4}"));
}
