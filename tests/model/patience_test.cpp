#include "model/patience.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

// Rounds of four turns, one each second, of which the third is his.
class Rounds {
public:
    void play(int rounds, bool he_chooses) {
        for (int turn = 0; turn < 4 * rounds; ++turn) {
            now += 1s;
            say.turn_is_over(turn % 4 == 2 && he_chooses, 4, now);
        }
    }

    Tick now{1h};
    Say say;
};

TEST(Say, LetsGoWhereNothingMovesOrEndsOrOthersAnswerForHim) {
    const struct {
        const char* name;
        int rounds;
        bool he_chooses;
        std::chrono::seconds silence;
        bool goes;
    } cases[] = {
        {"he plays", 100, true, 1s, false},
        {"he plays, and it never ends", 150, true, 1s, true},
        {"friends think for long, but not for ever", 3, true, 29s, false},
        {"nothing moves", 3, true, 31s, true},
        {"somebody answers for him", 9, false, 1s, true},
        {"he was passed over now and then", 5, false, 1s, false},
    };
    for (const auto& [name, rounds, he_chooses, silence, goes] : cases) {
        Rounds fight;
        fight.say.fight_begins(fight.now);
        fight.play(rounds, he_chooses);
        EXPECT_EQ(fight.say.may_leave(fight.now + silence), goes) << name;
    }
}

TEST(Say, OnlyTimeOutsideGivesItBack) {
    for (const auto outside : {0s, 1s, 3s}) {
        Rounds fights;
        for (int fight = 0; fight < 3; ++fight) {
            fights.say.fight_begins(fights.now);
            fights.play(5, false);
            fights.say.fight_is_over(fights.now);
            fights.now += outside;
        }
        fights.say.fight_begins(fights.now);
        EXPECT_EQ(fights.say.may_leave(fights.now + 1s), outside < 2s) << outside.count();
    }
}

} // namespace
} // namespace qm
