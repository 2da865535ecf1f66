// What clients report of their characters: what the record takes, and what the others hear of it.
#include <map>

#include "base/readable_json.h"
#include "characters/character_keys.h"
#include "characters/skill_points.h"
#include "characters/snapshot.h"
#include "model/item_catalogue.h"
#include "rules/fighters.h"
#include "server/handlers/revive.h"
#include "server/table.h"

namespace qm {
namespace {

// Sends Ann's player_update reports and checks what her record takes, what her party companion Bob
// hears and what the stranger Tam hears. The helper reports empties Ann's and Bob's seats, sends
// one update and returns the data Bob heard last, so an empty object means that nothing was passed
// on. Tests then compare this with the record itself, sometimes after a restart, when players have
// to join again. Seats are made before the constructor's body runs, so both names are known when
// the party is formed, and Bob follows Ann in it.
struct Progress : testing::Test {
    Progress() { table.server->parties.join("Bob", "Ann"); }

    // One update; gives what her companion hears, or an empty object.
    json::object reports(json::object data) {
        bob.clear();
        ann.clear();
        ann.says({{"type", "player_update"}, {"seq", 7}, {"data", std::move(data)}});
        const auto heard = bob.heard("player_update");
        return heard.empty() ? json::object() : heard.back().at("data").as_object();
    }
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &stranger = table.join("Tam");
};

TEST_F(Progress, StrangersHearOnlyWhatTheySeeChange) {
    struct Case {
        const char* report;
        std::vector<std::string> heard; // beside the map's epoch
    };
    // The rows build on one another: the fourth repeats level and hp, which are no longer news,
    // and a status of 0 is news in the last row because the fourth set it to 2.
    for (const Case& c : {
             Case{R"({"gold":9,"exp":7,"inventory":[{"item":{"name":"Rope"}}],"stats":{"STR":9}})", {}},
             Case{R"({"options":{"Tint Overlay":false}})", {"options"}},
             Case{R"({"level":4,"gold":10,"hp":12,"status_poison":0,"status_blind":0})", {"level", "hp"}},
             Case{R"({"level":4,"hp":12,"status_poison":2})", {"status_poison"}},
             Case{R"({"status_poison":0,"professions":{},"known_enemy_weaknesses":{"bat":["fire"]}})",
                  {"status_poison"}},
         }) {
        // The helper clears the seats of Ann and Bob but not this one.
        stranger.clear();
        json::object data = parse_json(c.report).as_object();
        data["progress_only"] = true;
        const json::object companion = reports(data);
        // Her companion hears of all she reported except the bag.
        for (const auto& [key, value] : data) EXPECT_EQ(companion.contains(key), key != "inventory") << key;
        std::vector<std::string> heard;
        for (const json::object& packet : stranger.heard("player_update")) {
            for (const auto& field : packet.at("data").as_object()) heard.emplace_back(field.key());
        }
        std::vector<std::string> expected = c.heard;
        // These two come along with each packet a stranger gets, but where nothing visible has
        // changed there must be no packet at all.
        if (!expected.empty()) expected.insert(expected.end(), {"progress_only", "map_epoch"});
        EXPECT_THAT(heard, testing::UnorderedElementsAreArray(expected)) << c.report;
    }
}

TEST_F(Progress, WhoeverJoinsAPartyHearsOfItsMembersWholeState) {
    // Both report before they are in one party, so what they hear later can't come from these
    // updates.
    reports({{"gold", 77}, {"stats", {{"STR", 31}}}, {"progress_only", true}});
    stranger.says({{"type", "player_update"}, {"data", {{"gold", 5}, {"progress_only", true}}}});
    stranger.clear();
    ann.says({{"type", "party_invite"}, {"target", "Tam"}});
    stranger.says({{"type", "party_invite_accept"}, {"to", "Ann"}});
    std::map<std::string, json::object> told;
    for (const json::object& packet : stranger.heard("player_update")) {
        // A later packet about the same player replaces the earlier one, so the last state told is
        // what counts.
        told[text_or(packet, "player_id", "")] = packet.at("data").as_object();
    }
    // This has to stop the test, as told["Ann"] would otherwise create an empty object and the
    // lookups below would throw.
    ASSERT_EQ(told.size(), 2U);
    EXPECT_EQ(told["Ann"].at("gold"), 77);
    EXPECT_EQ(told["Ann"].at("stats").at("STR"), 31);
    EXPECT_FALSE(told["Ann"].contains("uuid"));
    // It works both ways: the members also hear of the newcomer.
    EXPECT_EQ(ann.last("player_update").at("data").at("gold"), 5);
}

TEST_F(Progress, KeepsEveryFieldOfTheInventory) {
    // Unknown fields, nested values, null, an item given as a bare name and an entry that is no
    // item at all have to survive as they are.
    const json::value bag = parse_json(
        R"([{"item":{"name":"Odd Ring","unheard_of":[1,{"deep":2.5}]},"quantity":3,"note":null},{"item":"Rope"},"?"])");
    reports({{"progress_only", true}, {"inventory", bag}, {"gold", 12.9}});
    // Fractions are cut off, not rounded.
    EXPECT_EQ(ann.record().whole("gold"), 12);
    ann.leaves();
    // Leaving and starting again makes the bag go through the file, so the comparison below is
    // with what was read back.
    table.start();
    table.join("Ann");
    EXPECT_EQ(*table.server->players.find("Ann")->find("inventory"), bag);
}

TEST_F(Progress, AWalkerLeavesTheDiskAloneForTenSeconds) {
    const fs::path places = table.folder / "places.json";
    table.pass(1s); // what she was given at first is saved
    // Counts are taken as a baseline, since joining has already caused writes.
    const auto saved = table.server->store.saves("Ann"), written = table.server->files.writes(places);
    // Sixty steps of 500 ms are 30 seconds, so one save in ten seconds makes three. She steps and
    // turns each time, so there is something new to save throughout.
    for (int step = 0; step < 60; ++step) {
        ann.says({{"type", "move"}, {"dx", step % 2 == 0 ? 1 : -1}, {"dy", 0}});
        reports({{"progress_only", true}, {"direction", step % 2 + 2}}); // she turns
        table.pass(500ms);
    }
    EXPECT_LE(table.server->store.saves("Ann") - saved, 3u);
    EXPECT_LE(table.server->files.writes(places) - written, 4u);

    // This step leads off her usual path. She doesn't leave before the restart, so her place must
    // have reached the disk within the ten seconds.
    ann.says({{"type", "move"}, {"dx", 0}, {"dy", 1}});
    table.pass(10s);
    const std::pair there(ann.record().x(), ann.record().y());
    table.start(); // nobody had time to save her
    const PlayerRecord& again = table.join("Ann").record();
    EXPECT_EQ(std::pair(again.x(), again.y()), there);
}

TEST_F(Progress, OwnClaimsGoNoFurther) {
    ann.record().set("kills", 4);
    const json::object claims{{"player_id", "Bob"}, {"is_gm", true},   {"uuid", "x"},  {"username", "Bob"},
                              {"muted", false},     {"invis", true},   {"kills", 999}, {"deaths", -1},
                              {"friends", {"Bob"}}, {"title", "King"}, {"gold", 1},    {"time_played", 1e9}};
    // Partial and whole updates both have to filter these claims.
    for (const bool progress_only : {true, false}) {
        json::object data = claims;
        data["progress_only"] = progress_only;
        const json::object heard = reports(data);
        // Gold is a field she may report, which shows that the update was taken and merely
        // stripped of the rest.
        EXPECT_EQ(heard.at("gold"), 1);
        EXPECT_EQ(heard.at("invis"), false);
        EXPECT_EQ(heard.at("username"), "Ann");
        EXPECT_EQ(heard.at("is_gm"), false);
        EXPECT_EQ(heard.at("title"), "");
        // The field may be left out, which reads as 4 here, but 999 must not get through.
        EXPECT_EQ(int_or(heard, "kills", 4), 4);
        EXPECT_LT(int_or(heard, "time_played", 0), 10);
        EXPECT_FALSE(heard.contains("uuid"));
        EXPECT_EQ(bob.last("player_update").at("player_id"), "Ann");
    }
    EXPECT_EQ(ann.record().whole("kills"), 4);
    EXPECT_EQ(write_json(*ann.record().find("friends")), "[]");
    // Naming Bob as player_id must not turn the report into one about him.
    EXPECT_EQ(bob.record().whole("gold"), 500);
}

TEST_F(Progress, TheOthersHearOfNewChatColours) {
    for (const bool progress_only : {true, false}) {
        const json::object heard = reports({{"progress_only", progress_only}, {"chat_text_color", {1, 2, 300}}});
        // A channel above 255 is cut to 255 rather than the colour being refused.
        EXPECT_EQ(heard.at("chat_text_color"), (json::value{1, 2, 255})) << progress_only;
    }
}

TEST_F(Progress, AValueThatCantBeIsRefusedAlone) {
    const json::value bag = parse_json(R"([{"item":{"name":"Rope"},"quantity":2}])");
    reports({{"progress_only", true}, {"inventory", bag}});
    // Taken after a good bag is in the record, so that refusing "all" as inventory is seen to keep
    // the old bag.
    const json::object before = ann.record().fields();
    const std::string much(200'000, 'x');
    const json::value deep = parse_json(std::string(61, '[') + std::string(61, ']'));
    json::object crowded;
    for (int i = 0; i < 1'001; ++i) crowded[std::to_string(i)] = 1;
    // Gold rises by one with each row, so it proves that this very report was taken, and that the
    // bad value alone was left out.
    std::int64_t gold = 0;
    struct Case {
        const char* key;
        json::value value;
    };
    // Rows break different rules: wrong type, null, a number too large for an integer, 61 levels
    // of nesting, 1'001 entries, an overlong key or text. The options hold five texts of 900
    // characters, none of them long, but 4'500 together are too much.
    for (const auto& [key, value] : {
             Case{"level", "abc"},
             Case{"level", nullptr},
             Case{"exp", 1e300},
             Case{"inventory", "all"},
             Case{"stats", 5},
             Case{"stats", json::object{{"STR", deep}}},
             Case{"known_enemy_weaknesses", crowded},
             Case{"known_enemy_weaknesses", json::object{{much, json::array{"fire"}}}},
             Case{"skill_tree_ranks", crowded},
             Case{"options", json::object{{"a", std::string(900, 'x')},
                                          {"b", std::string(900, 'x')},
                                          {"c", std::string(900, 'x')},
                                          {"d", std::string(900, 'x')},
                                          {"e", std::string(900, 'x')}}},
             Case{"jobclass", json::value(much)},
             Case{"hair_style", json::value(much)},
             Case{"color_overlay", deep},
         }) {
        json::object report{{"progress_only", true}, {"gold", ++gold}};
        report[key] = value;
        reports(std::move(report));
        EXPECT_EQ(ann.record().whole("gold"), gold) << key;
        EXPECT_EQ(ann.record().fields().at(key), before.at(key)) << key;
    }
    // Status names can be made up freely, so 300 of them must not swell the record.
    for (int i = 0; i < 300; ++i) reports({{"progress_only", true}, {"status_" + std::to_string(i), 1}});
    EXPECT_LT(ann.record().size(), 10'000U);
}

// What is worn has come out of the bag, so that neither may be refused for the other's sake.
TEST_F(Progress, OfHerThingsOnlyThoseAreLeftOutThatCantBe) {
    const json::object rope{{"item", json::object{{"name", "Rope"}}}, {"quantity", 2}}, boots{{"name", "Old Boots"}},
        wall{{"name", std::string(9'000, 'x')}};
    const json::value deep = parse_json(std::string(61, '[') + std::string(61, ']'));
    // The boots are worn first, so that the next report has something to replace.
    reports({{"progress_only", true}, {"inventory", json::array{rope}}, {"boots", boots}});
    // The old boots move to the head while something impossible is put on the feet. In the bag,
    // the oversized and the deeply nested entry are dropped and the rope stays.
    reports(
        {{"progress_only", true}, {"inventory", json::array{wall, deep, rope}}, {"boots", wall}, {"helmet", boots}});
    EXPECT_EQ(*ann.record().find("inventory"), json::array{rope});
    // The slot is emptied rather than left as it was; otherwise the old boots would be there
    // twice, on the feet and on the head.
    EXPECT_EQ(ann.record().find("boots"), nullptr);
    EXPECT_EQ(*ann.record().find("helmet"), boots);
    // With parentheses this makes 1'100 entries, while braces would make a list of two. A bag that
    // is too long is cut to its first 1'000, not refused.
    reports({{"progress_only", true}, {"inventory", json::array(1'100, json::value("Rope"))}});
    EXPECT_EQ(ann.record().find("inventory")->as_array().size(), 1'000U);
}

TEST_F(Progress, WhatFitsAloneIsRefusedWhenTheRecordIsFull) {
    const auto full_of = [](std::size_t bytes) {
        json::array bag;
        // One entry per 1'000 bytes asked for, each a bit smaller than that: 940 characters and
        // some 20 of JSON around them.
        for (std::size_t i = 0; i < bytes / 1'000; ++i) {
            bag.push_back(json::object{{"item", json::object{{"name", std::string(940, 'x')}}}});
        }
        return bag;
    };
    reports({{"progress_only", true}, {"inventory", full_of(150'000)}});
    // The first bag takes about 144'000 bytes and this would add some 58'000. Each would fit
    // alone, but not both, so magic stays empty while gold from the same report is taken.
    reports({{"progress_only", true}, {"magic", full_of(60'000)}, {"gold", 7}});
    EXPECT_EQ(ann.record().whole("gold"), 7);
    EXPECT_TRUE(ann.record().find("magic")->as_array().empty());
    EXPECT_LT(ann.record().to_text().size(), LARGEST_RECORD);
    // Whoever makes room can go on.
    reports({{"progress_only", true}, {"inventory", full_of(50'000)}});
    EXPECT_EQ(ann.record().find("inventory")->as_array().size(), 50U);
}

TEST_F(Progress, NobodyTakesTheRoomOfTheOthersInTheList) {
    // Eight names of 3'900 characters make 31'200, more than the 20'000 bytes allowed below, so
    // the list can't simply repeat all that is worn.
    for (const char* slot : {"weapon", "offhand", "helmet", "chest", "legs", "boots", "lantern", "vanity_cape"}) {
        reports({{"progress_only", true}, {slot, json::object{{"name", std::string(3'900, 'x')}}}});
    }
    reports({{"map", std::string(400'000, 'x')}});
    // This seat is connected but has not joined as a player, and may still ask for the list.
    Seat& viewer = table.connect();
    viewer.says({{"type", "request_player_list"}});
    EXPECT_LT(viewer.bytes->size(), 20'000U);
    const json::value data = viewer.last("player_list").at("players").at(0).at("data");
    EXPECT_EQ(data.at("username"), "Ann");
    EXPECT_EQ(text_or(data.as_object(), "map", ""), ann.record().map());
}

TEST_F(Progress, MovesOnlyToAnotherMapOrWhenAsked) {
    struct Case {
        json::object data;
        const char* map;
        std::int64_t x, y;
        bool teleport;
    };
    // Coordinates alone move nobody, and in a partial update not even a map does. Either
    // allow_position_update or another map is needed. Map names lose folder, ending and capitals,
    // and places off the map are brought to its edge, here 0 and 49.
    for (const Case& c : {
             Case{{{"x", 30}, {"y", 31}}, "wendlemoor", 12, 6, false},
             Case{{{"x", 30}, {"y", 31}, {"map", "cave"}, {"progress_only", true}}, "wendlemoor", 12, 6, false},
             Case{{{"x", 30}, {"y", 31}, {"allow_position_update", true}}, "wendlemoor", 30, 31, true},
             Case{{{"x", 30}, {"y", 31}, {"map", "maps\\Cave.JSON"}}, "cave", 30, 31, true},
             Case{{{"x", -9e15}, {"y", 9e15}, {"map", "cave"}}, "cave", 0, 49, true},
             Case{{{"x", "?"}, {"map", ""}}, "wendlemoor", 12, 6, false},
         }) {
        // Each row starts from the same place, as the one before may have moved her. A teleport
        // this causes for Bob is wiped when reports clears his seat.
        table.server->players.go_to_map(ann.record(), "data/maps/wendlemoor.json", 12, 6);
        // Read after the reset, which may change the epoch itself.
        const std::int64_t epoch = table.server->moves.epoch("Ann");
        const json::object heard = reports(c.data);
        const std::string what = write_json(c.data);
        EXPECT_EQ(ann.record().map_key(), c.map) << what;
        EXPECT_EQ(ann.record().x(), c.x) << what;
        EXPECT_EQ(ann.record().y(), c.y) << what;
        EXPECT_EQ(bob.heard("teleport").size(), c.teleport ? 1U : 0U) << what;
        // A new map raises the epoch by one, while a jump within the same map takes her follower
        // along without raising it.
        EXPECT_EQ(table.server->moves.epoch("Ann"), epoch + (ann.record().map_key() == "cave" ? 1 : 0)) << what;
        EXPECT_EQ(int_or(heard, "x", c.x), c.x) << what;
    }
}

TEST_F(Progress, NobodyGoesWhereThereIsNoMap) {
    fs::create_directories(table.folder / "data/maps");
    for (const char* map : {"wendlemoor", "cave"}) {
        // Once there are map files, a name without one counts as no map.
        write_atomically(table.folder / "data/maps" / fmt::format("{}.json", map), R"({"width": 20, "height": 10})");
    }
    table.pass(5s); // the server sees the new maps
    // The whole report is dropped and she is sent back to where the server has her.
    EXPECT_TRUE(reports({{"map", "nowhere"}, {"x", 3}, {"y", 3}}).empty());
    EXPECT_EQ(ann.last("teleport").at("map"), "data/maps/wendlemoor.json");
    EXPECT_EQ(ann.record().map_key(), "wendlemoor");
    EXPECT_FALSE(reports({{"map", "cave"}}).empty());
    EXPECT_EQ(ann.record().map_key(), "cave");
}

TEST_F(Progress, DropsWhatIsOlderThanATeleport) {
    const std::int64_t epoch = table.server->moves.bump_epoch("Ann");
    // An older epoch means that the client wrote this before it knew of the teleport. The same
    // epoch or, normally, none at all is accepted.
    EXPECT_TRUE(reports({{"gold", 1}, {"map_epoch", epoch - 1}}).empty());
    EXPECT_FALSE(reports({{"gold", 2}, {"map_epoch", epoch}}).empty());
    EXPECT_FALSE(reports({{"gold", 3}}).empty());
    // After a revive, a client that names no epoch has not heard of it yet.
    revive_at_inn(*table.server, ann.record(), table.now);
    table.settle();
    // The report names a map other than the inn's and no epoch, so it is taken for one from before
    // the revive.
    EXPECT_TRUE(reports({{"map", "cave"}, {"x", 1}}).empty());
    // Naming the place where the revive put her shows that the client knows of it. A partial
    // update moves nobody and passes too.
    EXPECT_FALSE(reports({{"map", ann.record().map()}, {"x", ann.record().x()}}).empty());
    EXPECT_FALSE(reports({{"gold", 4}, {"progress_only", true}}).empty());
    // The doubt lasts a few seconds; after eight, a report without an epoch may lead to another
    // map again.
    table.pass(8s);
    EXPECT_FALSE(reports({{"map", "cave"}, {"x", 1}}).empty());
}

TEST_F(Progress, TheJailedStayWhereTheyAre) {
    ann.record().set("jailed", true);
    EXPECT_TRUE(reports({{"map", "cave"}, {"x", 1}, {"y", 1}}).empty());
    EXPECT_EQ(ann.last("teleport").at("map"), "data/maps/wendlemoor.json");
    // Walking inside the map is still allowed, so being jailed blocks reports of a place, not
    // steps.
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(ann.record().x(), 13);
}

// It has no way out.
TEST_F(Progress, OnlyTheStaffTakesPeopleToTheJail) {
    EXPECT_TRUE(reports({{"map", "Jail"}, {"x", 7}, {"y", 6}}).empty());
    EXPECT_EQ(ann.last("teleport").at("map"), "data/maps/wendlemoor.json");
    EXPECT_EQ(ann.record().map_key(), "wendlemoor");

    // Who visits somebody there comes without his party.
    table.server->players.go_to_map(ann.record(), "data/maps/jail.json", 7, 6);
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(ann.record().x(), 8);
    EXPECT_EQ(bob.record().map_key(), "wendlemoor");

    // A pointer, because joining again gives another seat. Bob leaves while in the jail each time:
    // with the jailed mark he comes back there, without it he comes back outside.
    for (Seat* him = &bob; const bool jailed : {true, false}) {
        him->record().set("jailed", jailed);
        table.server->players.go_to_map(him->record(), "data/maps/jail.json", 7, 6);
        him->leaves();
        him = &table.join("Bob");
        EXPECT_EQ(him->record().map_key(), jailed ? "jail" : "wendlemoor");
    }
}

TEST_F(Progress, FollowersShareTheHigherEpoch) {
    // Now Bob leads and Ann follows, so her own change of map takes nobody along and her epoch
    // stays at 4.
    table.server->parties.promote("Bob");
    table.server->moves.raise_epoch("Ann", 4);
    EXPECT_EQ(reports({{"map", "cave"}}).at("map_epoch"), 4);
    EXPECT_TRUE(bob.heard("teleport").empty());
    // Once the leader's epoch is above hers, her updates carry his 9 instead of her 4.
    table.server->moves.raise_epoch("Bob", 9);
    EXPECT_EQ(reports({{"gold", 1}}).at("map_epoch"), 9);
}

TEST_F(Progress, HairChangesWhenThePlayerChoseIt) {
    ann.record().set("hair_style", "female_hair2");
    struct Case {
        json::object data;
        const char* style;
    };
    // The buzz cut is taken only together with hair_explicit, and null never replaces a style.
    // Another style needs no such mark and is kept in small letters without its file ending.
    for (const Case& c : {
             Case{{{"progress_only", true}, {"hair_style", "1_buzz_cut_hair"}}, "female_hair2"},
             Case{{{"progress_only", true}, {"hair_style", nullptr}}, "female_hair2"},
             Case{{{"progress_only", true}, {"hair_style", "Female_Hair3.png"}}, "female_hair3"},
             Case{{{"progress_only", true}, {"hair_style", "1_buzz_cut_hair"}, {"hair_explicit", true}},
                  "1_buzz_cut_hair"},
         }) {
        // Bob hears the style in the record, so a refused one is answered with the old one and not
        // left out.
        EXPECT_EQ(reports(c.data).at("hair_style"), c.style) << write_json(c.data);
    }
    EXPECT_EQ(write_json(reports({{"progress_only", true}, {"hair_color", {255, 255, 255}}}).at("hair_color")),
              "[255,255,255]");
}

// Swaps in a small catalogue with one tree. Rim Knock has one rank for 1 point, Closed Wall three
// ranks for 1, 2 and 3, so two ranks cost 3 and all three cost 6. Ranks are kept under ids such as
// shieldline:closedwallx3, made of the line and the skill in small letters without spaces.
struct SkillTree : Progress {
    std::string ranks() { return write_json(*ann.record().find("skill_tree_ranks")); }
    OwnCatalogue trees{
        "***Warrior Tree***\nShield Line;\nName: Rim Knock\nRequires: 1 SP\n"
        "Name: Closed Wall x3\nRequires: 1/2/3 SP\n"};
};

TEST_F(SkillTree, OnlyGrowsWithoutARespec) {
    struct Case {
        bool progress_only, respec;
        const char* reported;
        const char* kept;
        std::int64_t points;
    };
    const char* const WALL = R"({"shieldline:closedwallx3":2})";
    // Each row starts from the ranks the last one left. Names are matched loosely, unknown ones
    // and zeros are dropped, and 99 is cut to three ranks, which with Rim Knock cost 6 + 1 = 7
    // points. Losing ranks takes a respec or a whole update.
    for (const Case& c : {
             Case{true, false, R"({" Closed Wall ": 2, "Rim Knock": 0, "?": 5})", WALL, 3},
             Case{true, false, R"({"Rim Knock": 1})", WALL, 3},
             Case{true, false, "{}", WALL, 3},
             Case{true, false, R"({"Unheard Of": 9007199254740992})", WALL, 3},
             Case{true, false, R"({"Closed Wall": 99, "Rim Knock": 1})",
                  R"({"shieldline:closedwallx3":3,"shieldline:rimknock":1})", 7},
             Case{true, true, R"({"Rim Knock": 1})", R"({"shieldline:rimknock":1})", 1},
             Case{false, false, "{}", "{}", 0},
         }) {
        reports({{"progress_only", c.progress_only},
                 {"skill_tree_respec", c.respec},
                 {"skill_tree_ranks", parse_json(c.reported)},
                 {"skill_points_total", 0}});
        // The reported total is 0 in all rows, so the points expected here can only come from the
        // ranks.
        EXPECT_EQ(ranks(), c.kept) << c.reported;
        EXPECT_EQ(ann.record().whole("skill_points_total"), c.points) << c.reported;
    }
}

// One of everything that the game offers, and more of it than anybody needs.
TEST_F(Progress, TheRichestHonestPlayerKeepsAllOfHis) {
    const OwnCatalogue game(game_text());
    Player rich(0, 0, "Ann");
    rich.level = 300;
    rich.gold = 999'999'999;
    rich.jobclass = "Mage";
    for (const CatalogueEntry& entry : item_catalogue()) rich.inventory.add(*entry.item, 999);
    const auto words = [](const CatalogueEntry& entry) { return written_size(entry.item->to_dict()); };
    // Each slot gets the item that takes the most bytes when written, whether or not it could be
    // worn there, since size is what matters here.
    for (std::size_t slot = 0; slot < GEAR_SLOT_COUNT; ++slot) {
        rich.gear[static_cast<GearSlot>(slot)] = *std::ranges::max_element(item_catalogue(), {}, words)->item;
    }
    for (const std::string_view skill : SKILLS) add_xp(rich.professions, skill, 1'000'000'000);
    for (const SkillTreeNode* node : list_nodes()) rich.skill_tree_ranks.set(node->id, node->max_ranks);
    guarantee_abilities(rich);
    for (int enemy = 0; enemy < 100; ++enemy) {
        rich.known_enemy_weaknesses["an ancient enemy " + std::to_string(enemy)] = {"fire", "lightning", "sword",
                                                                                    "dark"};
    }
    const json::object all = to_dict(rich);
    reports(all);
    for (const CharacterKey& key : character_keys()) {
        // Compares the fields that a client may report and that are written to the record.
        // Invisibility is left out because the server decides it and not the report.
        if (!key.reported || !key.uses.include(Use::write) || key.name == "invis") continue;
        EXPECT_EQ(write_json(ann.record().fields().at(key.name)), write_json(all.at(key.name))) << key.name;
    }
    // Twice this much would still fit, so the limit on a record can't cost an honest player
    // anything.
    EXPECT_LT(ann.record().size(), LARGEST_RECORD / 2);
    std::cout << "The richest record has " << ann.record().size() << " bytes.\n";

    // In the indented text a comma ends its line, so a comma directly before a quote would mean
    // two fields side by side.
    EXPECT_FALSE(contains(indent_json(ann.record().to_text(), 4), ",\"")) << "her file has two fields in a line";

    // And whoever joins her party hears all of it that friends hear.
    stranger.clear();
    ann.says({{"type", "party_invite"}, {"target", "Tam"}});
    stranger.says({{"type", "party_invite_accept"}, {"to", "Ann"}});
    json::object told;
    for (const json::object& packet : stranger.heard("player_update")) {
        if (text_or(packet, "player_id", "") == "Ann") told = packet.at("data").as_object();
    }
    for (const auto& [key, value] : ann.record().fields()) {
        // The comparison relies on the order of HeardBy: what is ranked below party may be missing
        // from what Tam was told, the rest must be there.
        EXPECT_TRUE(who_hears_of(key) < HeardBy::party || told.contains(key)) << key;
    }
    std::cout << "A friend hears " << written_size(told) << " bytes of her.\n";
}

TEST_F(SkillTree, ReportsFromBeforeARespecByTheStaffAreRefused) {
    // The lock runs from the table's present tick, so passing time below lets it end.
    table.server->respec_locks.lock("Ann", table.now.tick);
    const json::object old{{"skill_tree_ranks", {{"Rim Knock", 1}}}, {"skill_points_total", 9}, {"skills", {"old"}}};
    // Ranks, points and learned skills are all refused, as any of them would bring back part of
    // what the respec took.
    reports(old);
    EXPECT_EQ(ranks(), "{}");
    EXPECT_EQ(ann.record().whole("skill_points_total"), 0);
    EXPECT_EQ(write_json(*ann.record().find("skills")), "[]");
    table.pass(8s);
    // After eight seconds the very same report counts again, as there is nothing in it that marks
    // it as old.
    reports(old);
    EXPECT_EQ(ranks(), R"({"shieldline:rimknock":1})");
}

} // namespace
} // namespace qm
