// What the numbers of monsters and fights must keep to, whoever tunes them.
#include <gtest/gtest.h>

#include "characters/class_choice.h"
#include "rules/skilltree_catalog.h"
#include "rules/workup_ability.h"
#include "tools/readiness.h"
#include "tools/sparring.h"
#include "tools/tactics.h"
#include "tools/yardstick.h"

namespace qm {
namespace {

// Each boss with the level that the tests below hold him to: no blow of somebody of that level may
// take more than three quarters of him, who comes three levels earlier and only attacks must lose,
// and who is ready at that level must win.
constexpr std::pair<const char*, std::int64_t> RIGHT_LEVELS[] = {
    {"Skeleton King", 10}, {"Cerberus", 14}, {"Giant Flame", 18}, {"Dragon", 22}};

using PreparationFor = std::function<void(Player&, const Monster&)>;
using Tactics = std::function<void(Champion&, const Battle&)>;

// A fight that is lost leaves won at false. The share in lost adds up the losses and takes nothing
// off for healing, so it can pass 1 in a long fight.
struct End {
    bool won = false;
    double lost = 0; // of her hit points, as a share of them
};

// Plays one battle to its end, with the seed deciding the throws. All the monsters have the same
// name, and Ann is prepared against the first of them, so number must be at least 1.
End fight(const PreparationFor& prepare, std::string_view name, const Tactics& take_turn, std::uint64_t seed = 1,
          int number = 1) {
    Sparring ring(seed, 0ms);
    std::vector<Monster> monsters;
    for (int i = 0; i < number; ++i) monsters.push_back(ring.monster(name));
    Champion& ann = ring.join("Ann", [&](Player& player) { prepare(player, monsters.front()); });
    const Battle& battle = ring.fight(ann, monsters);
    End end;
    std::int64_t hp = ann.me().hp;
    // This is more than a question: each call books what she has lost since the last one and, if
    // she may choose, makes her turn. That Ann is still in a battle is asked before anything is
    // read from it. The blow that defeats her is not booked, as the call returns before that.
    const auto is_over = [&] {
        if (!ann.battle() || battle.state() == BattleState::defeat) return true;
        const Actor& me = *battle.local();
        // Healing counts as no loss rather than as a gain. Who goes from 100 to 70, 90 and 80 of
        // 100 hit points has lost 0.3 + 0 + 0.1 = 0.4.
        end.lost += static_cast<double>(std::max<std::int64_t>(0, hp - me.hp)) / static_cast<double>(me.max_hp);
        hp = me.hp;
        end.won = battle.recap() != nullptr;
        if (!end.won && ann.may_choose()) take_turn(ann, battle);
        return end.won;
    };
    // If neither side has won within 30 minutes of the ring's time, the test fails here, and the
    // end that is returned says that she did not win.
    EXPECT_TRUE(ring.pass_until(is_over, 30min)) << "nobody falls to or beats " << name;
    return end;
}

bool wins(const PreparationFor& prepare, std::string_view name, const Tactics& take_turn, std::uint64_t seed = 1,
          int number = 1) {
    return fight(prepare, name, take_turn, seed, number).won;
}

// The function that is returned keeps a view of the class name and no copy, so the text must
// outlive it. Literals and the entries of OFFERED_CLASSES do.
PreparationFor somebody(std::string_view jobclass, std::int64_t level) {
    return [=](Player& player, const Monster&) { veteran(std::string(jobclass), level)(player); };
}

// The same with the gear and skills that he would choose against the first monster that he is asked for. Choosing them
// takes longer than the fights, so he does it once.
PreparationFor somebody_ready(std::string_view jobclass, std::int64_t level) {
    // The shared pointer lets a const lambda fill the store, and lets copies of the function share
    // it. The first call decides the gear, and later ones copy the stored player whatever monster
    // they name, so a new function is needed for each kind of foe.
    return [=, ready = std::make_shared<std::optional<Player>>()](Player& player, const Monster& monster) {
        if (!*ready) {
            somebody(jobclass, level)(player, monster);
            get_ready(player, monster);
            *ready = player;
        }
        player = **ready;
    };
}

// He strikes whoever is first, and does nothing else.
void only_attacks(Champion& champion, const Battle&) { champion.choose({"Attack"}); }

// The random numbers start from the same seed on each turn, so the same state of battle leads to
// the same choice. The boost is set before the entry is chosen, with one press of the right arrow
// for each point.
void does_his_best(Champion& champion, const Battle& battle) {
    Random random(1);
    const Choice choice = best_choice(battle, random);
    for (std::int64_t i = 0; i < choice.boost; ++i) champion.press(MenuKey::right);
    switch (choice.type) {
        case ActionType::spell:
            return champion.choose({"Magic", choice.name}, choice.target_id);
        case ActionType::skill:
            return champion.choose({"Skills", choice.name}, choice.target_id);
        case ActionType::item:
            return champion.choose({"Item", choice.name}, choice.target_id);
        default:
            return champion.choose({"Attack"}, choice.target_id);
    }
}

TEST(Difficulty, TheFirstFightIsWonByWhoOnlyAttacks) {
    for (const std::string_view jobclass : OFFERED_CLASSES) {
        for (const char* monster : {"Slime", "Rabbit"}) {
            EXPECT_TRUE(wins(somebody(jobclass, 1), monster, only_attacks)) << jobclass << " against " << monster;
        }
    }
}

// Or who spends his first skill points has gained nothing. What strikes all enemies may do less to each.
TEST(Difficulty, AFirstAbilityStrikesHarderThanAnAttack) {
    Sparring ring;
    Random random(1);
    for (const AbilitySpec& spec : load_skilltree_catalog()->abilities) {
        // The price must read exactly so. Abilities that do no damage of their own are left out,
        // as there is nothing to compare.
        if (spec.requirements != "1 SP" || spec.base_damage_value == 0) continue;
        if (std::ranges::find(OFFERED_CLASSES, spec.tree_owner) == OFFERED_CLASSES.end()) continue;
        Player hero(0, 0, "Ann");
        veteran(spec.tree_owner, 2)(hero);
        const AbilityPtr ability = create_workup_ability(spec.name, 1, spec.section);
        Monster snake = ring.monster("Snake");
        snake.hp = snake.max_hp = 1'000'000;
        double by_attacks = 0, by_ability = 0;
        for (int i = 0; i < 1000; ++i) {
            by_attacks += static_cast<double>(hero.attack(snake, random).damage);
            // Full mana before each use, or the ability could no longer be paid for after a few
            // rounds.
            hero.mp = hero.max_mp;
            by_ability += static_cast<double>(ability->use(hero, &snake, random).damage);
        }
        // If a thousand attacks do 20000 damage, the ability must do 30000 when it strikes one
        // enemy and 24000 otherwise. The next check wants full mana to pay for five uses: a cost
        // of 8 needs at least 40.
        EXPECT_GE(by_ability, (spec.target_group == "enemy" ? 1.5 : 1.2) * by_attacks) << spec.name;
        EXPECT_GE(hero.max_mp, 5 * spec.resource_cost) << spec.name;
    }
}

// The damaging abilities of the class that can be had for so many points. Both callers pass the
// level as the points. The result points into the catalogue itself and owns nothing.
std::vector<const AbilitySpec*> blows_for(const Yardstick& yardstick, std::string_view jobclass, std::int64_t points) {
    std::vector<const AbilitySpec*> blows;
    for (const AbilitySpec& spec : load_skilltree_catalog()->abilities) {
        const bool strikes = spec.tree_owner == jobclass && spec.base_damage_value > 0;
        if (strikes && yardstick.price_of(spec) <= points) blows.push_back(&spec);
    }
    return blows;
}

TEST(Difficulty, AnAbilityIsWorthItsManaWhateverTheArmour) {
    Sparring ring;
    for (const std::string_view jobclass : OFFERED_CLASSES) {
        for (const auto& [level, foe] :
             {std::pair{5, "Goblin"}, {10, "Poison Spider"}, {15, "Scorpion"}, {20, "Troll"}}) {
            Yardstick yardstick(ring, jobclass, {level, foe, 2});
            for (const AbilitySpec* spec : blows_for(yardstick, jobclass, level)) {
                EXPECT_GE(yardstick.measure(*spec), 1.4) << spec->name << " against a " << foe;
            }
        }
    }
}

// A lucky throw is a joy, and still no end of the fight that one has come for.
TEST(Difficulty, NoBlowTakesMostOfABossOfItsLevel) {
    Sparring ring;
    for (const auto& [boss, level] : RIGHT_LEVELS) {
        const auto hp = static_cast<double>(ring.monster(boss).max_hp);
        for (const std::string_view jobclass : OFFERED_CLASSES) {
            Yardstick yardstick(ring, jobclass, {level, boss, 1});
            for (const AbilitySpec* spec : blows_for(yardstick, jobclass, level)) {
                // Against a boss of 1000 hit points the hardest blow may take 750 and no more.
                EXPECT_LE(static_cast<double>(yardstick.hardest_blow(*spec)), 0.75 * hp) << spec->name << ", " << boss;
            }
        }
    }
}

// Or who has bought plates wins without looking.
TEST(Difficulty, APackHurtsAlsoWhoWearsArmour) {
    for (const char* monster : {"Bat", "Spider", "Poison Spider"}) {
        // Made anew for each monster, so the gear is chosen against the right one, and then kept
        // for all five seeds.
        const PreparationFor ready = somebody_ready("Warrior", 10);
        // The plates go on after the stored player has been copied, so they replace what he chose
        // for himself and the stored one stays as it was.
        const auto in_plates = [&](Player& player, const Monster& foe) {
            ready(player, foe);
            put_on_armour(player);
        };
        double lost = 0;
        // The mean over five fights against two monsters at once. Losses of 0.3, 0.2, 0.25, 0.1
        // and 0.15 give 0.2, which lies within the bounds.
        for (std::uint64_t seed = 1; seed <= 5; ++seed)
            lost += fight(in_plates, monster, only_attacks, seed, 2).lost / 5;
        EXPECT_GE(lost, 0.1) << monster;
        EXPECT_LE(lost, 0.4) << monster;
    }
}

// The levels tried are 7, 11, 15 and 19. The gear and skills are those of any veteran, not chosen
// against the boss.
TEST(Difficulty, ABossBeatsWhoComesTooEarlyAndOnlyAttacks) {
    for (const auto& [boss, level] : RIGHT_LEVELS) {
        for (const std::string_view jobclass : OFFERED_CLASSES) {
            EXPECT_FALSE(wins(somebody(jobclass, level - 3), boss, only_attacks)) << jobclass << " against " << boss;
        }
    }
}

TEST(Difficulty, ABossFallsToWhoIsOfItsLevelAndUsesWhatHeHas) {
    for (const auto& [boss, level] : RIGHT_LEVELS) {
        for (const std::string_view jobclass : OFFERED_CLASSES) {
            const PreparationFor prepare = somebody_ready(jobclass, level);
            int won = 0;
            // Two wins out of three are asked for. Win, loss, win passes, and two wins at once
            // spare the third fight. As the loop stops at two, the count can't go beyond it.
            for (std::uint64_t seed = 1; seed <= 3 && won < 2; ++seed) won += wins(prepare, boss, does_his_best, seed);
            EXPECT_EQ(won, 2) << jobclass << " against " << boss;
        }
    }
}

// Or a warrior would need nothing else for the whole story.
TEST(Difficulty, OnTheLaterRoadsAPlainBlowIsNotEnough) {
    int plain = 0, clever = 0; // turns
    for (const auto& [monster, level] : {std::pair{"Orc", 14}, {"Treant", 16}, {"Scorpion", 17}, {"Troll", 20}}) {
        const PreparationFor prepare = somebody_ready("Warrior", level);
        const auto fight = [&](int& turns, const Tactics& take_turn) {
            // Tactics are asked only when he may choose, so this counts his own turns. Who wins is
            // not looked at, and turns of a lost fight count too.
            const auto counts = [&](Champion& champion, const Battle& battle) { ++turns, take_turn(champion, battle); };
            for (std::uint64_t seed = 1; seed <= 3; ++seed) wins(prepare, monster, counts, seed);
        };
        fight(plain, only_attacks);
        fight(clever, does_his_best);
    }
    EXPECT_GE(plain, 3 * clever);
}

// It takes a monster's turn and strikes with its own strength, so it must neither be sure nor last for ever.
TEST(Difficulty, SweetTalkAloneWinsNoFightForSure) {
    const auto flatters = [](Champion& champion, const Battle& battle) {
        const Actor& me = *battle.local();
        // Sweet Talk is taught last and so is taken to be the last spell in the list. The check
        // for an empty list must come first, as back() needs an entry.
        const bool can_pay = !me.magic.empty() && me.mp >= me.magic.back()->facts().cost;
        can_pay ? champion.choose({"Magic", "Sweet Talk"}) : champion.choose({"Attack"});
    };
    const auto flatterer = [](Player& player, const Monster&) {
        veteran("Cleric", 12)(player);
        teach(player, {"Sweet Talk"});
    };
    for (const auto& [monster, number] : {std::pair{"Orc", 1}, {"Orc", 2}, {"Troll", 1}}) {
        int won = 0;
        for (std::uint64_t seed = 1; seed <= 10; ++seed) won += wins(flatterer, monster, flatters, seed, number);
        // One fight in ten that is not won is enough to pass.
        EXPECT_LT(won, 10) << number << " " << monster;
    }
}

} // namespace
} // namespace qm
