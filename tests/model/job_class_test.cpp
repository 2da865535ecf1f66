#include "model/job_class.h"

#include <gtest/gtest.h>

#include <map>

using qm::Maxima;

TEST(JobClass, HasOneNameUnderManySpellings) {
    const std::map<std::string, std::string> names{
        {"BOWMAN", "Archer"}, {"Beast-Master", "Beast Master"}, {" beast master ", "Beast Master"},
        {"thief", "Thief"},   {"dark knight", "Dark Knight"},   {"", ""},
        {"  ", ""},
    };
    for (const auto& [written, name] : names) EXPECT_EQ(qm::canon_jobclass_name(written), name) << written;
}

TEST(JobClass, CountsForMaximaFromLevelTen) {
    struct Case {
        std::int64_t level;
        const char* jobclass;
        Maxima maxima;
    };
    for (const Case& c : {Case{1, "", {50, 16}}, Case{-3, "", {50, 16}}, Case{9, "Mage", {99, 41}},
                          Case{10, "Mage", {77, 86}}, Case{10, "bowman", {92, 44}}, Case{10, "dark knight", {105, 44}},
                          Case{11, "Warrior", {144, 28}}, Case{16, "Cleric", {126, 107}}, Case{20, "Thief", {167, 78}},
                          Case{20, "Lancer", {197, 50}}, Case{20, "Beast Master", {171, 99}}}) {
        EXPECT_EQ(qm::compute_max_hp_mp(c.level, c.jobclass), c.maxima) << c.jobclass << " of level " << c.level;
    }
}

TEST(JobClass, LevelsFollowFromLifetimeExperience) {
    std::int64_t floor = 0;
    for (std::int64_t level = 1; level < 40; ++level) {
        EXPECT_EQ(qm::exp_floor_for_level(level), floor) << level;
        floor += qm::exp_to_next_level_for(level);
    }
    EXPECT_EQ(qm::exp_to_next_level_for(0), 100);
    EXPECT_EQ(qm::exp_to_next_level_for(11), 1450);
    EXPECT_EQ(qm::exp_floor_for_level(11), 6775);
    EXPECT_EQ(qm::total_exp_from_level_exp(3, 50), 370);
    EXPECT_EQ(qm::total_exp_from_level_exp(1, -40), 0);
    EXPECT_GT(qm::total_exp_from_level_exp(INT64_MAX, INT64_MAX), 0);
}

TEST(JobClass, ReplacesOnlySheetsOfClasses) {
    EXPECT_EQ(qm::class_sprite_for("thief"), "data/tiles/player/base.png");
    EXPECT_EQ(qm::class_sprite_for("dark knight"), "");
    const std::map<std::string, bool> sheets{
        {"", true},
        {"data/tiles/player/warrior.png", true},
        {"Data\\Tiles\\Player\\BASE.png", true},
        {"psprites/mira.png", false},
        {"data/tiles/player/warrior_new.png", false},
    };
    for (const auto& [path, replaceable] : sheets) EXPECT_EQ(qm::can_autoset_class_sprite(path), replaceable) << path;
}
