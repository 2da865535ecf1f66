// The people of the world: their day, and who hears of it.
#include "base/files.h"
#include "server/store/footpaths.h"
#include "server/table.h"

namespace qm {
namespace {

// '#' is a wall, 'D' a closed door, '0' a pad.
std::string map_text(const std::vector<std::string>& rows) {
    json::array collision, interactive, teleport;
    for (const std::string& row : rows) {
        json::array walls, doors, pads;
        for (const char letter : row) {
            walls.push_back(letter == '#' ? 1 : 0);
            doors.push_back(letter == 'D' ? json::value({{"type", "door"}}) : 0);
            pads.push_back(letter == '0' ? json::value({{"id", "away"}}) : 0);
        }
        collision.push_back(std::move(walls));
        interactive.push_back(std::move(doors));
        teleport.push_back(std::move(pads));
    }
    return write_json(json::object{{"width", rows.front().size()},
                                   {"height", rows.size()},
                                   {"collision", std::move(collision)},
                                   {"interactive", std::move(interactive)},
                                   {"teleport", std::move(teleport)}});
}

const std::vector<std::string> TOWN{"##########", //
                                    "#.#......#", // somebody's home behind a door
                                    "#D#......#", //
                                    "#........#", //
                                    "#...0....#", //
                                    "##########"};

struct Town : testing::Test {
    Town() {
        fs::create_directories(table.folder / "data/maps");
        write_atomically(table.folder / "data/maps/wendlemoor.json", map_text(TOWN));
        write_atomically(table.folder / "data/maps/cave.json", map_text(std::vector<std::string>(20, "....")));
    }
    void people(std::string_view list) {
        const fs::path file = table.folder / "data/npcs.json";
        const bool first = !fs::exists(file);
        write_atomically(file, list);
        if (first) return table.start();
        fs::last_write_time(file, fs::last_write_time(file) + 1s * ++rewritten);
        table.pass(6s);
    }
    // As a client has him that heard all of this.
    static json::object state(const std::vector<json::object>& heard, std::string_view name) {
        json::object known;
        const auto hear = [&](const json::value& told) {
            const json::object& one = told.as_object();
            if (text_or(one, "id", "") == name && int_or(known, "rev", 0) <= int_or(one, "rev", 0)) known = one;
        };
        for (const json::object& packet : heard) {
            if (const json::value* one = find(packet, "npc")) hear(*one);
            if (const json::array* all = find_array(packet, "npcs")) std::for_each(all->begin(), all->end(), hear);
        }
        return known;
    }
    static Tile tile(const json::object& state) { return {int_or(state, "x", -1), int_or(state, "y", -1)}; }
    // Of the world, in real seconds since midnight. An open login form asks meanwhile, or it would be let go.
    void until(std::chrono::seconds hour, Seat* form = nullptr) {
        const auto passed = std::chrono::seconds(int_or(table.server->world_clock.packet(table.now), "seq", 0));
        for (auto rest = hour - passed; rest > 0s; rest -= 1min) {
            table.pass(std::min<std::chrono::seconds>(rest, 1min));
            if (form) form->says({{"type", "request_player_list"}});
        }
    }

    static constexpr auto MORNING = 451s;
    Table table;
    int rewritten = 0;
};

TEST_F(Town, PeopleWalkAboutByDayAndGoHomeAtNight) {
    people(R"([{"name":"Tam","map_name":"wendlemoor","x":1,"y":1,"stationary":false},
               {"name":"Mira","map":"Maps/Wendlemoor.JSON","x":6,"y":1,"stationary":false},
               {"name":"Reke","x":8,"y":1}])");
    Seat& viewer = table.connect(); // of the login form
    table.pass(1s);
    EXPECT_TRUE(state(viewer.heard(), "Tam").at("hidden").as_bool());
    EXPECT_FALSE(state(viewer.heard(), "Reke").at("hidden").as_bool());

