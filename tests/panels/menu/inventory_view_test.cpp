/*
 * Plays through the bag with real clicks and keys: using, wearing, taking off, sorting and
 * scrolling. The fixture gives Ann a known body and a chosen set of items, and its helpers use an
 * item by name and read the visible rows back from the screen. The tests then compare what she
 * sees with her character, with the updates she sends, with what Bob sees or with what a new login
 * finds. The last one leaves the screen aside and holds the gear comparison against the actual
 * change of gear.
 */
#include <gmock/gmock.h>

#include "base/text.h"
#include "characters/equipment.h"
#include "characters/gear_comparison.h"
#include "model/item_catalogue.h"
#include "panels/menu/layout_check.h"
#include "play/play.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

class Bag : public testing::Test {
protected:
    Guest& join(std::initializer_list<const char*> items, std::int64_t level = 20) {
        // Gear, stats and bag are replaced outright, so that the numbers in the tests don't depend
        // on what a new character starts with. With 5 HP there is room for a potion to heal.
        Guest& guest = ground.join("Ann", [&](Player& her) {
            her.level = level;
            her.jobclass = "Warrior";
            her.hp = 5;
            her.gear = {};
            her.stats = BASE_STATS;
            her.inventory = {};
            for (const char* name : items) her.inventory.add(*find_item(name));
        });
        guest.open_menu("INVENTORY");
        // Throws away the updates sent so far, so that a test counts its own from zero.
        guest.sent("player_update");
        return guest;
    }
    static void use(Guest& guest, const char* item) {
        guest.click(fmt::format("{} x", item));
        guest.click("Yes");
    }
    static std::vector<std::string> rows(Guest& guest) {
        std::vector<std::string> names;
        for (const std::string& text : guest.texts()) {
            // An item's row has a count and ends in a bracket, whereas the title of the box under
            // the pointer, such as "Oak Wand [Uncommon]", has no " x" and is passed over. The cut
            // is made at the last " x", so one inside a name would survive.
            if (text.ends_with(']') && contains(text, " x")) names.push_back(text.substr(0, text.rfind(" x")));
        }
        return names;
    }

    Playground ground;
};

TEST_F(Bag, SheDressesDrinksAndUndressesAndOthersSeeIt) {
    Guest& ann = join({"Broken Sword", "Mana Ring", "Arcane Ring", "Party Hat", "Potion", "Potion"});
    Guest& bob = ground.join("Bob");
    // Looks Ann up afresh at each call, so that later checks read what Bob's roster holds by then.
    const auto seen = [&]() -> const Player& { return *bob.net().roster().find("Ann"); };
    const Inventory before = ann.me().inventory;
    for (const char* item : {"Broken Sword", "Mana Ring", "Arcane Ring", "Party Hat", "Potion"}) use(ann, item);
    EXPECT_THAT(ann.sent("player_update"), SizeIs(5));
    EXPECT_THAT(rows(ann), ElementsAre("Potion"));
    EXPECT_EQ(ann.record().at("hp"), 5 + find_item("Potion")->effect);
    EXPECT_EQ(seen().gear, ann.me().gear);

    ground.pass(6s); // the potion's message lies over the menu
    ann.click("VANITY");
    ann.photograph("vanity");
    test::expect_tidy(ann, "VANITY", 580);
    ann.click("Head: Party Hat");
    EXPECT_TRUE(ann.me().gear[GearSlot::vanity_head]); // a click takes nothing off
    ann.press(Key::del);
    EXPECT_TRUE(ann.shows("Unequipped Party Hat."));

    ann.click("STATUS");
    // STR is the base 5 and 2 from the sword; INT is 5 and 4 from the other pieces. Arcane Ring
    // was put on after Mana Ring and yet stands in the first slot.
    for (const char* text : {"STR: 7", "INT: 9", "Accessory 1: Arcane Ring", "Accessory 2: Mana Ring"}) {
        EXPECT_TRUE(ann.shows(text)) << text;
    }
    // Three pieces are left once the hat is off, and U, Enter and Space must remove them, with
    // moves of the cursor in between.
    for (const Key key : {Key::left, Key('u'), Key::end, Key::down, Key::enter, Key('a'), Key::space}) ann.press(key);
    EXPECT_EQ(ann.me().gear, Gear());
    EXPECT_EQ(seen().gear, Gear());
    EXPECT_TRUE(ann.shows("STR: 5") && ann.shows("INT: 5"));
    // Five stacks before and after: the four pieces are back, and of the two potions one remains.
    EXPECT_THAT(ann.me().inventory.stacks, SizeIs(before.stacks.size()));

    ann.sent("player_update");
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("No item equipped in accessory1."));
    EXPECT_THAT(ann.sent("player_update"), IsEmpty());
}

