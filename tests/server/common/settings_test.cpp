#include "server/common/settings.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "base/files.h"
#include "base/random.h"
#include "checkout.h"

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
    qm::load_environment_file("/");
    qm::fs::remove(file);

    const ServerSettings settings = qm::read_server_settings();
    EXPECT_EQ(settings.net_stats_interval_s, 5);
    EXPECT_EQ(settings.gm_ids, "a # b");
    EXPECT_EQ(settings.mod_ids, "abc#def");
    EXPECT_EQ(settings.port, 7000);
}

} // namespace