    until(MORNING, &viewer);
    EXPECT_EQ(tile(state(viewer.heard(), "Tam")), (Tile{1, 3})) << "the door is in the way of the doorstep";
    EXPECT_EQ(tile(state(viewer.heard(), "Mira")), (Tile{6, 2}));
    std::map<std::string, Tile> before;
    int steps = 0;
    viewer.clear();
    for (; table.server->world_clock.is_night() == false; table.pass(1s)) {
        for (const json::object& packet : viewer.heard("npc_state")) {
            const json::object& npc = packet.at("npc").as_object();
            const Tile to = tile(npc);
            const std::string name = text_or(npc, "id", "");
            const Tile from = before.try_emplace(name, to).first->second;
            EXPECT_LE(std::abs(to.x - from.x) + std::abs(to.y - from.y), 1) << name;
            const char ground = TOWN[static_cast<std::size_t>(to.y)][static_cast<std::size_t>(to.x)];
            EXPECT_EQ(ground, '.') << name << " at " << to.x << "," << to.y;
            before[name] = to;
            ++steps;
        }
        viewer.clear();
        viewer.says({{"type", "request_player_list"}});
    }
    EXPECT_GT(steps, 2 * 1000 / 10);
    EXPECT_LT(steps, 2 * 1100 / 5);
    EXPECT_FALSE(before.contains("Reke"));

    // Tam opens his door and shuts it behind him.
    table.pass(15s);
    EXPECT_EQ(tile(state(viewer.heard(), "Tam")), (Tile{1, 1}));
    EXPECT_TRUE(state(viewer.heard(), "Tam").at("hidden").as_bool());
    EXPECT_TRUE(state(viewer.heard(), "Mira").at("hidden").as_bool());
    std::vector<bool> door;
    for (const json::object& packet : viewer.heard("door_state")) door.push_back(packet.at("open").as_bool());
    EXPECT_EQ(door, (std::vector<bool>{true, false}));
}

TEST_F(Town, WhoseWayHomeIsBlockedIsThereInTheEnd) {
    people(R"([{"name":"Tam","map_name":"wendlemoor","x":1,"y":1,"stationary":false},
               {"name":"Guard","x":1,"y":3}])");
    Seat& viewer = table.connect();
    until(MORNING, &viewer);
    ASSERT_FALSE(state(viewer.heard(), "Tam").at("hidden").as_bool());
    for (; !table.server->world_clock.is_night(); table.pass(1s)) viewer.says({{"type", "request_player_list"}});
    table.pass(25s);
    EXPECT_TRUE(state(viewer.heard(), "Tam").at("hidden").as_bool());
}

TEST_F(Town, NobodyWhoWasSavedThereIsWalledIn) {
    write_atomically(table.folder / "data/maps/wendlemoor.json",
                     map_text({"######", "#.##.#", "####.0", "####.#", "####.#", "######"}));
    people(R"([{"name":"Reke","x":4,"y":3}])"); // and nobody gets past him
    for (const auto& [saved, awake] :
         {std::pair<Tile, Tile>{{1, 1}, {4, 1}}, {{3, 2}, {3, 2}}, {{4, 2}, {4, 2}}, {{4, 4}, {4, 2}}}) {
        Seat& ann = table.join("Ann");
        ann.record().stand_at(saved.x, saved.y);
        ann.leaves();
        Seat& again = table.join("Ann");
        EXPECT_EQ((Tile{again.record().x(), again.record().y()}), awake) << saved.x << ", " << saved.y;
        again.leaves();
    }
}

TEST_F(Town, NobodyIsLedIntoAWall) {
    write_atomically(table.folder / "data/maps/wendlemoor.json",
                     map_text({"#######", "#...###", "#.0.###", "#######"}));
    table.start();
    Seat &eve = table.join("Eve"), &bob = table.join("Bob");
    table.server->parties.join("Bob", "Eve");
    eve.record().stand_at(3, 1);
    std::vector<std::int64_t> led_to;
    for (int step = 0; step < 4; ++step, table.pass(200ms)) {
        eve.says({{"type", "move"}, {"dx", 1}}); // her client knows no walls
        led_to.push_back(bob.record().x());
    }
    EXPECT_EQ(led_to, (std::vector<std::int64_t>{3, 4, 3, 4})) << "never farther than beside a free tile";
}

TEST_F(Town, OnlyItsRealDoorsAreRemembered) {
    table.start(); // finds the maps
    Seat& ann = table.join("Ann");
    ann.record().stand_at(1, 3);
    ann.says({{"type", "door_state"}, {"x", 1}, {"y", 2}, {"open", true}});
    ann.says({{"type", "door_state"}, {"x", 3}, {"y", 3}, {"open", true}});
    ann.says({{"type", "door_state"}, {"x", 3}, {"y", 3}, {"open", true}, {"map", "made_up"}});
    EXPECT_EQ(table.server->doors.touched("wendlemoor"), 1U);
    EXPECT_EQ(table.server->doors.touched("made_up"), 0U);
}

