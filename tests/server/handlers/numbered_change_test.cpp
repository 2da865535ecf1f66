// What the server does to a character lasts, whatever reports of his are on their way.
#include "server/game/numbered_change.h"

#include "characters/stored_bag.h"
#include "server/table.h"

namespace qm {
namespace {

// A whole bag with a single stack in it. In a report it stands for everything that she holds, not
// for something added.
json::array ore(std::int64_t quantity) {
    return {json::object{{"item", item_or_stub("Iron Ore")}, {"quantity", quantity}}};
}

// Sets reports of a client against changes that the server makes on its own. The server numbers
// its changes, and a report says with changes_seen how many of them its sender knew. Those that
// she had not seen are applied again on top of what she reports, so neither side's doing gets
// lost.
struct NumberedChange : testing::Test {
    void reports(json::object data) {
        data["progress_only"] = true;
        ann.says({{"type", "player_update"}, {"data", std::move(data)}});
    }
    void change(PlayerChange what) {
        // The change is made directly and not by a packet, so the table has to settle before a
        // test reads what the seats have heard.
        apply_change(*table.server, ann.record(), std::move(what));
        table.settle();
    }
    std::int64_t ore_held() { return count_in_bag(ann.record().find("inventory")->as_array(), "iron_ore"); }

    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
};

TEST_F(NumberedChange, AReportThatCrossesItDoesNotUndoIt) {
    reports({{"inventory", ore(5)}});
    // The first change, number 1. The next one is number 2, and its packet names only the parts
    // that it has, so no items appear there.
    change({.gold = -40, .items = {{item_or_stub("Iron Ore"), -2}}});
    EXPECT_EQ(ann.last("player_change").at("n"), 1);
    change({.gold = 7, .stats = {{"STR", 1}}, .set = {{"level", 3}}});
    EXPECT_EQ(write_json(ann.last("player_change")),
              R"({"type":"player_change","n":2,"gold":7,"stats":{"STR":1},"set":{"level":3}})");

    // She has found 100 gold and one more piece meanwhile.
    reports({{"changes_seen", 0}, {"gold", 600}, {"inventory", ore(6)}, {"level", 1}, {"stats", {{"STR", 5}}}});
    // Neither change was seen, so both go on top: 600 - 40 + 7 = 567 gold and 6 - 2 = 4 pieces of
    // ore. The level is set and not added, so the 3 replaces her 1, and STR becomes 5 + 1.
    EXPECT_EQ(ann.record().whole("gold"), 567);
    EXPECT_EQ(ore_held(), 4);
    EXPECT_EQ(ann.record().whole("level"), 3);
    EXPECT_EQ(ann.record().find("stats")->at("STR"), 6);
    EXPECT_EQ(ann.last("player_update").at("data").at("changes_seen"), 0);

    // The first change is already in these numbers, so only the second one is added: 560 + 7 =
    // 567, and the ore stays at 4.
    reports({{"changes_seen", 1}, {"gold", 560}, {"inventory", ore(4)}});
    EXPECT_EQ(ann.record().whole("gold"), 567);
    EXPECT_EQ(ore_held(), 4);
    reports({{"gold", 9}});
    EXPECT_EQ(ann.record().whole("gold"), 9) << "who counts no changes is taken at his word";
    // Both are seen and nothing goes on top, so her own gold and level stand.
    reports({{"changes_seen", 2}, {"gold", 10}, {"level", 4}});
    EXPECT_EQ(ann.record().whole("gold"), 10);
    EXPECT_EQ(ann.record().whole("level"), 4);
}

TEST_F(NumberedChange, WhatSheHasJustFoundStaysWhateverComesBackMeanwhile) {
    const auto ware = [](int number) { return item_or_stub(fmt::format("Ware {}", number)); };
    json::array bag;
    for (int i = 0; i < 160; ++i) bag.push_back(json::object{{"item", ware(i)}, {"quantity", 1}});
    reports({{"inventory", bag}});
    // Twenty changes that she has not seen, each bringing back one piece of a ware of which she
    // already has one.
    for (int i = 140; i < 160; ++i) change({.items = {{ware(i), 1}}}); // listings that nobody wanted
    bag.push_back(json::object{{"item", item_or_stub("Gem")}, {"quantity", 1}});
    reports({{"changes_seen", 0}, {"inventory", bag}});

    const json::array& held = ann.record().find("inventory")->as_array();
    // 160 wares and the gem. The pieces that came back join the stacks that are there and take no
    // place of their own, so they cannot push out the gem at the end.
    EXPECT_EQ(held.size(), 161U);
    for (const auto& [name, count] : {std::pair{"Gem", 1}, {"Ware 139", 1}, {"Ware 140", 2}, {"Ware 159", 2}}) {
        EXPECT_EQ(count_in_bag(held, name), count) << name;
    }
}

// What is different in a long bag is told by itself.
TEST_F(NumberedChange, AReportOfSingleStacksAddsToWhatTheServerHasDoneMeanwhile) {
    const json::object gem = item_or_stub("Gem");
    // Here the quantities are differences from what she had, not what she holds, so they may be
    // negative.
    const auto items = [&](std::int64_t ores, std::int64_t gems) {
        return json::array{json::object{{"item", item_or_stub("Iron Ore")}, {"quantity", ores}},
                           json::object{{"item", gem}, {"quantity", gems}}};
    };
    reports({{"inventory", ore(5)}, {"changes_seen", 0}});
    change({.items = {{item_or_stub("Iron Ore"), -2}}});
    reports({{"items", items(-1, 4)}, {"changes_seen", 0}});
    // 5 - 2 by the server - 1 by her. A difference is added to what the server holds, so the
    // unseen change is not taken off a second time.
    EXPECT_EQ(ore_held(), 2);
    EXPECT_EQ(count_in_bag(ann.record().find("inventory")->as_array(), "Gem"), 4);

    ann.clear();
    // By her own count she had 4 and could use 3. The server has only 2, so it leaves them as they
    // are and sends her the whole bag to start from again.
    reports({{"items", items(-3, 0)}, {"changes_seen", 0}});
    EXPECT_EQ(ore_held(), 2) << "she has used what was no longer there";
    EXPECT_TRUE(ann.last("player_change").at("set").as_object().contains("inventory"));
    // A single item with a name of 9'000 characters. The record stays smaller than that, so the
    // item has not been kept.
    const json::object wall{{"name", std::string(9'000, 'x')}};
    reports({{"items", {json::object{{"item", wall}, {"quantity", 1}}}}, {"changes_seen", 99}});
    EXPECT_LT(ann.record().size(), 9'000U);
}

// A helm that she wears while it is sold.
struct WornMeanwhile : NumberedChange {
    // Starts each case anew with 500 gold and the helm in the bag. A count of 99 is higher than
    // that of any change made, so nothing from an earlier case is applied again. Then the server
    // takes 400 gold and the helm, which leaves 100 gold and an empty bag.
    void sell_it() {
        reports({{"changes_seen", 99}, {"gold", 500}, {"inventory", json::array{stack}}, {"stats", bare}});
        change({.gold = -400, .items = {{helm, -1}}});
    }
    // The same end is expected whatever she reported: the helm is neither in the bag nor on her
    // head, and its DEF is gone too.
    void expect_sold(std::string_view how) {
        const PlayerRecord& record = ann.record();
        EXPECT_EQ(record.whole("gold"), 100) << how;
        EXPECT_TRUE(record.find("inventory")->as_array().empty()) << how;
        EXPECT_FALSE(record.find("helmet")) << how;
        EXPECT_EQ(record.find("stats")->at("DEF"), 5) << how;
    }

    // The helm gives 2 DEF, the difference between stats and bare. What was taken is the same
    // stack as a difference of -1, for reports that name single stacks.
    const json::object helm = item_or_stub("Iron Helm"), stack{{"item", helm}, {"quantity", 1}},
                       taken{{"item", helm}, {"quantity", -1}};
    const json::object stats{{"STR", 5}, {"DEF", 7}}, bare{{"STR", 5}, {"DEF", 5}};
};

TEST_F(WornMeanwhile, NoReportBringsBackWhatWasTaken) {
    const json::array none;
    // Each is told in one report or in several, and all of them left before she heard.
    const std::pair<const char*, std::vector<json::object>> cases[] = {
        {"worn", {{{"inventory", none}, {"helmet", helm}, {"stats", stats}}}},
        {"worn and taken off",
         {{{"inventory", none}, {"helmet", helm}, {"stats", stats}},
          {{"inventory", {stack}}, {"helmet", nullptr}, {"stats", bare}}}},
        {"first the bag", {{{"inventory", none}}, {{"helmet", helm}, {"stats", stats}}}},
        {"first the gear", {{{"helmet", helm}, {"stats", stats}}, {{"inventory", none}}}},
        {"sold in a shop", {{{"inventory", none}, {"gold", 570}}, {{"gold", 550}}}},
        {"the gold is spent", {{{"inventory", {stack, "Rope"}}, {"gold", 399}}}},
        {"worn, by its stack", {{{"items", {taken}}, {"helmet", helm}, {"stats", stats}}}},
        {"sold in a shop, by its stack", {{{"items", {taken}}, {"gold", 570}}, {{"gold", 550}}}},
    };
    // Takes each report by value, because it is changed before it is sent. With changes_seen 0
    // each one counts as sent before the sale was heard of. In the shop cases the 70 gold for a
    // helm that was already gone do not count. With 399 gold left the 400 could not be paid, so
    // that report is not taken, and the rope goes with it.
    for (const auto& [how, told] : cases) {
        sell_it();
        for (json::object report : told) {
            report["changes_seen"] = 0;
            reports(std::move(report));
        }
        expect_sold(how);
        // After such a report she is sent whole values and not differences, since her own numbers
        // have gone astray and a difference would build on them.
        const json::object set = ann.last("player_change").at("set").as_object();
        EXPECT_EQ(set.at("gold"), 100) << how;
        EXPECT_TRUE(set.at("inventory").as_array().empty() && set.at("helmet").is_null()) << how;
    }
}

TEST_F(WornMeanwhile, WhatSheHasLearntCountsAndHerSpoilsComeOnceMore) {
    sell_it();
    const json::object rope{{"name", "Rope"}, {"type", "material"}, {"effect", 0}};
    // What the server knows of her victory before she reports it. The spoils can be given from
    // here even if the report that brings them cannot be taken as it is.
    table.server->unreported_winnings.add("Ann", {.exp = 40, .gold = 9, .loot = {rope}}, 0);
    reports({{"changes_seen", 0}, {"inventory", json::array()}, {"helmet", helm}, {"stats", stats}});
    // The victory, with a new level that has made her stronger.
    reports({{"changes_seen", 0},
             {"level", 2},
             {"exp", 3},
             {"gold", 509},
             {"helmet", helm},
             {"inventory", {json::object{{"item", rope}, {"quantity", 1}}}},
             {"stats", {{"STR", 6}, {"DEF", 8}}}});
    const PlayerRecord& record = ann.record();
    // The level and the STR that came with it are kept. Of her DEF 8 the 2 of the helm go, which
    // leaves 6. The gold is 500 - 400 + 9 = 109, and the 9 reach her as a change of their own.
    EXPECT_EQ(record.whole("level"), 2);
    EXPECT_EQ(record.find("stats")->at("STR"), 6);
    EXPECT_EQ(record.find("stats")->at("DEF"), 6);
    EXPECT_EQ(record.whole("gold"), 109);
    EXPECT_EQ(count_in_bag(record.find("inventory")->as_array(), "Rope"), 1);
    EXPECT_EQ(ann.last("player_change").at("gold"), 9);
}

TEST_F(NumberedChange, TheOthersHearOnlyWhatShows) {
    // Gold alone is nobody else's business, so Bob hears nothing at all.
    change({.gold = 5});
    EXPECT_TRUE(bob.heard().empty());
    change({.gold = 5, .set = {{"hp", 3}, {"exp", 4}, {"status_poison", 0}}});
    json::object data = bob.last("player_update").at("data").as_object();
    // The epoch is not what is tested, and without it the rest can be compared as text. Of the
    // three fields set, exp is held back from the others.
    data.erase("map_epoch");
    EXPECT_EQ(write_json(data), R"({"hp":3,"status_poison":0,"progress_only":true})");
    // Ann hears of it as a player_change. An update on top would tell her the same thing twice.
    EXPECT_TRUE(ann.heard("player_update").empty());
}

TEST_F(NumberedChange, StoredMaximaEndWithTheLevelOrClass) {
    // The first report repeats what she already is, which must not count as a change of level or
    // class. The other two do change something.
    for (const auto& [report, kept] :
         {std::pair{json::object{{"level", 1}, {"jobclass", nullptr}}, true},
          std::pair{json::object{{"level", 2}}, false}, std::pair{json::object{{"jobclass", "Mage"}}, false}}) {
        change({.set = {{"max_hp", 60}, {"max_mp", 40}}});
        reports(report);
        // True only if both are there, so for a report that ends them one missing is enough to
        // pass.
        EXPECT_EQ(ann.record().find("max_hp") && ann.record().find("max_mp"), kept) << write_json(report);
    }
}

TEST_F(NumberedChange, ReportedMaximaAreToldAndLast) {
    // The new level ends the stored maxima, so the 77 that comes in the same report has to be
    // stored after that. A negative maximum is not passed on.
    reports({{"level", 2}, {"max_hp", 77}, {"max_mp", -1}});
    const json::object told = bob.last("player_update").at("data").as_object();
    EXPECT_EQ(told.at("max_hp"), 77);
    EXPECT_FALSE(told.contains("max_mp"));
    ann.leaves();
    EXPECT_EQ(table.join("Ann").record().whole("max_hp"), 77);
}

TEST_F(NumberedChange, ProgressFromBeforeATeleportAndLargeBagsAreTaken) {
    const std::int64_t epoch = table.server->moves.bump_epoch("Ann");
    // The second bump makes the remembered epoch an old one, as in a report that left before a
    // teleport.
    table.server->moves.bump_epoch("Ann");
    const json::array bag(100, json::value(std::string(1'000, 'x')));
    // Two such reports, each with about 100'000 characters of bag. The second has to be taken as
    // well, so the first may not have used up what she is allowed to send.
    for (const std::int64_t gold : {1, 2}) {
        reports({{"gold", gold}, {"map_epoch", epoch}, {"inventory", bag}});
        EXPECT_EQ(ann.record().whole("gold"), gold);
    }
}

} // namespace
} // namespace qm
