/*
 * Pins the results of the built-in abilities: damage, healing, statuses, theft, mana and the exact
 * wording. Most tests go through the local use helper, which looks an ability up by name and runs
 * it with a freshly seeded Random, so a given seed repeats its outcome. Where chance decides, a
 * test runs 2000 seeds and compares the count with the expected share. Fighters start with 100 hit
 * points and 100 mana unless a test changes them, and many expected numbers rest on that.
 */
#include "rules/fixed_abilities.h"

#include <gmock/gmock.h>

#include "fighters.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The looked-up ability is used without a check for null, so the name must be spelt exactly as
// make_fixed_ability knows it.
qm::ActionResult use(const char* ability, Dummy& user, Dummy& target, std::uint64_t seed = 1) {
    qm::Random random(seed);
    return qm::make_fixed_ability(ability)->use(user, &target, random);
}

} // namespace

TEST(FixedAbilities, DealWhatTheirFormulaSays) {
    const qm::Tally strong{{"STR", 10}}, wise{{"INT", 10}}, wiser{{"INT", 11}}, none;
    struct Case {
        const char* ability;
        qm::Tally user, target;
        std::int64_t damage;
        const char* text;
    };
    for (const Case& c : {
             // The rows also pin the limits. Bite still does 1 damage against a DEF of 500, while
             // Fireball with an INT of -999 stops at 0 and doesn't heal. Ice Shard passes by DEF:
             // INT 10 against DEF 99 gives 21, and INT 11 against none gives 22.
             Case{"Bash", strong, {{"DEF", 9}}, 17, "Orc bashes Mira for 17 damage!"},
             Case{"Bite", strong, {{"DEF", 500}}, 1, "Orc bites Mira for 1 damage!"},
             Case{"Tail Swipe", none, {}, 14, "Orc tail-swipes Mira for 14 damage!"},
             Case{"Wing Attack", none, {}, 14, "Orc uses Wing Attack on Mira for 14 damage!"},
             Case{"Power Strike", strong, {}, 22, "Orc uses Power Strike for 22 damage!"},
             Case{"Piercing Thrust", strong, {{"DEF", 4}}, 19, "Orc uses Piercing Thrust for 19 damage!"},
             Case{"Power Shot", {{"SPD", 7}, {"LCK", 5}}, {}, 16, "Orc uses Power Shot for 16 damage!"},
             Case{"Ice Shard", wise, {{"DEF", 99}}, 21, "Orc casts Ice Shard for 21 damage!"},
             Case{"Ice Shard", wiser, {}, 22, "Orc casts Ice Shard for 22 damage!"},
             Case{"Fireball", none, {}, 32, "Orc casts Fireball for 32 damage!"},
             Case{"Fireball", {{"INT", -999}}, {}, 0, "Orc casts Fireball for 0 damage!"},
             Case{"Thunder", wise, {}, 46, "Orc casts Thunder for 46 damage!"},
             Case{"Holy Impact", wise, {}, 80, "Orc casts Holy Impact for 80 damage!"},
             Case{"Holy Bullet", wiser, {}, 38, "Orc casts Holy Bullet for 38 damage!"},
             Case{"Fire Breath", wise, {}, 16, "Orc breathes fire on Mira for 16 damage!"},
             Case{"Frostbite", none, {}, 10, "Orc chills Mira for 10 damage!"},
         }) {
        Dummy orc = fighter("Orc", c.user), mira = fighter("Mira", c.target);
        const qm::ActionResult result = use(c.ability, orc, mira);
        EXPECT_EQ(result.text, c.text);
        EXPECT_EQ(result.damage, c.damage) << c.ability;
        EXPECT_EQ(mira.hp, 100 - c.damage) << c.ability;
        EXPECT_EQ(orc.mp, 100 - qm::make_fixed_ability(c.ability)->facts().cost) << c.ability;
    }
}

