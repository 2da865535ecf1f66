#include "engine/sound/sound_offers.h"

#include <gtest/gtest.h>

namespace {

using namespace qm;

TEST(SoundOffers, AreTriedWhenTheyChangeAndRarelyElse) {
    SoundOffers offers;
    struct Step {
        const char *what, *devices;
        int questions, tries;
    };
    for (const Step& step : {Step{"no sound card, unless the system hides it", "", 61, 3},
                             Step{"one that somebody else has taken", "Card", 16, 5}, Step{"it is gone", "", 30, 1},
                             Step{"it is back", "Card", 1, 1}}) {
        int tries = 0;
        for (int i = 0; i < step.questions; ++i) tries += offers.are_worth_a_try(step.devices) ? 1 : 0;
        EXPECT_EQ(tries, step.tries) << step.what;
    }
}

} // namespace
