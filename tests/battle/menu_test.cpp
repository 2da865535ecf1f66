/*
 * Types keys into a BattleMenu and compares what comes back: a choice, a flight or a line that
 * refuses. The fixture sets up fighters and a bag in which some things are allowed and others are
 * not, and type() hands on the answer to the last key. Lists, cursor and advice are read from the
 * menu after the keys that lead there. The last test goes beyond the menu and works out what the
 * choices would do.
 */
#include "battle/menu.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "base/text.h"
#include "battle/action.h"
#include "battle/outcome.h"
#include "model/item_catalogue.h"
#include "rules/fighters.h"
#include "rules/fixed_abilities.h"
#include "rules/status.h"
#include "rules/workup_ability.h"

namespace qm {
namespace {

// The fixture is built anew for each test, so a test may empty the bag or hurt an orc without
// troubling the others.
class Menu : public testing::Test {
protected:
    // Ann has 20 mana and two boost points; Ben lies on the ground.
    Menu() {
        // The two potions are put in apart from each other, yet must be listed as one entry with a
        // count. The trousers must not be listed in a fight at all.
        for (const char* name : {"Potion", "Leather Pants", "Phoenix Down", "Skill Respec Tome", "Potion"}) {
            ann->inventory.add(*find_item(name));
        }
        ann->magic = {make_fixed_spell("Fireball"), make_fixed_spell("Greater Heal")};
        ann->skills = {make_fixed_skill("Berserker"), make_fixed_skill("Shadow Step")};
        fighters.add(Fighter(ann, {.hp = 10, .mp = 20}))->boost_points = 2;
        fighters.add(Fighter(std::make_shared<Player>(0, 0, "Ben"), {.hp = 0}));
        // The middle one is struck down below, so the arrows in the list of targets must step from
        // enemy_1 to enemy_3.
        for (const char* id : {"enemy_1", "enemy_2", "enemy_3"})
            fighters.add(Fighter(Monster("Orc", 900, 0, 1, 1, id)));
        (*fighters.find("enemy_2"))->hp = 0;
    }

    // ! confirms, x goes back, and ^ v < > are the arrows.
    static BattleMenu::Answer type(BattleMenu& menu, std::string_view keys) {
        // A key's place in the string is its value as a MenuKey, so the string must follow the
        // order of that enum: ^ stands at 2 and becomes the third key. Other characters must not
        // be used. No keys at all give an empty answer.
        BattleMenu::Answer answer;
        for (const char key : keys) answer = menu.press(static_cast<MenuKey>(std::string_view("!x^v<>").find(key)));
        return answer;
    }