TEST_F(Bag, SheReadsWhatSheWearsNow) {
    Guest& ann = join({"Oak Wand", "Broken Sword"});
    use(ann, "Oak Wand");
    use(ann, "Broken Sword");
    // The second text, with its trailing space, would be found if the message went on after the
    // full stop.
    EXPECT_TRUE(ann.shows("Equipped Broken Sword.") && !ann.shows("Equipped Broken Sword. "));
    ann.photograph("worn");
}

TEST_F(Bag, TwentyQuickChangesOnASlowLineAreWhatTheNextLoginFinds) {
    Guest& ann = join({"Broken Sword", "Oak Wand", "Mana Ring", "Arcane Ring", "Arcane Ring", "Party Hat",
                       "Simple Tome", "Scripture Tome", "Potion", "Potion"});
    ann.delay = 200ms;
    for (int change = 0; change < 20; ++change) {
        // Changes 3, 7, 11, 15 and 19 take something off, the other fifteen use an item. Each
        // third change, from 0 on, picks the last row instead of the first, so both ends of the
        // lists are disturbed.
        const bool undresses = change % 4 == 3;
        ann.click(undresses ? "STATUS" : "INVENTORY");
        for (const Key key : {change % 3 ? Key::home : Key::end, Key::enter}) ann.press(key);
        if (!undresses) ann.press(Key('y'));
    }
    EXPECT_GE(ann.sent("player_update").size(), 17u);
    // Copied before the second passes, so the new login is measured against what she had right
    // after her last change, while answers were still 200 ms behind.
    const Player was = ann.me();
    ground.pass(1s);
    ann.log_in_again();
    EXPECT_EQ(ann.me().inventory, was.inventory);
    EXPECT_EQ(ann.me().gear, was.gear);
    EXPECT_EQ(ann.me().stats, was.stats);
}

TEST_F(Bag, OnlyYesUsesAndARefusalSaysWhy) {
    Guest& ann = join({"Potion", "Oak Wand", "Iron Ore"}, 1);
    const Inventory before = ann.me().inventory;
    // Four ways to say no; in the last one, Right leaves Yes and Enter confirms the other answer.
    // The repeat of the Enter that opened the question must not answer it, or the question would
    // be gone before the check.
    for (const auto& keys : {std::vector{Key('n')}, {Key::backspace}, {Key::escape}, {Key::right, Key::enter}}) {
        ann.key_down(Key::enter);
        ann.key_repeats(Key::enter);
        ann.key_up(Key::enter);
        EXPECT_TRUE(ann.shows("Use Potion?"));
        for (const Key key : keys) ann.press(key);
        EXPECT_FALSE(ann.shows("Use Potion?"));
    }
    use(ann, "Iron Ore");
    use(ann, "Oak Wand");
    EXPECT_TRUE(ann.shows("Oak Wand requires level 6."));
    EXPECT_EQ(ann.me().inventory, before);
    EXPECT_THAT(ann.sent("player_update"), IsEmpty());
}

