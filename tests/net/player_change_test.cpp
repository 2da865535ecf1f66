// What the client takes from the server about its own character.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "model/item_catalogue.h"
#include "net/screen.h"

namespace qm {
namespace {

// Plain figures in a change are differences: 100 - 40 leaves 60 gold and 5 - 2 leaves 3 ore. What
// stands under "set" replaces the old value instead.
TEST(OwnCharacter, AChangeAddsToWhatHeHasNowAndReportsNameIt) {
    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    ann->gold = 100;
    ann->inventory.add(*find_item("Iron Ore"), 5);
    screen.client.report_progress({.stats = true});
    EXPECT_EQ(screen.last_sent("player_update")["data"].at("changes_seen"), 0);

    screen.hear(R"({"type":"player_change","n":1,"gold":-40,"stats":{"STR":1},
                    "items":[{"item":{"name":"Iron Ore"},"quantity":-2}],"set":{"level":3,"max_hp":99,"hp":99}})");
    EXPECT_EQ(ann->gold, 60);
    EXPECT_EQ(ann->stats["STR"], 6);
    EXPECT_EQ(ann->inventory.stacks.at(0).quantity, 3);
    EXPECT_EQ(ann->hp, 99);
    EXPECT_THAT(screen.world.notes(), testing::ElementsAre("Ann reaches level 3"));
    // The report now names change 1 as seen, which tells the server that these figures already
    // contain it.
    screen.client.report_progress({.stats = true});
    EXPECT_EQ(screen.last_sent("player_update")["data"].at("changes_seen"), 1);
}

TEST(OwnCharacter, AChangeOfTheBagLeavesAloneWhatThisProgramCantRead) {
    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    // An entry with a list for its colour and a word for its quantity is kept as raw JSON beside
    // the stacks, and must come through a change untouched.
    const json::array unreadable{parse_json(R"({"item":{"name":"Glass Eel","colour":[1,2]},"quantity":"some"})")};
    ann->inventory.unreadable = unreadable;
    // A seller's record may only name his item, as an operator has written it.
    screen.hear(R"({"type":"player_change","n":1,"items":[{"item":{"name":"Potion"},"quantity":2}]})");
    EXPECT_EQ(ann->inventory.unreadable, unreadable);
    // The packet gave no more than a name, so the rest of the item has to come from the catalogue
    // for the stacks to be equal.
    const std::vector<StackedItem> potions{{*find_item("Potion"), 2}};
    EXPECT_EQ(ann->inventory.stacks, potions);

    // A number can't serve as the inventory, and the Wax sent along with it doesn't get into the
    // bag either.
    screen.hear(
        R"({"type":"player_change","n":2,"items":[{"item":{"name":"Wax"},"quantity":2}],"set":{"inventory":7}})");
    EXPECT_EQ(ann->inventory.stacks, potions) << "that is no bag";
}

// Gold, level, bag and gear in such an update are ignored with or without changes_seen; taking
// them would undo what he has gained or spent since.
TEST(OwnCharacter, NoUpdateBringsOldBelongingsBack) {
    for (const bool echo : {true, false}) {
        Screen screen;
        const PlayerPtr ann = screen.log_in("Ann");
        ann->gold = 100;
        ann->hp = 20;
        ann->inventory.add(*find_item("Iron Ore"), 5);
        screen.hear(fmt::format(R"({{"type":"player_update","player_id":"Ann","data":{{{}"progress_only":true,"gold":1,
            "level":9,"inventory":[],"boots":{{"name":"Clogs","type":"equipment","effect":0}},"hp":7,"is_gm":true}}}})",
                                echo ? R"("changes_seen":0,)" : ""));
        EXPECT_EQ(ann->gold, 100);
        EXPECT_EQ(ann->level, 1);
        EXPECT_EQ(ann->inventory.stacks.size(), 1U);
        EXPECT_FALSE(ann->gear[GearSlot::boots]);
        // Only hp depends on changes_seen: with it he keeps his 20, without it he takes the 7.
        EXPECT_EQ(ann->hp, echo ? 20 : 7);
        EXPECT_TRUE(ann->staff.is_gm);
    }
}

} // namespace
} // namespace qm