// Each ability once with exactly its price in mana, once with a point less, and once with nobody to aim at.
TEST(FixedAbilities, RefuseWithoutSpendingAnything) {
    // The count is fixed here, so adding or removing an ability means changing this number too.
    EXPECT_EQ(qm::fixed_abilities().size(), 31u);
    for (const qm::AbilityPtr& ability : qm::fixed_abilities()) {
        // These two leave the user's mana as it was, so there is no refusal to test for them.
        const bool free = ability->name() == "Berserker" || ability->name() == "Blessing";
        qm::Random random(1);
        Dummy orc = fighter("Orc"), mira = fighter("Mira");
        // Having exactly the price must be enough, and ends at 0.
        orc.mp = ability->facts().cost;
        ability->use(orc, &mira, random);
        EXPECT_EQ(orc.mp, free ? ability->facts().cost : 0) << ability->name();
        if (free) continue;

        // Mira is made anew because the first use may have hurt her, and the check below needs her
        // at 100.
        mira = fighter("Mira");
        orc.mp = ability->facts().cost - 1;
        const qm::ActionResult refusal = ability->use(orc, &mira, random);
        EXPECT_TRUE(refusal.text.starts_with("Orc doesn't have enough MP")) << refusal.text;
        EXPECT_EQ(orc.mp, ability->facts().cost - 1) << ability->name();
        EXPECT_EQ(mira.hp, 100) << ability->name();

        Dummy alone = fighter("Orc");
        ability->use(alone, nullptr, random);
        // At least 100 rather than exactly 100, since healing may lift the user above the maximum.
        EXPECT_EQ(alone.hp >= 100, true) << ability->name() << " strikes its own user";
    }
    Dummy orc = fighter("Orc"), mira = fighter("Mira");
    orc.mp = 0;
    // Refusals come in two wordings, which is why the loop above compares only how the text
    // begins.
    EXPECT_EQ(use("Thunder", orc, mira).text, "Orc doesn't have enough MP!");
    EXPECT_EQ(use("Sleep", orc, mira).text, "Orc doesn't have enough MP for Sleep!");
}

TEST(FixedAbilities, HealUpToTheMaximumAndBeyondIt) {
    struct Case {
        std::int64_t hp, max_hp, healed;
    };
    // The maximum doesn't bind in each case. From 90 of 100 the healing stops at 100 and gives 10,
    // but from 100 of 100 it gives 52 and ends at 152, and from 10 of 20 it gives 40 and ends at
    // 50.
    for (const Case& c : {Case{90, 100, 10}, Case{100, 100, 52}, Case{10, 20, 40}, Case{10, 100, 52}}) {
        Dummy cleric = fighter("Ann"), mira(c.hp, c.max_hp);
        const qm::ActionResult result = use("Heal", cleric, mira);
        EXPECT_EQ(result.text, fmt::format("Ann casts Heal and heals Mira for {} HP!", c.healed));
        // Healing is reported as negative damage.
        EXPECT_EQ(result.damage, -c.healed);
        EXPECT_EQ(mira.hp, c.hp + c.healed);
    }
}

TEST(FixedAbilities, StatusesLastAndReplaceAsTheyShould) {
    for (std::uint64_t seed = 0; seed < 60; ++seed) {
        Dummy orc = fighter("Orc"), mira = fighter("Mira");
        // The 9 turns lie outside what either Sleep or Stun can give, so the range checks below
        // fail if an old, longer duration is kept. Poison starts at 2 and must still be 2 after
        // another dose, so turns aren't added up.
        mira.statuses = {{"sleep", 9}, {"stun", 9}, {"blind", 4}, {"poison", 2}};
        const qm::ActionResult slept = use("Sleep", orc, mira, seed), stunned = use("Stun", orc, mira, seed);
        EXPECT_TRUE(mira.statuses["sleep"] >= 1 && mira.statuses["sleep"] <= 3) << mira.statuses["sleep"];
        EXPECT_TRUE(mira.statuses["stun"] >= 2 && mira.statuses["stun"] <= 5) << mira.statuses["stun"];
        EXPECT_EQ(slept.extras.duration, mira.statuses["sleep"]);
        EXPECT_EQ(stunned.text, fmt::format("Orc stuns Mira for {} turns!", mira.statuses["stun"]));
        EXPECT_EQ(use("Blind", orc, mira, seed).extras.duration, 4);
        EXPECT_EQ(use("Poison", orc, mira, seed).extras.special, "poison");
        EXPECT_EQ(mira.statuses["poison"], 2);
    }
}

