/*
 * Reads numbers and effects out of the free text that describes abilities: base damage and hits,
 * chances of better rolls, the stat that adds a bonus, barriers, and statuses put on or taken off.
 * It also checks what defence leaves of a blow. The tests share no state; nearly all of them run a
 * table of wordings with the expected result, and the text in a failure names the row. The last
 * one takes its words from the status table itself, so new entries are tested without a new row.
 */
#include "rules/ability_wording.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "rules/status.h"

using testing::ElementsAre;
using testing::IsEmpty;

TEST(AbilityWording, ReadsBaseAndHits) {
    struct Case {
        const char* text;
        qm::HitWords words;
    };
    // A product wins over an earlier plain number, so "about 7 or 12 * 3" is 12 and 3. A minus
    // sign is dropped. Zeros in a product are raised to 1, while text without a number keeps a
    // base of 0. A # instead of the hits gives 1 and sets the third field. Numbers that are too
    // large end at 1'000'000'000.
    for (const Case& c : {Case{"12*3 slash", {12, 3}}, Case{"about 7 or 12 * 3", {12, 3}}, Case{"33 blunt", {33, 1}},
                          Case{"-5 magic", {5, 1}}, Case{"none", {0, 1}}, Case{"0*0", {1, 1}}, Case{"4 *", {4, 1}},
                          Case{"8*# Bleed slash", {8, 1, true}}, Case{"99999999999999999999*2", {1'000'000'000, 2}}}) {
        EXPECT_EQ(qm::parse_hits_and_base(c.text), c.words) << c.text;
    }
}

TEST(AbilityWording, ChanceDecidesBetweenRolls) {
    struct Case {
        std::map<std::string, std::string, std::less<>> fields;
        double draw;
        std::int64_t base;
        const char* label;
    };
    // Three sets of fields: without a low roll, with one, and with chances that add up to more
    // than 100.
    const std::map<std::string, std::string, std::less<>> no_low{{"high roll", "20"}, {"jackpot", "90"}};
    std::map<std::string, std::string, std::less<>> all = no_low;
    all["low roll"] = " 3 slash ";
    std::map<std::string, std::string, std::less<>> greedy = all;
    greedy["base chance for high roll"] = "90 percent";
    greedy["base chance for jackpot"] = "30";
    // The jackpot takes the lowest draws, below 5 if no chance is given. High then reaches up to
    // 30, or to the end if there is no low roll to fall back on. With 30 and 90 percent the
    // jackpot keeps its 30 and high gets the rest, so 99.9 is still High. A jackpot alone comes at
    // any draw.
    for (const Case& c : {Case{no_low, 4.9, 90, "Jackpot"}, Case{no_low, 5, 20, "High"}, Case{no_low, 99, 20, "High"},
                          Case{all, 29.9, 20, "High"}, Case{all, 30, 3, "Low"}, Case{greedy, 29.9, 90, "Jackpot"},
                          Case{greedy, 99.9, 20, "High"}, Case{{{"jackpot", "7"}}, 99, 7, "Jackpot"}}) {
        const qm::RollWords rolls = qm::read_roll_words(c.fields);
        ASSERT_TRUE(rolls.any());
        const qm::RollVariant variant = qm::pick_roll_variant(rolls, c.draw);
        EXPECT_EQ(variant.hits.base, c.base) << c.draw << " of " << c.fields.size() << " fields";
        EXPECT_EQ(variant.label, c.label) << c.draw << " of " << c.fields.size() << " fields";
    }
    // A blank roll counts as missing, and a chance without its roll is no roll.
    EXPECT_FALSE(qm::read_roll_words({{"high roll", "  "}, {"base chance for jackpot", "50"}}).any());
}

TEST(AbilityWording, ScalesWithTheStatsOfTheHint) {
    // The four values give four different bonuses, 2, 5, 3 and 1, so the bonus tells which stat
    // was picked.
    const qm::Tally stats{{"STR", 10}, {"INT", 26}, {"SPD", 16}, {"LCK", 7}};
    struct Case {
        const char* hint;
        bool spell;
        std::int64_t bonus;
    };
    // The bonus is a fifth of the stat, rounded down: 26 gives 5 and 7 gives 1. Without a hint a
    // spell uses INT and a skill STR.
    for (const Case& c :
         {Case{"SPD/LCK Scaled", false, 3}, Case{"STR Scaled", true, 2}, Case{"int scaled", false, 5},
          Case{"SPD Scaled", false, 3}, Case{"LCK Scaled", false, 1}, Case{"", true, 5}, Case{"", false, 2}}) {
        EXPECT_EQ(qm::scale_bonus(stats, qm::scale_stat_from_hint(c.hint, c.spell)), c.bonus) << c.hint;
    }
    EXPECT_EQ(qm::scale_bonus({{"STR", -50}}, qm::ScalingStat::strength), 0);
}

TEST(AbilityWording, DefenceDependsOnTheChannel) {
    const qm::Tally target{{"DEF", 10}, {"MDEF", 20}};
    struct Case {
        const char* channel;
        std::int64_t raw, dealt;
    };
    // Half of DEF comes off for physical and for "none" (30 - 5 = 25), half of MDEF for magic (30
    // - 10 = 20), and the piercing channels lose less. A blow of 4 against 5 still deals 1, but a
    // negative one deals 0.
    for (const Case& c : {Case{"true", 30, 30}, Case{"piercing", 30, 27}, Case{"magic_piercing", 30, 23},
                          Case{"Magic", 30, 20}, Case{"none", 30, 25}, Case{"physical", 4, 1}, Case{"true", -3, 0}}) {
        EXPECT_EQ(qm::mitigate_damage(target, c.raw, c.channel), c.dealt) << c.raw << ' ' << c.channel;
    }
}

TEST(AbilityWording, FindsBarriers) {
    struct Case {
        const char* description;
        qm::BarrierWords gain, broken;
    };
    // The pairs are physical, then magic. Two gains of the same kind are not added up: 1 and then
    // 3 give 3. A number counts only with a verb in its own sentence, so the last row finds
    // nothing.
    for (const Case& c : {Case{"Restores 2 physical barriers and 1 magic barrier.", {2, 1}, {}},
                          Case{"Gain 1 physical barrier, then regain 3 physical barriers", {3, 0}, {}},
                          Case{"Grants 2 magic barriers.", {0, 2}, {}},
                          Case{"Destroy 5 physical barriers of 1 target enemy", {}, {5, 0}},
                          Case{"By destroying 1 magic barrier you gain 1 physical barrier.", {1, 0}, {0, 1}},
                          Case{"Stops at 2 physical barriers. Gain. 2 magic barriers", {}, {}}}) {
        EXPECT_EQ(qm::extract_barrier_gain(c.description), c.gain) << c.description;
        EXPECT_EQ(qm::extract_barrier_break(c.description), c.broken) << c.description;
    }
}

TEST(AbilityWording, TellsWhatIsPutOnFromWhatIsTakenOff) {
    struct Case {
        const char* description;
        std::vector<qm::AppliedStatus> applied;
        std::vector<std::string> cleansed;
    };
    // A duration behind "and" covers both statuses, but one in front of it stays with its own:
    // Burn gets 3 turns, Chill its usual 2. Only whole words count, so "burner" and "unstunned"
    // are no match. Statuses somebody is immune to are not put on. Removing a barrier doesn't
    // cleanse the "burned" that follows. Cleansed ones don't come in the order of the text.
    for (const Case& c : std::vector<Case>{
             {"Deals damage and inflicts Burn for 3 turns and Chill", {{"burned", 3}, {"chilled", 2}}, {}},
             {"Poisoned and blinded for 4 turns.", {{"poison", 4}, {"blinded", 4}}, {}},
             {"Inflicts 3 stacks of Bleed", {{"bleed", 2, 3}}, {}},
             {"Caught in a razor  wind, not in razor. Wind", {{"razorwind", 1}}, {}},
             {"The burner is unstunned", {}, {}},
             {"Removes poison", {}, {"poison"}},
             {"Cures silence, burn and slow.", {}, {"burned", "silence", "slow"}},
             {"Poison is removed from 1 target ally.", {}, {"poison"}},
             {"Removes 1 magic barrier and leaves the target burned", {{"burned", 2}}, {}},
             {"Cleanse 1 target ally. It falls asleep for 1 turn.", {{"sleep", 1}}, {}},
             {"For 2 turns you cannot be stunned or dazed.", {}, {}},
             {"Immune to poison, but the air leaves you drowsy.", {{"drowsy", 2}}, {}},
             {"Plagued for 2 turns. This cannot be cleansed, only removed by rest.", {{"plagued", 2}}, {}},
             {"", {}, {}}}) {
        EXPECT_EQ(qm::extract_statuses(c.description), c.applied) << c.description;
        EXPECT_EQ(qm::extract_cleansed_statuses(c.description), c.cleansed) << c.description;
    }
    // Only the number is compared for these sweeping phrases. They must not be mistaken for
    // putting a status on, either.
    for (const char* all : {"Removes all debuffs from an ally", "Cleanse all status ailments"}) {
        EXPECT_EQ(qm::extract_cleansed_statuses(all).size(), qm::negative_statuses().size()) << all;
        EXPECT_THAT(qm::extract_statuses(all), IsEmpty()) << all;
    }
}

TEST(AbilityWording, EveryWordOfTheStatusTableIsRecognised) {
    for (const qm::StatusInfo& status : qm::status_table()) {
        for (const std::string_view word : status.words) {
            // An empty word ends the list of a status.
            if (word.empty()) break;
            // Upper case and the punctuation around the word must not matter. Exactly one status
            // may come out, with the turns from the table, so a word that also matches another
            // status fails here.
            EXPECT_THAT(qm::extract_statuses(fmt::format("1 enemy: {}!", qm::upper(word))),
                        ElementsAre(qm::AppliedStatus{std::string(status.key), status.turns}))
                << word;
        }
    }
}