TEST_F(Town, EverybodySeesThemOnTheSameTile) {
    people(
        R"([{"name":"Tam","x":3,"y":1,"stationary":false}, {"name":"Bat","map":"cave","x":1,"y":9,"stationary":0}])");
    until(MORNING + 200s);
    Seat &ann = table.join("Ann"), &ben = table.join("Ben");
    table.server->players.go_to_map(ben.record(), "cave", 1, 1);
    table.pass(200s);
    EXPECT_FALSE(ann.heard("npc_state").empty());
    for (const json::object& packet : ann.heard("npc_state")) EXPECT_EQ(packet.at("npc").at("id"), "Tam");
    for (const json::object& packet : ben.heard("npc_state")) EXPECT_EQ(packet.at("npc").at("id"), "Bat");

    ann.says({{"type", "player_update"}, {"data", {{"map", "cave"}, {"x", 1}, {"y", 2}}}});
    EXPECT_EQ(state(ann.heard(), "Bat"), state(ben.heard(), "Bat"));

    Seat& cid = table.connect();
    cid.says({{"type", "register"}, {"username", "Cid"}, {"password", "secret"}});
    cid.clear();
    cid.says({{"type", "login"}, {"username", "Cid"}, {"password", "secret"}, {"version", "1.0"}});
    const json::object login = cid.last("login_result").at("data").as_object();
    EXPECT_EQ(state({login}, "Bat"), state(ben.heard(), "Bat"));
    EXPECT_EQ(login.at("npcs").as_array().size(), 2U);
}

TEST_F(Town, WhoIsBadlyWrittenDownIsMovedOrLeftOut) {
    people(R"([5, {"name":"Lost","x":"east"}, {"name":"InAWall","x":2,"y":2}, {"name":"FarOff","x":99,"y":-3},
               {"map_name":"cave","x":"1","y":2.0}, {"name":"Nowhere","map_name":"no such map","x":7,"y":3}])");
    const json::array states = table.server->residents.states();
    ASSERT_EQ(states.size(), 4U);
    EXPECT_EQ(tile(states[0].as_object()), (Tile{3, 2}));
    EXPECT_EQ(states[0].at("rev"), 1);
    EXPECT_EQ(tile(states[1].as_object()), (Tile{8, 1}));
    EXPECT_EQ(states[1].at("rev"), 2);
    EXPECT_THAT(text_or(states[2].as_object(), "id", ""), testing::MatchesRegex("npc_[0-9]{4}"));
    EXPECT_EQ(tile(states[3].as_object()), (Tile{7, 3}));

    people("{}");
    people("[{");
    EXPECT_EQ(table.server->residents.states(), states) << "a list that can't be read changes nothing";
}

TEST_F(Town, ANewListCountsWhileTheServerRuns) {
    people(
        R"([{"name":"Tam","x":3,"y":1,"stationary":false}, {"name":"Reke","x":8,"y":1}, {"name":"Odo","x":5,"y":1}])");
    until(MORNING + 100s);
    Seat& ann = table.join("Ann");
    const json::object login{{"npcs", table.server->residents.states()}};
    people(
        R"([{"name":"Reke","x":8,"y":3}, {"name":"Tam","x":3,"y":1,"stationary":false}, {"name":"Wick","x":7,"y":1}])");
    std::vector<json::object> heard = ann.heard();
    heard.insert(heard.begin(), login);
    EXPECT_EQ(tile(state(heard, "Reke")), (Tile{8, 3}));
    EXPECT_EQ(tile(state(heard, "Wick")), (Tile{7, 1}));
    EXPECT_TRUE(state(heard, "Odo").at("hidden").as_bool());
    const Tile then = tile(state({login}, "Tam")), now = tile(state(heard, "Tam"));
    EXPECT_LE(std::abs(then.x - now.x) + std::abs(then.y - now.y), 2) << "he goes on from where he was";
}

// Walls may have come since somebody was saved there.
TEST(Footpaths, WhoIsWalledInComesOutWhereThereIsAWayOn) {
    const auto from = [](const std::vector<std::string>& rows, Tile tile) {
        return nearest_with_a_way_out(MapGround(MapDocument(map_text(rows))), tile);
    };
    const std::vector<std::string> rooms{"#########", //
                                         "#...#...#", //
                                         "#...#.0.#", //
                                         "#########"};
    EXPECT_EQ(from(rooms, {7, 1}), (Tile{7, 1}));
    EXPECT_EQ(from(rooms, {3, 2}), (Tile{5, 2}));
    EXPECT_EQ(from({"####", "#..#", "####"}, {1, 1}), (Tile{1, 1})) << "nobody has to leave a map without a pad";
}

} // namespace
} // namespace qm
