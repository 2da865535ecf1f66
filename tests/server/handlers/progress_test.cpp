// What clients report of their characters: what the record takes, and what the others hear of it.
#include "rules/fighters.h"
#include "server/handlers/revive.h"
#include "server/table.h"

namespace qm {
namespace {

struct Progress : testing::Test {
    // One update; gives what the others hear, or an empty object.
    json::object reports(json::object data) {
        bob.clear();
        ann.clear();
        ann.says({{"type", "player_update"}, {"seq", 7}, {"data", std::move(data)}});
        const auto heard = bob.heard("player_update");
        return heard.empty() ? json::object() : heard.back().at("data").as_object();
    }
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
};

TEST_F(Progress, KeepsEveryFieldOfTheInventory) {
    const json::value bag = parse_json(
        R"([{"item":{"name":"Odd Ring","unheard_of":[1,{"deep":2.5}]},"quantity":3,"note":null},{"item":"Rope"},"?"])");
    const json::object heard = reports({{"progress_only", true}, {"inventory", bag}, {"gold", 12.9}});
    EXPECT_EQ(heard.at("inventory"), bag);
    EXPECT_EQ(heard.at("gold"), 12);
    ann.leaves();
    table.start();
    table.join("Ann");
    EXPECT_EQ(*table.server->players.find("Ann")->find("inventory"), bag);
}

TEST_F(Progress, AWalkerLeavesTheDiskAloneForTenSeconds) {
    const fs::path places = table.folder / "places.json";
    table.pass(1s); // what she was given at first is saved
    const auto saved = table.server->store.saves("Ann"), written = table.server->files.writes(places);
    for (int step = 0; step < 60; ++step) {
        ann.says({{"type", "move"}, {"dx", step % 2 == 0 ? 1 : -1}, {"dy", 0}});
        reports({{"progress_only", true}, {"direction", step % 2 + 2}}); // she turns
        table.pass(500ms);
    }
    EXPECT_LE(table.server->store.saves("Ann") - saved, 3u);
    EXPECT_LE(table.server->files.writes(places) - written, 4u);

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
    for (const bool progress_only : {true, false}) {
        json::object data = claims;
        data["progress_only"] = progress_only;
        const json::object heard = reports(data);
        EXPECT_EQ(heard.at("gold"), 1);
        EXPECT_EQ(heard.at("invis"), false);
        EXPECT_EQ(heard.at("username"), "Ann");
        EXPECT_EQ(heard.at("is_gm"), false);
        EXPECT_EQ(heard.at("title"), "");
        EXPECT_EQ(int_or(heard, "kills", 4), 4);
        EXPECT_LT(int_or(heard, "time_played", 0), 10);
        EXPECT_FALSE(heard.contains("uuid"));
        EXPECT_EQ(bob.last("player_update").at("player_id"), "Ann");
    }
    EXPECT_EQ(ann.record().whole("kills"), 4);
    EXPECT_EQ(write_json(*ann.record().find("friends")), "[]");
    EXPECT_EQ(bob.record().whole("gold"), 500);
}

TEST_F(Progress, TheOthersHearOfNewChatColours) {
    for (const bool progress_only : {true, false}) {
        const json::object heard = reports({{"progress_only", progress_only}, {"chat_text_color", {1, 2, 300}}});
        EXPECT_EQ(heard.at("chat_text_color"), (json::value{1, 2, 255})) << progress_only;
    }
}

TEST_F(Progress, ABadNumberSpoilsNothing) {
    for (const json::value& bad :
         {json::value("abc"), json::value(nullptr), json::value(1e300), json::value(json::array())}) {
        EXPECT_TRUE(reports({{"gold", 77}, {"level", bad}, {"map", "cave"}}).empty()) << write_json(bad);
        EXPECT_EQ(ann.last("error").at("message"), "server exception in 'player_update'");
        EXPECT_EQ(ann.record().whole("gold"), 500);
        EXPECT_EQ(ann.record().map_key(), "wendlemoor");
    }
    // Lists and objects of the wrong type are no news either.
    reports({{"progress_only", true}, {"inventory", "all"}, {"stats", 5}, {"status_poison", "x"}, {"direction", {1}}});
    EXPECT_TRUE(ann.record().find("inventory")->is_array());
    EXPECT_EQ(ann.record().whole("status_poison", -1), 0);
}

TEST_F(Progress, NobodyCanMakeHimselfTooLargeForTheOthers) {
    const std::string much(400'000, 'x');
    for (const char* key : {"options", "stats", "professions"})
        reports({{"progress_only", true}, {key, {{"a", much}}}});
    EXPECT_LT(ann.record().to_text().size(), MAX_LINE_BYTES / 2);

    reports({{"progress_only", true}, {"vanity_cape", much}});
    reports({{"progress_only", true}, {"boots", parse_json(std::string(61, '[') + std::string(61, ']'))}});
    reports({{"map", much}});
    Seat& viewer = table.connect();
    viewer.says({{"type", "request_player_list"}});
    EXPECT_LT(viewer.bytes->size(), 60'000U);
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
    for (const Case& c : {
             Case{{{"x", 30}, {"y", 31}}, "wendlemoor", 12, 6, false},
             Case{{{"x", 30}, {"y", 31}, {"map", "cave"}, {"progress_only", true}}, "wendlemoor", 12, 6, false},
             Case{{{"x", 30}, {"y", 31}, {"allow_position_update", true}}, "wendlemoor", 30, 31, true},
             Case{{{"x", 30}, {"y", 31}, {"map", "maps\\Cave.JSON"}}, "cave", 30, 31, true},
             Case{{{"x", -9e15}, {"y", 9e15}, {"map", "cave"}}, "cave", 0, 49, true},
             Case{{{"x", "?"}, {"map", ""}}, "wendlemoor", 12, 6, false},
         }) {
        table.server->players.go_to_map(ann.record(), "data/maps/wendlemoor.json", 12, 6);
        const std::int64_t epoch = table.server->moves.epoch("Ann");
        const json::object heard = reports(c.data);
        const std::string what = write_json(c.data);
        EXPECT_EQ(ann.record().map_key(), c.map) << what;
        EXPECT_EQ(ann.record().x(), c.x) << what;
        EXPECT_EQ(ann.record().y(), c.y) << what;
        EXPECT_EQ(bob.heard("teleport").size(), c.teleport ? 1U : 0U) << what;
        EXPECT_EQ(table.server->moves.epoch("Ann"), epoch + (ann.record().map_key() == "cave" ? 1 : 0)) << what;
        EXPECT_EQ(int_or(heard, "x", c.x), c.x) << what;
    }
}

TEST_F(Progress, DropsWhatIsOlderThanATeleport) {
    const std::int64_t epoch = table.server->moves.bump_epoch("Ann");
    EXPECT_TRUE(reports({{"gold", 1}, {"map_epoch", epoch - 1}}).empty());
    EXPECT_FALSE(reports({{"gold", 2}, {"map_epoch", epoch}}).empty());
    EXPECT_FALSE(reports({{"gold", 3}}).empty());
    // After a revive, a client that names no epoch has not heard of it yet.
    revive_at_inn(*table.server, ann.record(), table.now);
    table.settle();
    EXPECT_TRUE(reports({{"map", "cave"}, {"x", 1}}).empty());
    EXPECT_FALSE(reports({{"map", ann.record().map()}, {"x", ann.record().x()}}).empty());
    EXPECT_FALSE(reports({{"gold", 4}, {"progress_only", true}}).empty());
    table.pass(8s);
    EXPECT_FALSE(reports({{"map", "cave"}, {"x", 1}}).empty());
}

TEST_F(Progress, TheJailedStayWhereTheyAre) {
    ann.record().set("jailed", true);
    EXPECT_TRUE(reports({{"map", "cave"}, {"x", 1}, {"y", 1}}).empty());
    EXPECT_EQ(ann.last("teleport").at("map"), "data/maps/wendlemoor.json");
    ann.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(ann.record().x(), 13);
}

TEST_F(Progress, FollowersShareTheHigherEpoch) {
    table.server->parties.join("Ann", "Bob");
    table.server->moves.raise_epoch("Ann", 4);
    EXPECT_EQ(reports({{"map", "cave"}}).at("map_epoch"), 4);
    EXPECT_TRUE(bob.heard("teleport").empty());
    table.server->moves.raise_epoch("Bob", 9);
    EXPECT_EQ(reports({{"gold", 1}}).at("map_epoch"), 9);
}

TEST_F(Progress, HairChangesWhenThePlayerChoseIt) {
    ann.record().set("hair_style", "female_hair2");
    struct Case {
        json::object data;
        const char* style;
    };
    for (const Case& c : {
             Case{{{"progress_only", true}, {"hair_style", "1_buzz_cut_hair"}}, "female_hair2"},
             Case{{{"progress_only", true}, {"hair_style", nullptr}}, "female_hair2"},
             Case{{{"progress_only", true}, {"hair_style", "Female_Hair3.png"}}, "female_hair3"},
             Case{{{"progress_only", true}, {"hair_style", "1_buzz_cut_hair"}, {"hair_explicit", true}},
                  "1_buzz_cut_hair"},
         }) {
        EXPECT_EQ(reports(c.data).at("hair_style"), c.style) << write_json(c.data);
    }
    EXPECT_EQ(write_json(reports({{"progress_only", true}, {"hair_color", {255, 255, 255}}}).at("hair_color")),
              "[255,255,255]");
}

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
        EXPECT_EQ(ranks(), c.kept) << c.reported;
        EXPECT_EQ(ann.record().whole("skill_points_total"), c.points) << c.reported;
    }
}

TEST_F(SkillTree, ReportsFromBeforeARespecByTheStaffAreRefused) {
    table.server->respec_locks.lock("Ann", table.now.tick);
    const json::object old{{"skill_tree_ranks", {{"Rim Knock", 1}}}, {"skill_points_total", 9}, {"skills", {"old"}}};
    reports(old);
    EXPECT_EQ(ranks(), "{}");
    EXPECT_EQ(ann.record().whole("skill_points_total"), 0);
    EXPECT_EQ(write_json(*ann.record().find("skills")), "[]");
    table.pass(8s);
    reports(old);
    EXPECT_EQ(ranks(), R"({"shieldline:rimknock":1})");
}

} // namespace
} // namespace qm
