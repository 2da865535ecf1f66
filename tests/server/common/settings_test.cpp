/*
 * Checks how the server's settings come about: their defaults, the bounds they are pulled back
 * into, the file that fills in what the environment leaves open, and the complaints about what has
 * no effect. A test sets variables with set(), or names a file in QM_ENV_FILE and loads it, and
 * only then calls read_server_settings(), which returns a new struct. The environment belongs to
 * the whole process, so the fixture empties it before and after each test.
 */
#include "server/common/settings.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "base/files.h"
#include "base/random.h"
#include "base/temp_folder.h"
#include "checkout.h"
#include "tools/kept_log.h"

namespace {

using qm::ServerSettings;

// Sets what a test says, and takes all settings away again.
class Settings : public testing::Test {
protected:
    void SetUp() override { clear(); }
    void TearDown() override { clear(); }
    static void clear() {
        for (const qm::SettingInfo& setting : qm::setting_table()) ::unsetenv(std::string(setting.name).c_str());
        ::unsetenv("QM_ENV_FILE");
    }
    // The 1 lets setenv() replace a value that is already there.
    static void set(const char* name, const char* value) { ::setenv(name, value, 1); }
};

TEST_F(Settings, TheExampleFileIsThePrintedTable) {
    EXPECT_EQ(qm::read_file(std::string(QM_SOURCE_DIR) + "/server.env.example"), qm::example_environment_file())
        << "write the text of example_environment_file() to server.env.example";
}

TEST_F(Settings, FollowEachOtherAndKeepTheirBounds) {
    ServerSettings settings = qm::read_server_settings();
    EXPECT_EQ(settings.drain_threshold, 262'144);
    EXPECT_EQ(settings.drop_low_buffer_threshold, 262'144);
    EXPECT_EQ(settings.move_coalesce_buffer_threshold, 131'072);
    EXPECT_TRUE(settings.tls_required);

    set("QM_WRITE_BUFFER_HIGH", "1000");
    set("QM_WRITE_BUFFER_LOW", "5000");
    set("QM_READER_LIMIT", "1000");
    set("QM_MOVE_COALESCE_TTL_MS", "10");
    set("QM_MOVE_MIN_INTERVAL_MS", "soon");
    set("QM_TCP_NODELAY", "2");
    set("QM_SERVER_DRIVES_FOLLOWERS", "On");
    settings = qm::read_server_settings();
    // 1,000 and 5,000 were given the wrong way round and come out exchanged. The drain threshold
    // was not set at all, yet it falls from 262,144 to 65,536 along with the others.
    EXPECT_EQ(settings.write_buffer_high, 5'000);
    EXPECT_EQ(settings.write_buffer_low, 1'000);
    EXPECT_EQ(settings.drain_threshold, 65'536);
    EXPECT_EQ(settings.reader_limit, 65'536);
    EXPECT_EQ(settings.move_coalesce_ttl_ms, 1'000);
    EXPECT_EQ(settings.move_min_interval_ms, 25);
    EXPECT_FALSE(settings.tcp_nodelay);
    EXPECT_TRUE(settings.server_drives_followers);
}

TEST_F(Settings, ComeFromAFileBelowTheEnvironment) {
    const qm::fs::path file = qm::fs::temp_directory_path() / ("qm-settings-" + qm::new_uuid());
    qm::write_atomically(file,
                         "# first\nQM_NET_STATS_INTERVAL_S=5 # faster\nQM_GM_IDS='a # b'\n"
                         "QM_MOD_IDS=abc#def\nQM_LISTEN_PORT=1\n");
    set("QM_ENV_FILE", file.c_str());
    set("QM_LISTEN_PORT", "7000");
    // The # behind a space cuts off "faster", while the one in quotes and the one inside abc#def
    // stay. The port stands in both places, and the environment's 7000 beats the file's 1.
    qm::load_environment_file("/");
    qm::fs::remove(file);

    const ServerSettings settings = qm::read_server_settings();
    EXPECT_EQ(settings.net_stats_interval_s, 5);
    EXPECT_EQ(settings.gm_ids, "a # b");
    EXPECT_EQ(settings.mod_ids, "abc#def");
    EXPECT_EQ(settings.port, 7000);
}

TEST_F(Settings, TellTheHostWhatDoesNotCount) {
    const qm::test::TempFolder folder;
    folder.write("server.env",
                 "QM_MOD_IDS Ann\nQM_GM_IDS=Ann\nQM_GM_IDS=Ben\nQM_GN_IDS=Ben\nOTHER=1\nOTHER=2\n"
                 "QM_READER_LIMIT=1000\nPREMIUM_EXP_MULTIPLIER=0.5\nPREMIUM_DROP_MULTIPLIER=1\nQM_TCP_NODELAY=2\n"
                 "QM_MOVE_MIN_INTERVAL_MS=soon\nQM_MOVE_COALESCE_INTERVAL_MS=0\n");
    set("QM_ENV_FILE", (folder / "server.env").c_str());
    qm::KeptLog log;
    qm::load_environment_file("/");
    qm::read_server_settings();
    const std::string file = (folder / "server.env").string(), tag = "[ENV][WARN] ";
    // ElementsAre also checks number and order: complaints about lines come first, then those
    // about values, sorted by name and not as in the file. OTHER stands there twice without a
    // word, and the accepted 1 and 0 bring none either.
    EXPECT_THAT(log.complaints(),
                testing::ElementsAre(
                    tag + "Line 1 of " + file + " does nothing; settings are NAME=VALUE.",
                    tag + "QM_GM_IDS stands in " + file + " more than once; the first line counts.",
                    tag + "QM_GN_IDS in " + file + " is no setting of the server; server.env.example names them all.",
                    tag + "PREMIUM_EXP_MULTIPLIER can't be \"0.5\"; 1 counts.",
                    tag + "QM_MOVE_MIN_INTERVAL_MS can't be \"soon\"; 25 counts.",
                    tag + "QM_READER_LIMIT can't be \"1000\"; 65536 counts.",
                    tag + "QM_TCP_NODELAY can't be \"2\"; 0 counts."));
}

} // namespace
