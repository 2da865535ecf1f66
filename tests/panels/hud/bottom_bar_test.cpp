/*
 * Exercises the quick slots at the bottom of the screen, first with potions and then with healing
 * spells cast outside a fight. A slot is used by click or number key; a spell for one friend then
 * waits for a target, while one for the whole party goes off at once. Results are compared between
 * the player in play, the stored record and what the screen shows. The FieldSpells tests share a
 * party of a healer and a wounded friend.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "characters/skill_points.h"
#include "model/item_catalogue.h"
#include "play/play.h"
#include "rules/field_spells.h"
#include "rules/skilltree_system.h"
#include "tools/playground.h"
#include "world/world.h"

namespace qm {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

constexpr Point FIRST_ITEM{512, 743}, SECOND_ITEM{560, 743}, FIRST_SPELL{672, 743};
constexpr const char* HEAL = "Warm Hands";

void wounded(Player& player) { player.hp = 5; }

// The tests count from these numbers: 20 hp and 40 mp. A failed ASSERT here leaves this function
// but not the test that called it.
void healer(Player& player) {
    player.jobclass = "Cleric";
    player.level = player.skill_points_total = 10;
    player.hp = 20;
    player.mp = 40;
    const ActionResult learned = spend_skill_point(player, HEAL);
    ASSERT_TRUE(known_spell(player, HEAL)) << learned.text;
}

Point figure_of(Guest& guest, const char* who) {
    return guest.play().world.on_screen(who, guest.play().layout.screen).value().centre();
}

TEST(BottomBar, AClickOnAPotionHealsAndCountsDown) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) {
        wounded(her);
        her.inventory = {};
        // Three items that the first slot passes over come first, so the Potion is the bag's
        // fourth stack and the record's index 3.
        for (const char* name : {"Phoenix Down", "Iron Ore", "Skill Respec Tome"}) her.inventory.add(*find_item(name));
        her.inventory.add(*find_item("Potion"), 2);
    });
    ann.click(FIRST_ITEM);
    EXPECT_GT(ann.me().hp, 5);
    EXPECT_TRUE(ann.shows(fmt::format("HP {}/", ann.me().hp)));
    EXPECT_EQ(ann.record().at("hp"), ann.me().hp);
    EXPECT_EQ(ann.record().at("inventory").at(3).at("quantity"), 1);

    ann.click(SECOND_ITEM);
    EXPECT_TRUE(ann.shows("Quick consumable 2 is empty."));
    ann.key_down(Key('1'));
    ann.frame();
    EXPECT_TRUE(ann.shows("Ann heals 0 HP!"));
    EXPECT_EQ(ann.me().inventory.stacks.size(), 3u) << "she has drunk it all the same";
    ann.click(FIRST_SPELL);
    EXPECT_TRUE(ann.shows("Quick cast 1 is empty."));
}

TEST(BottomBar, WhatHealsComesFirstAndAnEmptiedSlotStaysEmptyForAMoment) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) {
        wounded(her);
        her.mp = 0;
        her.inventory = {};
        // The Potion stands last in the bag yet is drunk first; after the pause an Elixir has
        // moved into slot 1, which the rise of mp from 0 proves.
        for (const char* name : {"Antidote", "Elixir", "Elixir", "Potion"}) her.inventory.add(*find_item(name));
    });
    ann.press(Key('1'));
    EXPECT_GT(ann.me().hp, 5);
    ann.press(Key('1')); // once more, in a hurry
    EXPECT_TRUE(ann.shows("Quick consumable 1 is empty."));
    EXPECT_EQ(ann.me().mp, 0);
    ground.pass(2s);
    ann.press(Key('1'));
    EXPECT_GT(ann.me().mp, 0);
}

TEST(BottomBar, MenuOpensTheMenu) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.click("MENU");
    EXPECT_TRUE(ann.shows("LOGOUT"));
}

class FieldSpells : public testing::Test {
protected:
    // Runs after the members below are made, so both guests exist when Ann takes Bob into her
    // party and he is put two steps to her side.
    FieldSpells() {
        ann.lead(bob);
        bob.go_to("wendlemoor", {ann.me().x + 2, ann.me().y});
    }

    // The order counts: both guests are made in ground, and the cost is read from Ann once healer
    // has taught her the spell.
    Playground ground;
    Guest &ann = ground.join("Ann", healer), &bob = ground.join("Bob", wounded);
    // 0 if the spell was not learned, so a failed setup does not follow a null pointer.
    const std::int64_t cost = known_spell(ann.me(), HEAL) ? known_spell(ann.me(), HEAL)->facts().cost : 0;
};

TEST_F(FieldSpells, AClickOnAFriendHealsHimEverywhereAndCostsOnce) {
    // With the traffic delayed, the second click on Bob comes while the first cast is on its way;
    // the price must still be paid once.
    ann.delay = 100ms;
    ann.click(FIRST_SPELL);
    EXPECT_TRUE(ann.shows("Click a target to cast Warm Hands."));
    ann.point(figure_of(ann, "Bob"));
    ann.photograph("aiming");
    ann.click(figure_of(ann, "Bob"));
    ann.click(figure_of(ann, "Bob"));
    ground.pass(1s);

    EXPECT_GT(bob.me().hp, 5);
    EXPECT_EQ(bob.record().at("hp"), bob.me().hp);
    EXPECT_EQ(ann.net().roster().find("Bob")->hp, bob.me().hp);
    EXPECT_TRUE(ann.shows("heals Bob"));
    EXPECT_EQ(ann.me().hp, 20);
    EXPECT_EQ(ann.me().mp, 40 - cost);
    EXPECT_EQ(ann.record().at("mp"), 40 - cost);
}

TEST_F(FieldSpells, KeysChooseTheTargetAndNobodyWalksMeanwhile) {
    const std::int64_t x = ann.me().x;
    // With two in the party, two steps to the right lead from Ann to Bob and back.
    for (const Key key : {Key('4'), Key::right, Key::right, Key::space}) ann.press(key); // round to herself
    EXPECT_GT(ann.me().hp, 20);
    EXPECT_EQ(ann.record().at("hp"), ann.me().hp);
    EXPECT_EQ(ann.record().at("mp"), 40 - cost);
    EXPECT_THAT(ann.sent("field_spell"), IsEmpty());

    for (const Key key : {Key('4'), Key::left, Key::escape}) ann.press(key);
    EXPECT_TRUE(ann.shows("Spell cancelled."));
    EXPECT_FALSE(ann.shows("LOGOUT"));
    for (const Key key : {Key('4'), Key::left, Key::space}) ann.press(key);
    ground.pass(500ms);
    EXPECT_GT(bob.me().hp, 5);
    EXPECT_EQ(ann.me().x, x);
}

TEST_F(FieldSpells, ASpellFromTheMenuIsAimedByKeysToo) {
    ann.open_menu("MAGIC");
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Click a target to cast Warm Hands. Left and Right"));
    for (const Key key : {Key::right, Key::enter}) ann.press(key);
    ground.pass(500ms);
    EXPECT_GT(bob.me().hp, 5);
}

TEST_F(FieldSpells, WhatIsForAllHealsTheWholePartyAtOnceAndForOnePrice) {
    constexpr const char* SOUP = "Soup for Everyone";
    ann.net().change_character([](Player& her) { spend_skill_point(her, SOUP); });
    ground.pass(100ms);
    // Read after the spell is learned, so that the cast alone lies between before and after.
    const std::int64_t hers = ann.me().hp, mana = ann.me().mp;
    ann.press(Key('4'));
    ground.pass(100ms);
    EXPECT_GT(ann.me().hp, hers);
    EXPECT_GT(bob.me().hp, 5);
    EXPECT_EQ(bob.record().at("hp"), bob.me().hp);
    EXPECT_EQ(ann.me().mp, mana - known_spell(ann.me(), SOUP)->facts().cost);
    EXPECT_TRUE(ann.shows("Ann uses Soup for Everyone for the whole party."));
    EXPECT_TRUE(bob.shows("Ann uses Soup for Everyone and heals Bob"));
    bob.photograph("healed_by_a_friend");
    EXPECT_FALSE(ann.play().aim());
}

TEST_F(FieldSpells, AForgedOneChangesNothing) {
    Guest& cy = ground.join("Cyd", wounded);
    // Sends the packet past the game's own aiming and expects a refusal with no record changed.
    // Mana is read afresh because a later case lowers it.
    const auto forge = [&](json::value target, json::value spell, const char* answer) {
        const json::value mana = ann.record().at("mp");
        ann.sends({{"type", "field_spell"}, {"target_id", target}, {"spell_name", spell}});
        EXPECT_THAT(ann.play().status().text, HasSubstr(answer));
        EXPECT_EQ(ann.record().at("mp"), mana) << answer;
        EXPECT_EQ(ann.record().at("hp"), 20) << answer;
        EXPECT_EQ(bob.record().at("hp"), 5) << answer;
        EXPECT_EQ(cy.record().at("hp"), 5) << answer;
    };
    forge("Bob", "Greater Heal", "invalid spell");
    forge("Cyd", HEAL, "not in your party");
    forge("Bob", json::array{1}, "invalid spell");
    forge("Ann", HEAL, "not in your party");
    // One short of the price.
    ann.net().change_character([this](Player& her) { her.mp = cost - 1; });
    ann.frame();
    forge("Bob", HEAL, "Ann doesn't have enough MP!");
    // Ann is still short of mp here, so Bob's fight is looked at before her mana.
    bob.sends({{"type", "player_update"}, {"data", {{"progress_only", true}, {"in_combat", true}}}});
    forge("Bob", HEAL, "Bob is in combat.");
}

} // namespace
} // namespace qm
