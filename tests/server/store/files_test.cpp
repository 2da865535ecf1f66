// What stands on the disk: accounts, characters and bans, and what becomes of them when something goes wrong.
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "base/text.h"
#include "characters/snapshot.h"
#include "model/item_catalogue.h"
#include "server/common/map_names.h"
#include "server/store/accounts.h"
#include "server/table.h"

namespace qm {
namespace {

void damage(const fs::path& file) {
    const std::string whole = read_file(file).value();
    std::ofstream(file, std::ios::trunc) << whole.substr(0, whole.size() / 2);
}

TEST(JsonFiles, EndWithTheNewestStateAndShowItAtOnce) {
    Table table;
    JsonFiles& files = table.server->files;
    const fs::path path = table.folder / "counter.json";
    int told = 0;
    for (int i = 0; i <= 200; ++i) {
        files.write(path, std::to_string(i), fs::perms::owner_all, [&told](bool on_disk) { told += on_disk; });
        ASSERT_EQ(*files.waiting(path), std::to_string(i));
    }
    table.settle();
    EXPECT_EQ(read_file(path), "200");
    EXPECT_EQ(told, 201);
    EXPECT_EQ(files.waiting(path), nullptr);
}

TEST(JsonFiles, KeepWhatCannotBeWrittenUntilItCan) {
    Table table;
    JsonFiles& files = table.server->files;
    const fs::path path = table.folder / "later" / "file.json";
    std::optional<bool> told;
    files.write(path, "1", fs::perms::owner_all, [&told](bool on_disk) { told = on_disk; });
    table.settle();
    EXPECT_EQ(told, false);
    EXPECT_EQ(*files.waiting(path), "1");

    fs::create_directories(path.parent_path());
    table.pass(6s);
    EXPECT_EQ(read_file(path), "1");
    EXPECT_EQ(files.waiting(path), nullptr);
}

TEST(Accounts, AreKeptWithoutTheirPasswords) {
    Table table;
    table.join("Alice", "open sesame");
    const std::string file = read_file(table.folder / "users.json").value();
    const json::value accounts = parse_json(file);
    EXPECT_EQ(accounts.at("Alice").at("kdf"), "pbkdf2-sha256");
    EXPECT_EQ(accounts.at("Alice").at("rounds"), 1'000);
    EXPECT_FALSE(contains(file, "sesame"));
    EXPECT_EQ(fs::status(table.folder / "users.json").permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST(Accounts, ReplaceAPasswordInClearAtItsLogin) {
    Table table;
    table.server.reset();
    write_atomically(table.folder / "users.json", R"({"Old_1": "in clear", "odd": {"kdf": "another"}})");
    table.start();
    table.join("old_1", "in clear").leaves();

    const json::value accounts = parse_json(read_file(table.folder / "users.json").value());
    EXPECT_TRUE(accounts.at("Old_1").is_object());
    EXPECT_EQ(accounts.at("odd").at("kdf"), "another");
    table.start();
    table.join("Old_1", "in clear");
}

TEST(Accounts, CanBeMadeAgainWhenTheDiskWasFull) {
    Table table;
    const fs::path in_the_way = table.folder / "users.json" / "something";
    fs::create_directories(in_the_way);
    Seat& seat = table.connect();
    const json::object wish{{"type", "register"}, {"username", "Ann"}, {"password", "secret"}};
    seat.says(wish);
    EXPECT_EQ(seat.last("register_result").at("success"), false);
    fs::remove_all(in_the_way.parent_path());
    seat.says(wish);
    EXPECT_EQ(seat.last("register_result").at("success"), true);
}

TEST(Accounts, CanBeMadeAgainWhenOnlyTheirCharactersFoundNoRoom) {
    Table table;
    Seat& seat = table.connect();
    const auto is_registered = [&](const char* password) {
        table.sign_up(seat, "Ann", password);
        return seat.last("register_result").at("success").as_bool();
    };
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    ::getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{1'000, usual.rlim_max}; // for the accounts it is enough
    ::setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_FALSE(is_registered("first try"));
    ::setrlimit(RLIMIT_FSIZE, &usual);
    table.pass(6s);
    EXPECT_TRUE(is_registered("second try"));
    table.join("Ann", "second try");
}

TEST(Accounts, StopAStartThatWouldLoseThem) {
    Table table;
    table.join("Alice");
    damage(table.folder / "users.json");
    try {
        table.start();
        ADD_FAILURE() << "it starts without the accounts";
    } catch (const std::exception& error) {
        EXPECT_TRUE(contains(error.what(), "users.json")) << error.what();
    }
}

TEST(Accounts, BelongToOneServerAtATime) {
    Table table;
    const Loop loop{[](const std::function<void()>&) {}, [](Tick) {}};
    EXPECT_THROW(GameServer({}, table.server->folders, loop, table.now), std::exception);
}

TEST(Characters, AreAsTheyWereAfterARestart) {
    Table table;
    Seat& ann = table.join("Ann");
    ann.record().set("gold", 777);
    ann.record().set("from the future", json::array{1, json::object{{"deep", nullptr}}});
    table.server->players.go_to_map(ann.record(), "Maps\\Cont1.JSON", 30, 4);
    table.pass(700ms); // no logout: the program is killed

    table.start();
    const PlayerRecord& again = table.join("Ann").record();
    EXPECT_EQ(again.whole("gold"), 777);
    EXPECT_EQ(again.fields().at("from the future"), (json::value{1, json::object{{"deep", nullptr}}}));
    EXPECT_EQ(again.map(), "data/maps/Cont1.json");
    EXPECT_EQ(again.map_key(), "cont1");
    EXPECT_EQ(again.x(), 30);
}

TEST(Characters, AreLeftAloneWhenTheyCannotBeRead) {
    Table table;
    table.join("Ann").leaves();
    const fs::path file = table.folder / "players" / "Ann.json";
    damage(file);
    const auto damaged = read_file(file);

    Seat& ann = table.connect();
    ann.says({{"type", "login"}, {"username", "Ann"}, {"password", "secret"}, {"version", "1"}});
    EXPECT_EQ(ann.last("login_result").at("data").at("reason"), "Server error loading profile");
    ann.leaves();
    table.pass(2s);
    EXPECT_EQ(read_file(file), damaged);
}

// Of a disk that is pulled, the folder stays on which it was mounted. One that a host moves leaves nothing.
TEST(Characters, AreNeitherReplacedNorLostWhileTheirDiskIsAway) {
    Table table;
    Seat& ben = table.join("Ben");
    const fs::path folder = table.folder / "players", elsewhere = table.folder / "moved";
    const auto gold_of = [&](const char* name) {
        return read_json_file(folder / fmt::format("{}.json", name))->at("gold").to_number<int>();
    };
    int gold = 700;
    for (const bool leaves_a_folder : {false, true, false, true}) {
        SCOPED_TRACE(gold);
        Seat& ann = table.join("Ann");
        ann.record().set("gold", ++gold);
        ann.leaves();
        fs::rename(folder, elsewhere);
        if (leaves_a_folder) fs::create_directory(folder);

        Seat& again = table.connect();
        again.says({{"type", "login"}, {"username", "Ann"}, {"password", "secret"}, {"version", "1"}});
        EXPECT_EQ(again.last("login_result").at("data").at("reason"), "Server error loading profile");
        Seat& newcomer = table.connect();
        table.sign_up(newcomer, fmt::format("Newcomer{}", gold));
        EXPECT_EQ(newcomer.last("register_result").at("success"), false);
        ben.record().set("gold", gold);
        table.pass(10s);
        EXPECT_EQ(fs::exists(folder) && !fs::is_empty(folder), false) << "something was written into what lies there";
        fs::remove(folder);
        fs::rename(elsewhere, folder);

        table.pass(6s);
        EXPECT_EQ(gold_of("Ann"), gold);
        EXPECT_EQ(gold_of("Ben"), gold);
    }
    table.join("Ann").leaves();
    fs::remove(folder / "Ann.json");
    EXPECT_EQ(table.join("Ann").record().whole("gold"), 500);
}

TEST(Characters, GoOnWhenOnlyTheMarkOfTheirFolderHasGone) {
    Table table;
    Seat& ben = table.join("Ben");
    const fs::path mark = table.folder / "players/.characters", file = table.folder / "players/Ben.json";
    const auto first = read_file(mark);
    int gold = 700;
    for (const bool is_another : {false, true}) {
        SCOPED_TRACE(is_another ? "a copy was laid over it" : "a tidy host");
        fs::remove(mark);
        if (is_another) write_atomically(mark, "of yesterday");
        table.join("Ann").leaves();
        ben.record().set("gold", ++gold);
        table.pass(10s);
        EXPECT_EQ(read_json_file(file)->at("gold"), gold);
        EXPECT_EQ(read_file(mark), first);
    }
}

// What is to be written together, while the disk is pulled: of that, the folder stays on which it was mounted.
TEST(Characters, AreTradedWhollyOrNotAtAllWhileTheirDiskGoes) {
    static fs::path folder, elsewhere;
    const JsonFiles::Amend pull = [](const fs::path&, std::string text) {
        if (!fs::exists(elsewhere)) {
            fs::rename(folder, elsewhere);
            fs::create_directory(folder);
        }
        return text;
    };
    for (const bool is_killed : {false, true}) {
        SCOPED_TRACE(is_killed);
        Table table;
        folder = table.folder / "players";
        elsewhere = table.folder / "elsewhere";
        std::vector<bool> told;
        table.server->files.together([&] {
            for (const char* name : {"Ann.json", "Ben.json"}) {
                table.server->files.write(
                    folder / name, R"({"gold": 777})", fs::perms::owner_all,
                    [&](bool on_disk) { told.push_back(on_disk); }, pull);
            }
        });
        table.settle();
        EXPECT_EQ(told, std::vector<bool>({false, false}));
        fs::remove_all(folder);
        fs::rename(elsewhere, folder);
        fs::create_directory(elsewhere); // it is pulled once
        if (is_killed) table.start();
        table.pass(6s);
        for (const char* name : {"Ann.json", "Ben.json"})
            EXPECT_EQ(read_json_file(folder / name).value().at("gold"), 777) << name;
    }
}

TEST(Characters, StopAStartThatWouldMakeNewcomersOfAll) {
    Table table;
    table.join("Ann").leaves();
    table.server.reset();
    const fs::path folder = table.folder / "players", elsewhere = table.folder / "elsewhere";
    fs::rename(folder, elsewhere);
    write_atomically(table.folder / "unfinished_write.json",
                     R"([{"path": "players/Ann.json", "text": "{\"gold\": 777}"}])");
    EXPECT_THROW(table.start(), std::exception);
    EXPECT_FALSE(fs::exists(folder)) << "what a host brings back would land in it";
    fs::create_directory(folder); // on which a disk was mounted, after a server had once run without that
    write_atomically(folder / ".characters", "of that day");
    EXPECT_THROW(table.start(), std::exception);
    fs::remove_all(folder);
    fs::rename(elsewhere, folder);
    table.start();
    EXPECT_EQ(table.join("Ann").record().whole("gold"), 777);
}

// A machine starts its server before its disk is there.
TEST(Characters, OfAnotherDiskAreNotOverwritten) {
    Table table;
    table.join("Ann").leaves();
    table.server.reset();
    const fs::path accounts = table.folder / "users.json", elsewhere = table.folder / "elsewhere";
    const auto known = read_file(accounts);
    fs::create_directory(elsewhere);
    const char* const parts[] = {"players", "users.json", ".characters"};
    for (const char* part : parts) fs::rename(table.folder / part, elsewhere / part);
    table.start();
    for (const char* part : parts) {
        fs::remove_all(table.folder / part);
        fs::rename(elsewhere / part, table.folder / part);
    }

    Seat& newcomer = table.connect();
    table.sign_up(newcomer, "Ben");
    EXPECT_EQ(newcomer.last("register_result").at("success"), false);
    EXPECT_FALSE(table.server->shut_down(table.now));
    EXPECT_EQ(read_file(accounts), known);
}

TEST(Characters, AreBroughtIntoOrder) {
    Table table;
    fs::create_directories(table.folder / "data/maps");
    write_atomically(table.folder / "data/maps/Small.json", R"({"width": 40, "height": 30})");
    table.server.reset();
    write_atomically(table.folder / "users.json", R"({"Ann": "secret"})");
    write_atomically(table.folder / "players/Ann.json", R"({
        "gold": null, "level": 3, "exp": 10, "hp": -3, "hair_color": "red", "x": "99", "y": -5,
        "map": "small", "quests": 7, "party": ["x"],
        "known_enemy_weaknesses": {" Slime ": ["Fire", "fire", ""], "bat": "Wind"},
        "prof_cooldowns": {"Maps/Cont1.json": {"old": 1, "new": 99999999999999}, "gone": {"old": 1}}})");
    table.start();
    Seat& ann = table.join("Ann");
    PlayerRecord& record = ann.record();
    EXPECT_EQ(record.whole("gold"), 500);
    EXPECT_EQ(record.whole("total_exp"), 330);
    EXPECT_EQ(record.hp(), 1);
    EXPECT_EQ(record.find("hair_color"), nullptr);
    EXPECT_EQ(record.x(), 39);
    EXPECT_EQ(record.y(), 0);
    EXPECT_EQ(record.text("uuid").size(), 32U);
    EXPECT_EQ(record.fields().at("prof_cooldowns"),
              (json::object{{"cont1", {{"new", table.now.ms() + LONGEST_NODE_REST.count()}}}}));
    EXPECT_EQ(write_json(record.fields().at("quests")), R"({"active":{},"completed":{}})");

    table.server->put_in_order(record, table.now);
    EXPECT_EQ(write_json(record.fields().at("known_enemy_weaknesses")), R"({"slime":["fire"],"bat":["wind"]})");
    EXPECT_EQ(record.find("party"), nullptr);
}

// Until now gear that can be drawn was worn for show alone, and a login took away what levels had given.
TEST(Characters, OfOlderServersLoseNothingAndGainWhatTheirGearPromises) {
    Table table;
    table.server.reset();
    const json::object hat = find_item("Scout Hat")->to_dict(), pants = find_item("Legwear Archer Pants")->to_dict();
    write_atomically(table.folder / "users.json", R"({"Ann": "secret"})");
    write_atomically(table.folder / "players/Ann.json",
                     write_json(json::object{{"level", 12},
                                             {"jobclass", "Mage"},
                                             {"max_hp", 120},
                                             {"max_mp", 130},
                                             {"stats", {{"STR", 9}, {"LCK", 9}, {"MP", 0}}},
                                             {"vanity_head", hat},
                                             {"vanity_legs", pants}}));
    table.start();
    const PlayerRecord& record = table.join("Ann").record();
    EXPECT_EQ(record.fields().at("helmet"), json::value(hat));
    EXPECT_EQ(record.find("vanity_head"), nullptr);
    EXPECT_EQ(record.find("stats")->at("STR"), 9 + 2 + 2);
    EXPECT_EQ(maxima_of(record), (Maxima{120, 130}));
    const Player ann = player_from_dict(record.fields());
    EXPECT_EQ((Maxima{ann.max_hp, ann.max_mp}), (Maxima{120, 130}));
    EXPECT_FALSE(ann.stats.has("MP"));
}

TEST(Characters, OfPeopleWhoAreOfflineChangeInOneStep) {
    Table table;
    table.join("Ann").leaves();
    const auto give = [&](const std::string& name) {
        table.server->change_player(name, table.now, [](PlayerRecord* player) {
            if (player) player->set("gold", player->whole("gold") + 10);
        });
    };
    // Both read the file before either has written it.
    give("Ann");
    give("Ann");
    table.settle();
    EXPECT_EQ(table.join("Ann").record().whole("gold"), 520);

    give("nobody");
    give("../users");
    table.settle();
    EXPECT_FALSE(fs::exists(table.folder / "players/nobody.json"));
}

TEST(Maps, StayAsTheyWereWhileSomebodyWritesThem) {
    Table table;
    const fs::path map = table.folder / "data/maps/wendlemoor.json";
    fs::create_directories(map.parent_path());
    write_atomically(map, R"({"width": 90, "height": 90})");
    table.start();
    Seat& ann = table.join("Ann");
    table.server->players.go_to_map(ann.record(), START_MAP, 80, 70);
    for (int step = 1; step <= 2; ++step) {
        ann.says({{"type", "move"}, {"dx", 1}});
        EXPECT_EQ(ann.record().x(), 80 + step);
        EXPECT_EQ(ann.record().y(), 70);
        damage(map);
        table.pass(6s);
    }
}

TEST(Maps, AreReadWhenThatIsPossibleAgain) {
    Table table;
    const fs::path map = table.folder / "data/maps/wendlemoor.json", elsewhere = table.folder / "map";
    fs::create_directories(map.parent_path());
    // Nobody can read a folder, and changes its time by that. Root could read any file.
    fs::create_directory(map);
    write_atomically(elsewhere, R"({"width": 90, "height": 90})");
    fs::last_write_time(elsewhere, fs::last_write_time(map));
    table.start();
    EXPECT_EQ(table.server->maps.of(START_MAP, table.now.tick).width(), 50);
    fs::remove(map);
    fs::rename(elsewhere, map);
    table.pass(6s);
    EXPECT_EQ(table.server->maps.of(START_MAP, table.now.tick).width(), 90);
}

TEST(BanList, DescribesALineWithoutItsSecrets) {
    for (const char* line : {
             R"({"type":"login","username":"ann","password":"hunt)",
             R"({"type":"login","username":"ann","login_key":"hunt)",
             R"({"player_id":"ann","type":"whisper","target":"hunter","message":"my password is hunt)",
             R"({"player_id":"ann","Message":"hunt","type":"whisper)",
             R"({"player_id":"ann","type":"command","text":"/whisper bob hunt)",
             R"({"player_id":"ann","type":"chat","channel":"friends","message":"hunt)",
             R"({"type":"player_update","data":{"player_id":"ann","uuid":"hunt)",
         }) {
        const std::string description = describe_malformed(line);
        EXPECT_TRUE(contains(description, "ann")) << description;
        EXPECT_FALSE(contains(description, "hunt")) << description;
    }
    EXPECT_LT(describe_malformed(std::string(3'000'000, 'x')).size(), 300U);
    EXPECT_FALSE(contains(describe_malformed("a\n[STOP] forged"), "\n"));
}

} // namespace
} // namespace qm
