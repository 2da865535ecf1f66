/*
 * Plays characters through level-ups, class choice, skill purchases, blows and item use, and
 * checks the numbers and messages that result. Experience goes in through gain_exp, which raises
 * the level, reports through the link in Surroundings and may leave a class choice pending for
 * adopt_class to settle. The fixture starts its hero without experience, with a seeded Random and
 * a link that records packets instead of sending them. The skill tests depend on the small trees
 * that the base fixture installs, so a test that swaps the catalogue has to put them back.
 */
#include "characters/levelling.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "characters/actions.h"
#include "characters/class_choice.h"
#include "characters/small_trees.h"
#include "characters/snapshot.h"

namespace qm {
namespace {

struct Recorder : CharacterLink {
    bool is_local(const Player& player) const override { return player.id == "mira"; }
    void send(json::object packet) override { sent.push_back(std::move(packet)); }
    void celebrate_level_up(Player&, json::object packet) override { celebrated.push_back(std::move(packet)); }
    std::vector<json::object> sent, celebrated;
};

class Levelling : public test::SmallTreesTest {
protected:
    Levelling() { hero.exp = hero.total_exp = 0; }

    // Each gain is exactly what is still missing, so the level rises one at a time; one large gain
    // could carry the hero past the level a test wants to stop at.
    void reach(std::int64_t level) {
        while (hero.level < level) gain_exp(hero, exp_to_next_level(hero) - hero.exp, around);
    }