TEST(FixedAbilities, VenomPoisonsNowAndThen) {
    int poisoned = 0;
    for (std::uint64_t seed = 0; seed < 2000; ++seed) {
        Dummy spider = fighter("Spider", {{"INT", 9}}), mira = fighter("Mira");
        // The log has to exist before the ability is used, as its constructor installs the sink. A
        // new one for each seed makes the first line belong to this spit.
        Log log;
        const qm::ActionResult result = use("Venom Spit", spider, mira, seed);
        ASSERT_EQ(result.damage, 14);
        ASSERT_EQ(mira.statuses["poison"], result.extras.duration);
        const bool hit = result.text == "Spider spits venom at Mira for 14 damage! Mira is poisoned!";
        // The text speaks of poison exactly when one turn of it was applied.
        ASSERT_EQ(hit, mira.statuses["poison"] == 1) << result.text;
        ASSERT_EQ(log.lines.front(), fmt::format("[ENEMY][SPELL] Spider casts Venom Spit mp 100->94 int_bonus=2 dmg=14 "
                                                 "poison={}",
                                                 hit ? "True" : "False"));
        poisoned += hit;
    }
    // 600 of 2000 is a chance of 30 percent. The margin of 80 is about four standard deviations.
    EXPECT_NEAR(poisoned, 600, 80);
}

TEST(FixedAbilities, CleanseKnowsItsAilments) {
    Dummy ann = fighter("Ann"), mira = fighter("Mira");
    // The ailments are given out of order, and the result lists them alphabetically. The stacks go
    // together with the bleed without being named, while brittle isn't something Cleanse removes,
    // so the second cast finds nothing although it is still there.
    mira.statuses = {{"burned", 2}, {"bleed", 1}, {"bleed_stacks", 4}, {"brittle", 3}};
    const qm::ActionResult cleansed = use("Cleanse", ann, mira);
    EXPECT_EQ(cleansed.text, "Ann cleanses Mira of Bleed, Burned!");
    EXPECT_THAT(cleansed.extras.cleared_statuses, ElementsAre("bleed", "burned"));
    EXPECT_EQ(mira.statuses["bleed_stacks"], 0);
    EXPECT_EQ(use("Cleanse", ann, mira).text, "Mira has no debuffs to cleanse.");
    EXPECT_EQ(mira.statuses["brittle"], 3);
    // The two casts have taken 70 mana between them.
    EXPECT_EQ(ann.mp, 30);
}

TEST(FixedAbilities, AThiefFindsSomethingOnce) {
    int stolen = 0;
    for (std::uint64_t seed = 0; seed < 2000; ++seed) {
        // The high luck brings the chance up to its limit, which the count at the end relies on.
        Dummy tam = fighter("Tam", {{"LCK", 80}}), rich = fighter("Baron"), poor = fighter("Rat");
        rich.gold = 100;
        poor.level = 0;
        const qm::ActionResult result = use("Steal", tam, rich, seed);
        ASSERT_TRUE(result.extras.theft);
        if (!result.extras.theft->success) {
            ASSERT_EQ(result.text, "Tam failed to steal from Baron!");
            continue;
        }
        ++stolen;
        const std::int64_t loot = result.extras.theft->gold_delta;
        ASSERT_TRUE(loot >= 20 && loot <= 40) << loot;
        ASSERT_EQ(tam.gold, loot);
        // What the thief gains is what the victim loses, so a theft makes no gold.
        ASSERT_EQ(rich.gold, 100 - loot);
        // The seed is the one that just succeeded, so it is the earlier theft and not a worse roll
        // that leaves nothing to find.
        ASSERT_EQ(use("Steal", tam, rich, seed).text, "Tam finds nothing left to steal from Baron.");
        if (const qm::ActionResult again = use("Steal", tam, poor, seed); again.extras.theft->success) {
            // A victim of level 0 yields a single coin and ends with none. The total is the
            // thief's whole purse, hence the earlier loot plus 1.
            ASSERT_EQ(again.extras.theft->gold_delta, 1);
            ASSERT_EQ(again.extras.theft->gold_total, loot + 1);
            ASSERT_EQ(poor.gold, 0);
        }
    }
    EXPECT_NEAR(stolen, 1500, 90); // three in four at most
}

