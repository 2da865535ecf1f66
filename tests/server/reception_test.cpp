// Who may stand at the door, and for how long.
#include "base/words.h"
#include "server/table.h"
#include "tools/kept_log.h"

namespace qm {
namespace {

TEST(Reception, ThreeBadLinesEndTheConnectionAndShutOutNobody) {
    Table table;
    for (int visit = 0; visit < 20; ++visit) {
        Seat &browser = table.connect("10.0.0.1"), &neighbour = table.connect("10.0.0.1");
        for (const char* line : {"GET / HTTP/1.1", "", "Host: marrowfen.example", "Accept: */*"}) {
            EXPECT_FALSE(browser.closed()) << line;
            browser.writes(line);
        }
        EXPECT_TRUE(browser.closed());
        neighbour.writes("x");
        EXPECT_FALSE(neighbour.closed());
    }
    const std::string written = read_file(table.folder / "log.log").value();
    EXPECT_LT(std::count(written.begin(), written.end(), '\n'), 40) << "nor do they fill the disk";
}

TEST(Reception, OfABannedClientWhoKnocksTheLogTellsNowAndThen) {
    const KeptLog log;
    Table table;
    table.server->bans.ban("10.0.0.3");
    for (int i = 0; i < 1'000; ++i, table.now = table.now + 1500ms) EXPECT_FALSE(table.connect("10.0.0.3").id);
    EXPECT_EQ(log.count("Rejected connection from banned IP: 10.0.0.3"), 3) << "in 25 minutes";
}

TEST(Reception, LetsGoOfStrangersWhoSayNothing) {
    Table table;
    Seat &silent = table.connect("10.0.0.1"), &form = table.connect("10.0.0.1"), &ann = table.join("Ann");
    EXPECT_LT(table.reception->longest_line(silent.id), 100'000U);
    EXPECT_GT(table.reception->longest_line(ann.id), 2'000'000U);
    for (int i = 0; i < 13; ++i) {
        EXPECT_FALSE(silent.closed());
        form.says({{"type", "request_player_list"}});
        table.pass(10s);
    }
    EXPECT_TRUE(silent.closed());
    EXPECT_FALSE(form.closed());
    EXPECT_FALSE(ann.closed());
}

TEST(Reception, NobodyFillsTheDiskWithItsLog) {
    const KeptLog log;
    Table table;
    Seat& eve = table.join("Eve");
    int said = 0;
    while (said < 10'000 && table.reception->may_speak(eve.id)) {
        eve.says({{"type", "battle_sync"}}); // without a fight, which is worth a line
        ++said;
    }
    EXPECT_LT(said, 5'000);
    EXPECT_GE(log.count("no active battle for sender=Eve"), said);
}

TEST(Reception, OnlyASheetIsLongerThanACharacter) {
    Table table;
    Seat& ann = table.join("Ann");
    const std::string numbers = join(std::vector<std::string>(150'000, "1"), ","), letters(300'000, 'x');
    const std::pair<std::string, bool> cases[] = {
        {R"({"type":"chat","message":")" + letters + "\"}", false},
        {R"({"type":"sprite_upload","data":[)" + numbers + "]}", false},
        {R"({"type":"sprite_upload","data":")" + letters + "\"}", true},
        {R"({"data":")" + letters + R"(","type":"sprite_upload"})", true},
    };
    for (const auto& [line, is_read] : cases) {
        ann.clear();
        ann.writes(line);
        EXPECT_EQ(ann.heard("error").empty(), is_read) << line.substr(0, 40);
    }
}

// Such keys can be chosen so that reading them takes half a second.
TEST(Reception, ReadsNoTableThatNoCharacterHas) {
    const auto table_of = [](int keys) {
        json::object table;
        for (int i = 0; i < keys; ++i) table[std::to_string(i)] = 1;
        return table;
    };
    Table table;
    Seat &ann = table.join("Ann"), &stranger = table.connect();
    const auto is_read = [](Seat& seat, const json::object& fields) {
        seat.clear();
        seat.says({{"type", "world_time_request"}, {"data", fields}});
        EXPECT_EQ(seat.heard("error").size() + seat.heard("world_time_update").size(), 1U);
        return seat.heard("error").empty();
    };
    const json::array bag(1'000, json::object{{"item", table_of(30)}, {"quantity", 1}});
    EXPECT_TRUE(is_read(ann, {{"inventory", bag}, {"stats", table_of(1'000)}, {"options", table_of(1'000)}}));
    EXPECT_FALSE(is_read(ann, table_of(24'000)));
    EXPECT_TRUE(is_read(stranger, table_of(20)));
    EXPECT_FALSE(is_read(stranger, table_of(1'000)));
    for (int i = 0; i < 5; ++i) is_read(ann, table_of(24'000));
    EXPECT_FALSE(ann.closed()) << "what is too wide is dropped like what is too long";
}

TEST(Reception, WhoeverKnocksAllTheTimeHoldsUpNobodyAndFillsNoLog) {
    const KeptLog log;
    ServerSettings settings;
    settings.patch_exe = "build.bin";
    Table table(settings);
    write_atomically(table.folder / "build.bin", "the game");
    table.join("Ann").leaves();
    Seat& ann = table.connect("10.0.0.1");
    ann.says({{"type", "login"}, {"username", "Ann"}, {"password", "secret"}, {"version", "1.0"}});
    for (int i = 0; i < 500; ++i) {
        Seat& eve = table.connect("10.0.0.1");
        eve.says({{"type", "login"}, {"username", "nobody_here"}, {"password", "x"}});
        EXPECT_FALSE(eve.heard("login_result").empty());
        for (const char* type : {"version_request", "download_request"}) eve.says({{"type", type}});
        EXPECT_FALSE(eve.heard("download_complete").empty());
        eve.leaves();
    }
    EXPECT_TRUE(table.reception->may_speak(ann.id));
    table.pass(61s);
    EXPECT_LT(log.count("User not registered"), 40);
    EXPECT_LT(log.count("Client connected"), 40);
    EXPECT_LT(log.count("Served version_info"), 40);
    EXPECT_LT(log.count("Streaming build.bin"), 40);
    EXPECT_EQ(log.count("more connections from 10.0.0.1"), 1);
}

TEST(Reception, AFullBagIsSavedLessOftenThanAnEmptyOne) {
    Table table;
    Seat &ann = table.join("Ann"), &ben = table.join("Ben");
    ben.record().set("inventory", json::array(900, json::object{{"item", {{"name", std::string(150, 'x')}}}}));
    for (int i = 0; i < 200; ++i, table.pass(100ms)) {
        for (Seat* seat : {&ann, &ben}) seat->record().set("gold", i);
    }
    EXPECT_GE(table.server->store.saves("Ann"), 35U);
    EXPECT_LE(table.server->store.saves("Ben"), 8U);
    EXPECT_GE(table.server->store.saves("Ben"), 3U);
}

TEST(Reception, TellsItsFiguresWhileSomebodyIsThere) {
    const KeptLog log;
    Table table;
    table.pass(2min);
    EXPECT_EQ(log.count("[NET][STATS]"), 0);
    Seat& ann = table.join("Ann");
    table.pass(2min);
    EXPECT_EQ(log.count("[NET][STATS]"), 4) << "she only stands and chats";
    ann.leaves();
    table.pass(2min);
    EXPECT_EQ(log.count("[NET][STATS]"), 4);
}

TEST(Reception, TellsTheHostOfStaffWhoAreNobodyYet) {
    const KeptLog log;
    Table table({.gm_ids = "Gia, Ann"});
    table.join("Ann");
    EXPECT_EQ(log.count("'ann' is listed as staff and has no account"), 1);
    table.start();
    EXPECT_EQ(log.count("'ann' is listed as staff and has no account"), 1);
    EXPECT_EQ(log.count("'gia' is listed as staff and has no account"), 2);
}

} // namespace
} // namespace qm