    Log log;
    PlayerPtr ann = std::make_shared<Player>(0, 0, "Ann");
    Fighters fighters;
};

// Two boost points cap >>>> at x2. In ><<>v!!^! the boost goes 1, 0, 0, 1, and ^ wraps round from
// enemy_1 to enemy_3. Arrows to the side don't boost in the list of targets, and a potion drops
// the boost. Shadow Step asks for no target, hence the two spaces.
TEST_F(Menu, KeysLeadToAChoiceOrToTheReasonAgainstIt) {
    for (const auto& [keys, expected] :
         std::vector<std::pair<const char*, const char*>>{{"!!", "attack enemy_1 x0"},
                                                          {"!v!", "attack enemy_3 x0"},
                                                          {"!>>!", "attack enemy_1 x0"},
                                                          {">>>>!!", "attack enemy_1 x2"},
                                                          {"><<>v!!^!", "Fireball enemy_3 x1"},
                                                          {"v!v!", "Ann doesn't have enough MP!"},
                                                          {"v!!xx^!!", "attack enemy_1 x0"},
                                                          {"vv!!", "Shadow Step  x0"},
                                                          {">vvv!!!", "Potion Ann x0"},
                                                          {"vvv!!v!", "Ben is KO'd."},
                                                          {"vvv!v!!", "Ann is not KO'd."},
                                                          {"vvv!v!!v!", "Phoenix Down Ben x0"},
                                                          {"vvv!^!", "That can't be used now."},
                                                          {"x^!", "flees"}}) {
        BattleMenu menu(fighters, "Ann");
        const auto [sound, line, choice, flees] = type(menu, keys);
        EXPECT_EQ(choice  ? fmt::format("{} {} x{}", choice->label(), choice->target_id, choice->boost)
                  : flees ? "flees"
                          : line,
                  expected)
            << keys;
        // A line means that the key was refused, so it goes with the cancelling sound. Choices and
        // flight leave the line empty.
        EXPECT_EQ(sound, line.empty() ? "menu_confirm" : "menu_cancel") << keys;
    }
}

TEST_F(Menu, ListsOpenWhereTheyWereLeft) {
    BattleMenu::Places places;
    // The first round finds the cursor on Potion and moves it down one. The second must open on
    // Phoenix Down and leaves it there, and so the third must too.
    for (const char* entry : {"Potion", "Phoenix Down", "Phoenix Down"}) {
        BattleMenu menu(fighters, "Ann", &places);
        type(menu, "vvv!");
        // Only the beginning is compared, as an entry may go on with its count, like Potion x2.
        EXPECT_EQ(menu.entries().at(menu.cursor()).substr(0, std::string_view(entry).size()), entry);
        if (menu.cursor() == 0) type(menu, "v");
    }
    // The places hold for the lists, while the first menu starts at its top even with the same
    // places at hand.
    BattleMenu menu(fighters, "Ann", &places);
    EXPECT_EQ(menu.cursor(), 0u) << "what to do is asked anew";
}

TEST_F(Menu, ListsHoldWhatCanBeUsed) {
    BattleMenu own(fighters, "Ann");
    type(own, "vv!");
    // Berserker was learned too but is not offered.
    EXPECT_EQ(own.entries(), std::vector<std::string>{"Shadow Step (15 MP)"});
    type(own, "xv!");
    EXPECT_EQ(join(own.entries(), ", "), "Potion x2, Phoenix Down, Skill Respec Tome");
    ann->inventory = {};
    BattleMenu empty(fighters, "Ann");
    type(empty, "vvv!");
    EXPECT_EQ(empty.advice(), "No usable items.");
    ann->magic = {};
    // Ann enters a new line-up once her spells are gone, so that the menu meets a fighter who
    // never had any.
    Fighters others;
    others.add(Fighter(ann, {}));
    BattleMenu untaught(others, "Ann");
    type(untaught, "v!");
    EXPECT_EQ(untaught.advice(), "No magic learned yet. What you know is under Skills.");
    EXPECT_FALSE(type(untaught, "v!!").choice);
}

TEST_F(Menu, ItTellsWhatStandsUnderTheCursor) {
    // Each set of keys gets a fresh menu, so they are all counted from the same start.
    const auto advice_after = [&](const char* keys) {
        BattleMenu menu(fighters, "Ann");
        type(menu, keys);
        return menu.advice();
    };
    Actor& orc = **fighters.find("enemy_1");
    orc.hp = 320;
    orc.barriers = {.physical = 1, .magic = 2};
    // The stacks of bleeding are set but must not turn up in the advice, which names the poison
    // and the weakness alone.
    orc.statuses = {{"poison", 2}, {"bleed_stacks", 3}, {"weakened", 1}};
    for (const auto& [keys, expected] : std::vector<std::pair<const char*, const char*>>{
             {"", ""},
             {">", "BOOST x1: 50 % stronger, this once."},
             {">>", "BOOST x2: 100 % stronger, this once."},
             {"!", "Orc can hardly stand. Barriers: 1 red, 2 blue. Poison 2, Weakened 1."},
             {"!v", "Orc is unhurt."},
             {"!x", ""},
             {"vv!", "Increases evasion and speed for 3 turns"},
             {"vvv!", "Restores 50 HP."},
             {"vvv!!", "Ann has 10 of 50 HP. Barriers: 1 red, 1 blue."}}) {
        EXPECT_EQ(advice_after(keys), expected) << keys;
    }
    // After so many orcs she reads exact numbers where she read words before: the same unhurt orc
    // now has 900 of 900.
    ann->monster_kills.set("Orc", KILLS_TO_KNOW);
    EXPECT_EQ(advice_after("!v"), "Orc has 900 of 900 HP.");
}

// Cid joins last, behind Ann and the orcs, so a cursor that merely began at the first friend would
// give Ann. Without a choice the empty target fails the comparison.
TEST_F(Menu, WhatHelpsIsFirstOfferedToOneself) {
    const auto cid = std::make_shared<Player>(0, 0, "Cid");
    cid->magic = {make_fixed_spell("Heal")};
    cid->inventory.add(*find_item("Potion"));
    fighters.add(Fighter(cid, {.hp = 10, .mp = 20}));
    for (const auto& [keys, target] : {std::pair{"v!!!", "Cid"}, {"vvv!!!", "Cid"}, {"!!", "enemy_1"}}) {
        BattleMenu menu(fighters, "Cid");
        EXPECT_EQ(type(menu, keys).choice.value_or(Choice()).target_id, target) << keys;
    }
}

TEST_F(Menu, WhoIsWholeMayDrinkAllTheSame) {
    (*fighters.find("Ann"))->hp = ann->max_hp;
    BattleMenu menu(fighters, "Ann");
    EXPECT_EQ(type(menu, "vvv!!!").choice.value_or(Choice()).name, "Potion");
}

TEST_F(Menu, EveryAbilityOfTheCatalogueCanBeChosenAndDoesSomething) {
    const OwnCatalogue catalogue(game_text());
    Random random(1);
    Fighter& actor = *fighters.find("Ann");
    // Enough mana that the dear spells aren't refused for their price.
    actor->mp = actor->max_mp = 500;
    // Ann suffers from several things at once, or an ability that cures would have nothing to do
    // and seem to be without effect.
    for (const StatusInfo& status : status_table()) {
        if (contains_any(status.key, {"poison", "bleed", "blind", "burned"}))
            apply_status(*actor, {std::string(status.key), 3});
    }
    // With an empty catalogue the loop below would pass without having checked anything.
    ASSERT_GT(load_skilltree_catalog()->abilities.size(), 150u);
    for (const AbilitySpec& spec : load_skilltree_catalog()->abilities) {
        const AbilityPtr ability = create_workup_ability(spec.name, 1, spec.section);
        // The ability is the only one in its list, so the same keys find it each time.
        actor->magic = actor->skills = {};
        (ability->is_spell() ? actor->magic : actor->skills).push_back(ability);
        BattleMenu menu(fighters, "Ann");
        std::optional<Choice> choice = type(menu, ability->is_spell() ? "v!!" : "vv!!").choice;
        // Abilities that need a target give no choice yet after the first keys, and one more press
        // confirms the target. A passive one gives none even then.
        if (!choice) choice = type(menu, "!").choice;
        ASSERT_EQ(choice.has_value(), !spec.passive) << spec.name;
        if (!choice) continue;
        EXPECT_EQ(charge_turns(actor, *choice), spec.cast_time) << spec.name;
        EXPECT_NE(effect_name(choice->anim, choice->type, choice->name), "") << spec.name;

        bool does_something = false;
        // Chance may let a single try come to nothing, so it gets up to forty. The outcomes are
        // only read and never taken over, so the tries start alike.
        for (int tries = 0; tries < 40 && !does_something; ++tries) {
            for (const Report& report : work_out(fighters, actor, *choice, random).reports) {
                const Actor& before = **fighters.find(report.target_id);
                // Healing counts as well, since it is damage below zero. For barriers the report
                // is held against what the fighter has now.
                does_something |= report.damage != 0 || !report.applied_statuses.empty() ||
                                  report.physical_barrier != before.barriers.physical ||
                                  report.magic_barrier != before.barriers.magic || contains(report.text, "cleanse");
            }
        }
        EXPECT_TRUE(does_something) << spec.name;
    }
}

} // namespace
} // namespace qm