TEST(FixedAbilities, TricksOnOneself) {
    Dummy tam = fighter("Tam", {{"SPD", 5}}), mira = fighter("Mira");
    EXPECT_EQ(use("Shadow Step", tam, mira).text, "Tam slips into the shadows! SPD+3 LCK+3 (3T)");
    // One turn is left of the first step. The second sets the turns back to 3 but adds no second
    // bonus, so SPD stays at 5 + 3 = 8.
    tam.shadowstep_turns = 1;
    use("Shadow Step", tam, mira);
    EXPECT_EQ(tam.stats, (qm::Tally{{"SPD", 8}, {"LCK", 3}}));
    EXPECT_EQ(tam.shadowstep_turns, 3);

    Dummy wolf = fighter("Wolf");
    wolf.atk = 10;
    wolf.howl_cooldown = 1;
    // The bonus follows the present attack: 10 gives 2, and the resulting 12 gives 3. A cooldown
    // of 1 doesn't stop the ability itself, which sets it to 2.
    EXPECT_EQ(use("Howl", wolf, mira).text, "Wolf howls! ATK +2");
    EXPECT_EQ(use("Howl", wolf, mira).text, "Wolf howls! ATK +3");
    EXPECT_EQ(wolf.howl_cooldown, 2);

    // The wolf has room for only 5 hit points, so it stops at its maximum while the text still
    // tells of the 10 that were taken.
    wolf.hp = 95;
    EXPECT_EQ(use("Life Drain", wolf, mira).text, "Wolf drains 10 HP from Mira!"); // all that she loses
    EXPECT_EQ(mira.hp, 90);
    EXPECT_EQ(wolf.hp, 100);
}

TEST(FixedAbilities, BackstabsAreOftenCritical) {
    int critical = 0;
    for (std::uint64_t seed = 0; seed < 2000; ++seed) {
        Dummy tam = fighter("Tam", {{"LCK", 30}}), mira = fighter("Mira", {{"DEF", 4}});
        const qm::ActionResult result = use("Backstab", tam, mira, seed);
        const bool deep = result.text == "Tam backstabs Mira for 28 damage! (CRITICAL BACKSTAB!)";
        ASSERT_TRUE(deep || result.text == "Tam backstabs Mira for 8 damage!") << result.text;
        critical += deep;
    }
    // Half of the 2000 seeds, with a margin of more than four standard deviations.
    EXPECT_NEAR(critical, 1000, 100);
}

TEST(FixedAbilities, MonstersKnowThemByLooserNames) {
    // Monster names match whatever their case and spacing, even with the inner space left out.
    // Steal exists as a fixed ability but isn't one for monsters, and make_fixed_ability forgives
    // no difference in case.
    EXPECT_EQ(qm::monster_ability(" TAIL swipe ")->name(), "Tail Swipe");
    EXPECT_EQ(qm::monster_ability("iceshard")->name(), "Ice Shard");
    EXPECT_EQ(qm::monster_ability("Steal"), nullptr);
    EXPECT_EQ(qm::make_fixed_ability("tail swipe"), nullptr);
}
