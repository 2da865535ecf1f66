/*
 * Checks which servers the client tries, how login keys are kept and how settings are held within
 * bounds. Hosts are read from text into a list with the main one in front, and the keys in the
 * save folder then reorder it: keeping a key also records which host was used last.
 */
#include "net/network_settings.h"

#include <gmock/gmock.h>

#include "base/settings.h"
#include "base/temp_folder.h"
#include "net/login_keys.h"

namespace qm {

// GoogleTest finds this by the type of the argument, so it has to stand in qm itself, outside the
// unnamed namespace.
void PrintTo(const HostAddress& address, std::ostream* out) { *out << address.host << ':' << address.port; }

namespace {

using testing::ElementsAre;
using Host = HostAddress;

TEST(NetworkSettings, TriesTheFirstHostThenTheSpareOnesEachOnce) {
    EXPECT_THAT(read_hosts("", ""), ElementsAre(Host{"localhost", 5000}));
    // Spaces, blank entries and exact repeats drop out. "backup" without a port means 5000, so it
    // differs from backup:6000 and stays.
    EXPECT_THAT(read_hosts("play.example:6001", "backup:6000, backup,, backup:6000 ,play.example:6001"),
                ElementsAre(Host{"play.example", 6001}, Host{"backup", 6000}, Host{"backup", 5000}));
    // A port that is 0, negative or left blank becomes 5000, but b:port and e:70000 are dropped
    // whole, and so is :9, which has no host.
    EXPECT_THAT(read_hosts("a", "b:port,c:0,d:-3,e:70000, :9,f:"),
                ElementsAre(Host{"a", 5000}, Host{"c", 5000}, Host{"d", 5000}, Host{"f", 5000}));
}

TEST(NetworkSettings, TheHostOfTheLastLoginIsTheFirst) {
    const test::TempFolder saves;
    // Eight groups make up the address, so the ninth, 5001, is the port. The address itself is put
    // into its short lower-case form, fd00::a.
    std::vector<Host> hosts = read_hosts("new.example", "anna.example,FD00:0:0:0:0:0:0:A:5001");
    put_known_first(saves.path(), hosts);
    EXPECT_THAT(hosts, ElementsAre(Host{"new.example", 5000}, Host{"anna.example", 5000}, Host{"fd00::a", 5001}));

    // anna.example is kept twice, and the later time puts it in front. new.example gets a key for
    // port 6000 only, so its entry with port 5000 counts as unknown and goes last.
    for (const Host& host : {Host{"anna.example", 5000}, Host{"fd00::a", 5001}, Host{"new.example", 6000},
                             Host{"of.another.game.example", 5000}, Host{"anna.example", 5000}}) {
        keep_login_key(saves.path(), host, "Ben", "a key");
    }
    put_known_first(saves.path(), hosts);
    EXPECT_THAT(hosts, ElementsAre(Host{"anna.example", 5000}, Host{"fd00::a", 5001}, Host{"new.example", 5000}));
}

TEST(LoginKeys, AFileThatCantBeReadIsLeftAlone) {
    const test::TempFolder saves;
    fs::create_symlink("login-keys.json", saves / "login-keys.json"); // which leads in circles
    EXPECT_EQ(login_key(saves.path(), {"a", 5000}, "Ben"), "");
    // Keeping a key must not put a new file in the place of the link.
    keep_login_key(saves.path(), {"a", 5000}, "Ben", "a key");
    EXPECT_TRUE(fs::is_symlink(saves / "login-keys.json"));
}

TEST(NetworkSettings, HoldsNumbersWithinTheirBounds) {
    ::setenv("QM_CONNECT_TIMEOUT_S", "0.5", 1);
    ::setenv("QM_PING_INTERVAL_S", "0.1", 1);
    ::setenv("QM_PONG_TIMEOUT_S", "1", 1);
    ::setenv("QM_PROGRESS_DEDUPE_MS", "10", 1);
    // All four values lie below their lower bounds. The settings hold their own numbers from here
    // on, so the variables can be removed before the checks and don't reach later tests.
    const NetworkSettings settings = NetworkSettings::from_environment(Assets({}));
    for (const char* name :
         {"QM_CONNECT_TIMEOUT_S", "QM_PING_INTERVAL_S", "QM_PONG_TIMEOUT_S", "QM_PROGRESS_DEDUPE_MS"}) {
        ::unsetenv(name);
    }
    EXPECT_EQ(settings.connect_timeout, 2s);
    EXPECT_EQ(settings.latency.ping_interval, 750ms);
    EXPECT_EQ(settings.latency.pong_timeout, 5s);
    EXPECT_EQ(settings.repeat_window, 40ms);
}

} // namespace
} // namespace qm
