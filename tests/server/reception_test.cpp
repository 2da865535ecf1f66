// Who may stand at the door, and for how long.
#include "server/table.h"
#include "tools/kept_log.h"

namespace qm {
namespace {

TEST(Reception, BadLinesShutOutAnAddressForAnHourAndNobodyWhoPlaysThere) {
    const KeptLog log;
    Table table;
    const auto three_bad_lines = [&](const char* ip) {
        Seat& seat = table.connect(ip);
        for (int i = 0; i < 3; ++i) seat.writes("x");
        return seat.closed();
    };
    const auto lets_in = [&](const char* ip) { return bool(table.connect(ip).id); };

    EXPECT_TRUE(three_bad_lines("10.0.0.1"));
    EXPECT_FALSE(lets_in("10.0.0.1"));
    EXPECT_TRUE(lets_in("10.0.0.2"));
    table.now = table.now + 59min;
    EXPECT_FALSE(lets_in("10.0.0.1"));
    table.now = table.now + 1min;
    EXPECT_TRUE(lets_in("10.0.0.1"));
    EXPECT_FALSE(fs::exists(table.folder / "banned_ips.json")) << "that is for the staff's bans";

    Seat& ann = table.connect("10.0.0.1");
    ann.says({{"type", "register"}, {"username", "Ann"}, {"password", "secret"}});
    ann.says({{"type", "login"}, {"username", "Ann"}, {"password", "secret"}, {"version", "1.0"}});
    for (int i = 0; i < 20; ++i) EXPECT_TRUE(three_bad_lines("10.0.0.1"));
    EXPECT_TRUE(lets_in("10.0.0.1"));
    EXPECT_FALSE(ann.closed());
    const std::string written = read_file(table.folder / "log.log").value();
    EXPECT_LT(std::count(written.begin(), written.end(), '\n'), 40) << "nor does he fill the disk";

    table.server->bans.ban("10.0.0.3");
    for (int i = 0; i < 1'000; ++i, table.now = table.now + 1500ms) EXPECT_FALSE(lets_in("10.0.0.3"));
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