    Random random{3};
    Recorder link;
    Surroundings around{random, nullptr, &link};
    Player hero{3, 4, "mira"};
};

TEST_F(Levelling, CountsExperienceOverSeveralLevels) {
    struct Case {
        std::int64_t gained, level, exp, total;
    };
    // The first level costs 100: a gain of 250 pays it and leaves 150, too little for the next,
    // while the total keeps the whole 250. A loss of 50 pushes exp to -50, but the total stays at
    // 0.
    for (const Case& c : {Case{250, 2, 150, 250}, Case{100, 2, 0, 100}, Case{0, 1, 0, 0}, Case{-50, 1, -50, 0},
                          Case{99, 1, 99, 99}, Case{1700, 6, 0, 1700}}) {
        Player player(0, 0, "mira");
        player.exp = player.total_exp = 0;
        const auto result = gain_exp(player, c.gained, around);
        EXPECT_EQ(player.level, c.level) << c.gained;
        EXPECT_EQ(player.exp, c.exp) << c.gained;
        EXPECT_EQ(player.total_exp, c.total) << c.gained;
        EXPECT_EQ(result ? result->extras.level_up : 1, c.level) << c.gained;
    }
}

TEST_F(Levelling, TellsTheServerOnlyAboutTheOwnCharacter) {
    gain_exp(hero, 100, around);
    ASSERT_EQ(link.sent.size(), 2u); // one for the level, one at the end
    EXPECT_EQ(write_json(link.celebrated.at(0)),
              R"({"type":"level_up_fx","player_id":"mira","level":2,"map":"","x":3,"y":4})");
    EXPECT_EQ(link.sent[0]["data"].at("level"), 2);
    EXPECT_FALSE(link.sent[0]["data"].as_object().contains("x"));

    Player mirror(0, 0, "tam");
    gain_exp(mirror, 100, around);
    EXPECT_EQ(mirror.level, 2);
    EXPECT_EQ(link.sent.size(), 2u);
    EXPECT_EQ(link.celebrated.size(), 2u);
}

TEST_F(Levelling, AsksForAClassAtLevel10AndTakesTheAnswerLater) {
    const struct {
        std::int64_t level;
        const char* jobclass;
        bool choice_is_ahead, is_asked;
    } cases[] = {{9, "", true, false},     {10, "", true, true},     {10, "", false, true},
                 {10, "Mage", true, true}, {12, "Mage", true, true}, {12, "Mage", false, false}};
    // Level 9 is too early even with the choice ahead. At level 10 a class he already has does not
    // prevent the question, and a Mage of level 12 is asked only while the choice is still ahead,
    // so a leap over level 10 does not lose it.
    for (const auto& [level, jobclass, choice_is_ahead, is_asked] : cases) {
        Player player(0, 0);
        player.level = level;
        player.jobclass = jobclass;
        maybe_select_class_at_level_10(player, choice_is_ahead);
        EXPECT_EQ(player.class_selecting, is_asked) << level << ' ' << jobclass << choice_is_ahead;
    }

    reach(9);
    const auto result = gain_exp(hero, exp_to_next_level(hero), around);
    EXPECT_EQ(result->text, "mira reached level 10! (Class selection pending)");

    // Read after level 10 has been paid out, so that the 1 found below comes from adopting the
    // class and not from the level.
    const std::int64_t strength = hero.stats["STR"];
    EXPECT_EQ(adopt_class(hero, "warrior", around).text, "mira reached level 10 and became a Warrior!");
    EXPECT_EQ(hero.max_hp, 139); // 134 and 5 for the first class
    EXPECT_EQ(hero.max_mp, 44);  // as before: a Warrior's own are 23
    EXPECT_EQ(hero.hp, 139);
    EXPECT_EQ(hero.stats["STR"], strength + 1);
    EXPECT_EQ(hero.look.sprite_path, "data/tiles/player/base.png");
    EXPECT_EQ(link.sent.back()["data"].at("jobclass"), "Warrior");

    reach(11);
    EXPECT_EQ(hero.max_hp, 144 + 5);
    EXPECT_GE(hero.stats["STR"], strength + 3);
    // A recalculation does not carry the extra 5, so hp is 144 afterwards and not 149.
    recalculate_max_hp_mp(hero);
    EXPECT_EQ(hero.hp, 144);
}

// As a party's leader counts him, too, and whatever his class.
TEST_F(Levelling, WhatHeHasBeenGivenStaysThroughAWholeLifeOfLogins) {
    for (const std::string_view jobclass : OFFERED_CLASSES) {
        SCOPED_TRACE(jobclass);
        Player player(0, 0, "mira");
        Maxima least{player.max_hp, player.max_mp};
        // Each pass gains one level, so the class choice, the ring put on at 5 and the ring taken
        // off at 12 happen once each. They come before the checks because the maxima of that level
        // must already reflect them.
        while (player.level < 20) {
            gain_exp(player, exp_to_next_level(player) - player.exp, around);
            if (player.level == CLASS_CHOICE_LEVEL) adopt_class(player, jobclass, around);
            if (player.level == 5) test::wear(player, "Mana Ring");
            if (player.level == 12) unequip_slot(player, GearSlot::accessory2);
            const Maxima own = own_maxima(player);
            EXPECT_TRUE(own.hp >= least.hp && own.mp >= least.mp) << "at level " << player.level;
            // own_maxima leaves gear out: the 4 mp of the Mana Ring show in max_mp from level 5 to
            // 11 only.
            EXPECT_EQ(player.max_mp, own.mp + (player.level >= 5 && player.level < 12 ? 4 : 0));
            least = own;
            const Maxima evening{player.max_hp, player.max_mp}, left{player.hp, player.mp};
            // Saving and loading stands for a logout and a login. The loop goes on with the loaded
            // player, so a loss in one night would carry into the next levels.
            player = player_from_dict(to_dict(player));
            ASSERT_EQ((Maxima{player.max_hp, player.max_mp}), evening) << "after the night of level " << player.level;
            ASSERT_EQ((Maxima{player.hp, player.mp}), left);
        }
    }
}

TEST_F(Levelling, TheBonusOfAClassBeginsAtLevel11) {
    hero.jobclass = "Mage";
    reach(10);
    EXPECT_EQ(own_maxima(hero).mp, compute_max_hp_mp(10, "Mage").mp);
    reach(11);
    EXPECT_GT(own_maxima(hero).mp, compute_max_hp_mp(11, "Mage").mp);
}

TEST_F(Levelling, ChangesAClassWithEverythingThatHangsOnIt) {
    hero.jobclass = "Mage";
    reach(9);
    spend_skill_point(hero, "Ember Dart");
    test::wear(hero, "Knight Helm");
    ASSERT_EQ(hero.magic.size(), 1u);
    EXPECT_EQ(gain_exp(hero, exp_to_next_level(hero), around)->text, "mira reached level 10!");

    const json::object before = to_json(hero.stats);
    adopt_class(hero, "Mage", around);
    EXPECT_EQ(to_json(hero.stats), before);

    const Maxima maxima{hero.max_hp, hero.max_mp};
    EXPECT_EQ(adopt_class(hero, "Thief", around).text,
              "mira reached level 10 and changed class Mage -> Thief! Skill tree reset and stats rerolled.");
    EXPECT_TRUE(hero.magic.empty());
    // Level 10 gives 10 points, so the one spent on Ember Dart has come back.
    EXPECT_EQ(get_skill_points_available(hero), 10);
    // Nine levels lie between 1 and 10, and the reroll as a Thief gives at least one SPD for each
    // on top of the 5.
    EXPECT_GE(hero.stats["SPD"], 5 + 9);
    EXPECT_EQ(hero.stats["DEF"], 5 + 4);
    EXPECT_GE(hero.max_hp, maxima.hp);
    EXPECT_GE(hero.max_mp, maxima.mp);
}

TEST_F(Levelling, BuysSkillsWithinTheClassAndItsOrder) {
    hero.level = 4;
    hero.jobclass = "Warrior";
    struct Step {
        const char *node, *text;
    };
    // The steps share one hero and build on each other. Level 4 gives 4 points; Rim Knock and two
    // ranks of Closed Wall use them up, so the third rank, at 3 points, is refused. Capitals do
    // not matter in a name, and the answer uses the catalogue's spelling.
    for (const Step& step :
         {Step{"Fly", "Unknown skill tree node."}, Step{"Ember Dart", "Ember Dart is not in your class tree."},
          Step{"Closed Wall", "Cannot unlock Closed Wall: requires Rim Knock."},
          Step{"rim knock", "mira unlocked Rim Knock rank 1/1."}, Step{"Rim Knock", "Rim Knock is already max rank."},
          Step{"Closed Wall", "mira unlocked Closed Wall rank 1/3."},
          Step{"Closed Wall", "mira unlocked Closed Wall rank 2/3."}, Step{"Closed Wall", "Need 3 SP (you have 0)."}}) {
        EXPECT_EQ(spend_skill_point(hero, step.node).text, step.text);
    }
    EXPECT_EQ(hero.skills.size(), 2u);
    EXPECT_EQ(respec_skill_tree(hero).text, "mira's skill tree was reset. 4 SP available.");
    EXPECT_TRUE(hero.skills.empty());
}

TEST_F(Levelling, KeepsSkillRanksWhileThereIsNoCatalogue) {
    spend_skill_point(hero, "Rim Knock");
    const Tally ranks = hero.skill_tree_ranks;
    // An empty catalogue knows no node, so guarantee_abilities could take the ranks for stale;
    // dropping them would cost a player what he has bought.
    use_skilltree_catalog(std::make_shared<const SkilltreeCatalog>());
    refresh_cache();
    guarantee_abilities(hero);
    EXPECT_EQ(hero.skill_tree_ranks, ranks);
    test::use_small_skill_trees();
}

TEST_F(Levelling, StrikesWithStrengthAgainstDefence) {
    Player target(0, 0, "tam");
    struct Case {
        std::int64_t strength, luck, defence, lowest, highest;
    };
    for (const Case& c : {Case{5, 0, 40, 1, 1}, Case{5, 0, 0, 8, 12}, Case{15, 100, 10, 29, 41}}) {
        hero.stats.set("STR", c.strength);
        hero.stats.set("LCK", c.luck);
        target.stats.set("DEF", c.defence);
        for (int i = 0; i < 200; ++i) {
            // Refilled before each blow, so that a hit above 30, possible in the last case, shows
            // hp stopping at 0.
            target.hp = 30;
            const ActionResult hit = hero.attack(target, random);
            ASSERT_GE(hit.damage, c.lowest);
            ASSERT_LE(hit.damage, c.highest);
            ASSERT_EQ(target.hp, std::max<std::int64_t>(0, 30 - hit.damage));
            ASSERT_EQ(hit.text.ends_with("(CRITICAL!)"), c.luck == 100);
        }
    }
}

TEST_F(Levelling, UsesUpWhateverItAchieves) {
    const struct {
        const char *item, *text;
        bool goes;
        void (*prepare)(Player&) = [](Player&) {};
    } cases[] = {
        {"Potion", "mira heals 30 HP!", true, [](Player& one) { one.hp = 20; }},
        {"Potion", "mira heals 0 HP!", true},
        {"Elixir", "mira restores 0 MP!", true},
        {"Antidote", "mira has no debuffs to cure.", true},
        {"Antidote", "mira is cured of Poison!", true, [](Player& one) { one.statuses.set("poison", 2); }},
        {"Phoenix Down", "mira is not KO'd.", true},
        {"Skill Respec Tome", "mira's skill tree was reset. 1 SP available.", false},
        {"Iron Ore", "Nothing happens.", false},
    };
    // The hero is not reset between cases: the first Potion lifts hp from 20 to 50, which is full,
    // so the second heals 0 and is used up all the same. The tome does its work and stays.
    for (const auto& c : cases) {
        hero.inventory.stacks = {{*find_item(c.item), 1}};
        c.prepare(hero);
        EXPECT_EQ(use_item(hero, 0).text, c.text);
        EXPECT_EQ(hero.inventory.stacks.empty(), c.goes) << c.item << ": " << c.text;
    }
    // The last case leaves the Iron Ore at index 0, so index 1 lies just past the end.
    EXPECT_EQ(use_item(hero, 1).text, "mira tried to use an invalid item.");
}

TEST_F(Levelling, WhoLeapsPastLevel10GrowsLikeWhoStoppedThere) {
    for (const char* jobclass : {"Warrior", "Mage", "Beast Master"}) {
        // Plays a player to level 13 who takes the class on reaching the given level. Both runs
        // start their own Random from seed 7; with a shared one the second run would roll other
        // numbers and the stats could not be compared.
        const auto at_13 = [&](std::int64_t chooses_at) {
            Random dice(7);
            const Surroundings alone{dice};
            Player player(0, 0);
            while (player.level < 13) {
                gain_exp(player, exp_to_next_level(player) - player.exp, alone);
                if (player.level == chooses_at) adopt_class(player, jobclass, alone);
            }
            return player;
        };
        const Player steady = at_13(10), leaper = at_13(13);
        // Choosing at 13 has to make up for the growth in levels 11 to 13 that the other had as a
        // member of the class.
        EXPECT_EQ(to_json(leaper.stats), to_json(steady.stats)) << jobclass;
        EXPECT_GE(leaper.max_hp, steady.max_hp) << jobclass;
        EXPECT_GE(leaper.max_mp, steady.max_mp) << jobclass;
    }
}

} // namespace
} // namespace qm