TEST_F(Bag, QuestionAndCursorStayOnTheirItemWhenTheBagChanges) {
    Guest& ann = join({"Iron Ore", "Potion", "Oak Wand", "Mana Ring"});
    Inventory& bag = ann.net().roster().local()->inventory;
    bag.unreadable.push_back("a riddle");
    // The question is about Potion in row 1. Taking the ore away moves Potion to row 0 and Oak
    // Wand to row 1, so an answer that went by row would put on the wand.
    for (const Key key : {Key::down, Key::enter}) ann.press(key);
    bag.take_one(0);
    ann.press(Key('y'));
    EXPECT_THAT(rows(ann), ElementsAre("Oak Wand", "Mana Ring"));
    EXPECT_EQ(ann.me().hp, 5 + find_item("Potion")->effect);

    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Use Oak Wand?"));
    // Now the item asked about is itself gone. Yes must then do nothing, rather than fall to Mana
    // Ring, which has moved into its row.
    bag.take_one(0);
    ann.press(Key('y'));
    EXPECT_FALSE(ann.shows("Use "));
    EXPECT_EQ(ann.me().gear, Gear());
    ann.click("SORT");
    EXPECT_THAT(bag.unreadable, SizeIs(1));
}

TEST_F(Bag, TabsFilterAndKeepTheirCursorAndSortingLasts) {
    Guest& ann = join({"Iron Ore", "Potion", "Mana Ring", "Party Hat", "Oak Wand", "Broken Sword"});
    ann.press(Key::tab);
    EXPECT_THAT(rows(ann), ElementsAre("Mana Ring", "Party Hat", "Oak Wand", "Broken Sword"));
    // Two notches move the cursor from Mana Ring to Oak Wand. After the visit to Crafting, Enter
    // must ask about Oak Wand again, which shows that the tab kept its cursor.
    ann.wheel(-2);
    ann.click("Crafting");
    EXPECT_THAT(rows(ann), ElementsAre("Iron Ore"));
    for (const Key key : {Key::right, Key::right, Key::enter}) ann.press(key);
    EXPECT_TRUE(ann.shows("Use Oak Wand?"));
    for (const Key key : {Key::escape, Key::left}) ann.press(key);

    ann.click("SORT");
    ann.log_in_again();
    ann.open_menu("INVENTORY");
    EXPECT_THAT(rows(ann), ElementsAre("Broken Sword", "Oak Wand", "Party Hat", "Mana Ring", "Potion", "Iron Ore"));
}

TEST_F(Bag, AFullBagScrollsAndFitsItsPanel) {
    Guest& ann = join({});
    EXPECT_TRUE(ann.shows("No items in this tab."));
    ann.net().change_character([](Player& me) {
        for (const CatalogueEntry& entry : item_catalogue()) me.inventory.add(*entry.item, 12);
        Item monster = *find_item("Oak Wand");
        monster.name = std::string(5000, 'W');
        me.inventory.add(monster);
    });
    // End reaches the item with the name of 5000 letters, and Page Down has nowhere further to go.
    // The question must shorten that name to fit.
    for (const Key key : {Key::end, Key::page_down, Key::enter}) ann.press(key);
    EXPECT_THAT(rows(ann), SizeIs(15));
    EXPECT_TRUE(ann.shows("Use WWW"));
    test::expect_tidy(ann, "INVENTORY", 580);
    ann.photograph("inventory_question");

    for (const Key key : {Key::escape, Key::page_up, Key::page_up}) ann.press(key);
    ann.point({500, 260});
    ann.photograph("inventory");
}

TEST_F(Bag, ASwipeScrollsItAndATapChooses) {
    Guest& ann = join({});
    ann.net().change_character([](Player& me) {
        for (const CatalogueEntry& entry : item_catalogue()) me.inventory.add(*entry.item);
    });
    ann.frame();
    const std::string tenth = rows(ann).at(9);
    // Dragging 240 pixels upward carries nine rows out of sight. Lifting the finger at the end
    // must not count as a tap, so no question may open.
    ann.drag({500, 400}, {500, 160});
    EXPECT_EQ(rows(ann).front(), tenth);
    EXPECT_FALSE(ann.shows("Use "));
    ann.click(tenth + " x1");
    EXPECT_TRUE(ann.shows(fmt::format("Use {}?", tenth)));
}

