/*
 * Checks how status names are brought to one spelling, and how statuses are added to a fighter and
 * cleared again. Adding and clearing both store and look up by the canonical name, so different
 * words for one status meet in the same counter.
 */
#include "rules/status.h"

#include <gmock/gmock.h>

#include "fighters.h"

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Status, ManySpellingsMeanOneStatus) {
    struct Case {
        const char *given, *canonical;
    };
    for (const Case& c :
         {Case{" STUN ", "stun"}, Case{"Stunned", "stun"}, Case{"Plasma Burst", "plasma_burst"},
          Case{"plasma-burst", "plasma_burst"}, Case{"plasmaburst", "plasma_burst"}, Case{"cold front", "coldfront"},
          Case{"freeze", "frozen"}, Case{"daze", "daze"}, Case{" ", ""}}) {
        EXPECT_EQ(qm::canonical_status_name(c.given), c.canonical) << '"' << c.given << '"';
    }
    // Every key leads to its counter, and everything that can be put on can be taken off again.
    for (const qm::StatusInfo& status : qm::status_table()) {
        EXPECT_EQ(qm::canonical_status_name(status.key), status.canonical);
        EXPECT_EQ(std::ranges::count(qm::negative_statuses(), status.canonical), 1) << status.canonical;
    }
}

TEST(Status, NeverGetsShorterAndOnlyWoundsAddUp) {
    Dummy mira = fighter("Mira");
    mira.statuses = {{"stun", 3}};
    // One turn of "stunned" doesn't shorten the 3 already there, and -4 turns are raised to 1. The
    // bleed keeps its longer duration of 2 while its stacks add up, 2 + 2 = 4. An empty name does
    // nothing.
    for (const qm::AppliedStatus& status : std::vector<qm::AppliedStatus>{
             {"stunned", 1, 1}, {"blinded", -4, 1}, {"bleed", 2, 2}, {"bleed", 1, 2}, {"", 9, 9}}) {
        qm::apply_status(mira, status);
    }
    EXPECT_EQ(mira.statuses, (qm::Tally{{"stun", 3}, {"blind", 1}, {"bleed", 2}, {"bleed_stacks", 4}}));
}

TEST(Status, ClearingTellsWhatWasThere) {
    Dummy mira = fighter("Mira");
    mira.statuses = {{"stun", 1}, {"stunned", 2}, {"bleed_stacks", 3}, {"slow", 2}, {"poison", 4}};
    mira.taunt_target_ids = {"tam"};
    const auto clear = [&mira](std::vector<std::string> names) { return qm::clear_statuses(mira, names); };
    // Both stun spellings are wiped but reported once. Bleed counts as present through its stacks
    // alone, and the taunt through its list of targets. Burned was never there, so it isn't
    // reported.
    EXPECT_THAT(clear({"stunned", "stun", "bleed", "taunted", "slow", "", "burned"}),
                ElementsAre("stun", "bleed", "taunted", "slow"));
    EXPECT_THAT(mira.taunt_target_ids, IsEmpty());
    EXPECT_EQ(mira.statuses["stunned"], 0);
    EXPECT_EQ(mira.statuses["bleed_stacks"], 0);
    EXPECT_EQ(mira.statuses["poison"], 4);
    EXPECT_THAT(clear({"taunted", "stun"}), IsEmpty());
}
