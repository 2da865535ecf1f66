// What the server does to a character lasts, whatever reports of his are on their way.
#include "server/game/numbered_change.h"

#include "characters/stored_bag.h"
#include "server/table.h"

namespace qm {
namespace {

json::array ore(std::int64_t quantity) {
    return {json::object{{"item", item_or_stub("Iron Ore")}, {"quantity", quantity}}};
}

struct NumberedChange : testing::Test {
    void reports(json::object data) {
        data["progress_only"] = true;
        ann.says({{"type", "player_update"}, {"data", std::move(data)}});
    }
    void change(PlayerChange what) {
        apply_change(*table.server, ann.record(), std::move(what));
        table.settle();
    }
    std::int64_t ore_held() { return count_in_bag(ann.record().find("inventory")->as_array(), "iron_ore"); }

    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
};

TEST_F(NumberedChange, AReportThatCrossesItDoesNotUndoIt) {
    reports({{"inventory", ore(5)}});
    change({.gold = -40, .items = {{item_or_stub("Iron Ore"), -2}}});
    EXPECT_EQ(ann.last("player_change").at("n"), 1);
    change({.gold = 7, .stats = {{"STR", 1}}, .set = {{"level", 3}}});
    EXPECT_EQ(write_json(ann.last("player_change")),
              R"({"type":"player_change","n":2,"gold":7,"stats":{"STR":1},"set":{"level":3}})");

    // She has found 100 gold and one more piece meanwhile.
    reports({{"changes_seen", 0}, {"gold", 600}, {"inventory", ore(6)}, {"level", 1}, {"stats", {{"STR", 5}}}});
    EXPECT_EQ(ann.record().whole("gold"), 567);
    EXPECT_EQ(ore_held(), 4);
    EXPECT_EQ(ann.record().whole("level"), 3);
    EXPECT_EQ(ann.record().find("stats")->at("STR"), 6);
    EXPECT_EQ(ann.last("player_update").at("data").at("changes_seen"), 0);

    reports({{"changes_seen", 1}, {"gold", 560}, {"inventory", ore(4)}});
    EXPECT_EQ(ann.record().whole("gold"), 567);
    EXPECT_EQ(ore_held(), 4);
    reports({{"gold", 9}});
    EXPECT_EQ(ann.record().whole("gold"), 9) << "who counts no changes is taken at his word";
    reports({{"changes_seen", 2}, {"gold", 10}, {"level", 4}});
    EXPECT_EQ(ann.record().whole("gold"), 10);
    EXPECT_EQ(ann.record().whole("level"), 4);
}

TEST_F(NumberedChange, TheOthersHearOnlyWhatShows) {
    change({.gold = 5});
    EXPECT_TRUE(bob.heard().empty());
    change({.gold = 5, .set = {{"hp", 3}, {"exp", 4}, {"status_poison", 0}}});
    json::object data = bob.last("player_update").at("data").as_object();
    data.erase("map_epoch");
    EXPECT_EQ(write_json(data), R"({"hp":3,"status_poison":0,"progress_only":true})");
    EXPECT_TRUE(ann.heard("player_update").empty());
}

TEST_F(NumberedChange, StoredMaximaEndWithTheLevelOrClass) {
    for (const auto& [report, kept] :
         {std::pair{json::object{{"level", 1}, {"jobclass", nullptr}}, true},
          std::pair{json::object{{"level", 2}}, false}, std::pair{json::object{{"jobclass", "Mage"}}, false}}) {
        change({.set = {{"max_hp", 60}, {"max_mp", 40}}});
        reports(report);
        EXPECT_EQ(ann.record().find("max_hp") && ann.record().find("max_mp"), kept) << write_json(report);
    }
}

TEST_F(NumberedChange, ReportedMaximaAreToldAndLastUntilTheNextLogin) {
    reports({{"level", 2}, {"max_hp", 77}, {"max_mp", -1}});
    const json::object told = bob.last("player_update").at("data").as_object();
    EXPECT_EQ(told.at("max_hp"), 77);
    EXPECT_FALSE(told.contains("max_mp"));
    ann.leaves();
    EXPECT_FALSE(table.join("Ann").record().find("max_hp"));
}

TEST_F(NumberedChange, ProgressFromBeforeATeleportAndLargeBagsAreTaken) {
    const std::int64_t epoch = table.server->moves.bump_epoch("Ann");
    table.server->moves.bump_epoch("Ann");
    for (const std::int64_t gold : {1, 2}) {
        reports({{"gold", gold}, {"map_epoch", epoch}, {"inventory", json::array{std::string(600'000, 'x')}}});
        EXPECT_EQ(ann.record().whole("gold"), gold);
    }
}

} // namespace
} // namespace qm