TEST_F(Bag, WhatCameOfAnItemIsSaid) {
    Guest& ann = join({"Skill Respec Tome", "Skill Respec Tome", "Potion"});
    use(ann, "Skill Respec Tome");
    EXPECT_TRUE(ann.shows("Ann's skill tree was reset."));
    use(ann, "Potion");
    EXPECT_TRUE(ann.shows("Ann heals 50 HP!"));
}

TEST_F(Bag, TheBoxUnderThePointerComparesWithWhatIsWorn) {
    Guest& ann = join({"Broken Sword", "Oak Wand", "Potion"});
    use(ann, "Broken Sword");
    ann.point(ann.place_of("Oak Wand x1").value().centre());
    const std::vector<std::string> texts = ann.texts();
    // The sword worn gives STR 2 and INT 0, the wand STR 0 and INT 3, hence -2 and +3.
    EXPECT_THAT(texts, testing::IsSupersetOf({"Oak Wand [Uncommon]", "LEVEL REQ: 6", "CURRENTLY: BROKEN SWORD",
                                              "STR:", "0 (-2)", "INT:", "3 (+3)"}));
    EXPECT_FALSE(ann.shows("LCK:"));
    ann.point(ann.place_of("Potion x1").value().centre());
    EXPECT_FALSE(ann.shows("SLOT:"));
}

// He puts on the whole catalogue, one piece over the other, so that most of them displace something.
TEST_F(Bag, TheComparisonForetellsWhatEveryPieceOfGearDoes) {
    const PaperDoll* doll = join({}).play().around.paper_doll;
    Player player(0, 0);
    player.level = 99;
    // The rows of a comparison tell of the pieces alone, so the bonuses of active sets are taken
    // out of the stats on both sides; the sets are checked separately below.
    const auto without_sets = [&] {
        Tally stats = player.stats;
        for (const auto& [set, bonus] : player.active_set_bonuses) stats.add_all(bonus, -1);
        return stats;
    };
    int pieces = 0;
    for (const CatalogueEntry& entry : item_catalogue()) {
        const Item& item = *entry.item;
        SCOPED_TRACE(item.name);
        player.inventory = {.stacks = {{item, 1}}, .unreadable = {}};
        const std::optional<GearComparison> told = compare_gear(player, item, doll);
        // Sets and stats are copied before equip_item changes them. The gear itself is carried
        // over from round to round.
        const auto sets = player.active_set_bonuses;
        Tally expected = without_sets();
        ASSERT_EQ(equip_item(player, 0, doll).done, told.has_value());
        if (!told) continue;
        ++pieces;

        EXPECT_EQ(player.gear[told->slot], item);
        // The bag held this one item, so whatever lies in it now is the piece displaced, and an
        // empty bag stands for none.
        EXPECT_EQ(player.inventory.stacks.empty() ? "" : player.inventory.stacks.back().item.name, told->displaced);
        for (const GearComparison::Row& row : told->rows) expected.add(row.stat, row.offered - row.current);
        for (const auto& [stat, value] : without_sets()) EXPECT_EQ(value, expected[stat]) << stat;
        std::vector<std::string> broken;
        for (const auto& [set, bonus] : sets) {
            if (!player.active_set_bonuses.contains(set)) broken.push_back(set);
        }
        EXPECT_EQ(told->broken_sets, broken);
        if (!item.set_id.empty()) {
            EXPECT_EQ(told->set_pieces >= item.set_size, player.active_set_bonuses.contains(item.set_id));
        }
    }
    // Rounds without a comparison are skipped, so this makes sure that enough pieces were really
    // tried.
    EXPECT_GT(pieces, 100);
}

} // namespace
} // namespace qm
