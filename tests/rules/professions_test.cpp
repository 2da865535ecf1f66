/*
 * Checks profession levels: the experience table, gains, reading and writing of records, and the
 * chance of success. The edge values matter most here, as experience may arrive negative, missing
 * or close to overflow. Records are read from JSON text, and a seeded Random makes the last count
 * repeatable.
 */
#include "rules/professions.h"

#include <gtest/gtest.h>

#include <limits>

namespace {
constexpr std::int64_t HUGE_NUMBER = std::numeric_limits<std::int64_t>::max();
constexpr std::int64_t TINY_NUMBER = std::numeric_limits<std::int64_t>::min();
} // namespace

TEST(Professions, LevelsFollowTheTable) {
    struct Case {
        std::int64_t xp, level;
    };
    // 83 points are the first of level 2 and 174 the first of level 3. Less than nothing is still
    // level 1, and the table ends at level 121.
    for (const Case& c : {Case{-5, 1}, Case{82, 1}, Case{83, 2}, Case{173, 2}, Case{174, 3}, Case{276, 4},
                          Case{1358, 11}, Case{HUGE_NUMBER, 121}}) {
        EXPECT_EQ(qm::level_for_xp(c.xp), c.level) << c.xp << " xp";
    }
    EXPECT_EQ(qm::xp_to_next(0), 83);
    EXPECT_EQ(qm::xp_floor(1), 0);
    EXPECT_EQ(qm::xp_floor(3), 174);
    EXPECT_EQ(qm::xp_to_next(121), qm::xp_floor(HUGE_NUMBER));
    // Level 2 reaches from 83 to 174, a span of 91, and 100 points are 17 into it. At the top
    // there is no next level, and the span is 1 rather than 0, so dividing by it still works.
    EXPECT_EQ(qm::xp_progress(2, 100), (qm::XpProgress{17, 91}));
    EXPECT_EQ(qm::xp_progress(121, qm::xp_floor(121) + 7), (qm::XpProgress{7, 1}));
}

TEST(Professions, ExperienceAddsUpUnderTheProperName) {
    qm::Professions skills = qm::default_professions();
    // Spaces and case are forgiven, and the points go to the existing Mining instead of a new
    // entry, as the size below confirms. A negative gain changes nothing.
    EXPECT_EQ(qm::add_xp(skills, " mining ", 83), (qm::XpGain{2, 83, true}));
    EXPECT_EQ(qm::add_xp(skills, "Mining", -10), (qm::XpGain{2, 83, false}));
    EXPECT_EQ(skills.size(), qm::SKILLS.size());
    EXPECT_EQ(skills.at("Mining"), (qm::Profession{2, 83}));

    EXPECT_EQ(qm::add_xp(skills, "Juggling", 500), (qm::XpGain{1, 0, false}));
    EXPECT_EQ(qm::add_xp(skills, "Cooking", HUGE_NUMBER).level, 121);
    // Adding the largest number again would overflow a plain sum, yet the level must hold.
    EXPECT_EQ(qm::add_xp(skills, "Cooking", HUGE_NUMBER).level, 121);
}

TEST(Professions, NobodyFallsBackWhenARecordLostItsExperience) {
    qm::Professions skills = qm::professions_from_json(qm::parse_json(R"({"Fishing": {"level": 4}})"));
    // Level 4 begins at 276 points, so the gain counts from there: 276 + 1 = 277. Counted from 0
    // it would drop the player to level 1.
    EXPECT_EQ(qm::add_xp(skills, "Fishing", 1), (qm::XpGain{4, 277, false}));
}

TEST(Professions, ARecordComesBackCompletedAndWithWhatNobodyKnows) {
    const auto read = [](const char* text) { return qm::professions_from_json(qm::parse_json(text)); };
    // Crafting isn't an object and falls back to the default, while numbers given as text or with
    // a fraction part are read as integers. Alchemy isn't a known skill but is kept, after the
    // others.
    const qm::Professions skills =
        read(R"({"Alchemy": {"level": 7, "xp": 900}, "Crafting": 3, "Mining": {"level": "2", "xp": 90.0}})");
    EXPECT_EQ(qm::write_json(qm::to_json(skills)),
              R"({"Mining":{"level":2,"xp":90},"Smithing":{"level":1,"xp":0},"Foraging":{"level":1,"xp":0},)"
              R"("Cooking":{"level":1,"xp":0},"Fishing":{"level":1,"xp":0},"Woodcutting":{"level":1,"xp":0},)"
              R"("Crafting":{"level":1,"xp":0},"Alchemy":{"level":7,"xp":900}})");
    EXPECT_EQ(read("null"), qm::default_professions());
}

TEST(Professions, SuccessDependsOnLevelAndDifficulty) {
    struct Case {
        std::int64_t level;
        double difficulty, chance;
    };
    // The ordinary rows fit 0.55 plus half of the gap relative to the difficulty, held between 0.3
    // and 0.98. Level 60 against 50 gives 0.55 + 0.5 * 10 / 50 = 0.65.
    for (const Case& c : {Case{5, 5, 0.55}, Case{1, 5, 0.3}, Case{10, 5, 0.98}, Case{60, 50, 0.65},
                          Case{99, 100, 0.545}, Case{0, 0, 0.55}, Case{TINY_NUMBER, -1e300, 0.55},
                          Case{HUGE_NUMBER, 1e300, 0.98}, Case{1, std::numeric_limits<double>::infinity(), 0.3},
                          Case{1, std::numeric_limits<double>::quiet_NaN(), 0.55}}) {
        EXPECT_NEAR(qm::success_chance(c.level, c.difficulty), c.chance, 1e-9)
            << c.level << " against " << c.difficulty;
    }
    qm::Random random(7);
    int successes = 0;
    for (int i = 0; i < 10'000; ++i) successes += qm::roll_success(1, 100, random);
    // Level 1 against 100 has the lowest chance, 0.3, hence 3000 of 10,000.
    EXPECT_NEAR(successes, 3000, 200);
}
