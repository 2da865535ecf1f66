#include "server/listener.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "base/random.h"

namespace qm {
namespace {

TEST(Listener, GoesOnWhenATaskFails) {
    const fs::path folder = fs::temp_directory_path() / ("qm-listener-" + new_uuid());
    ServerSettings settings;
    settings.host = "127.0.0.1";
    settings.port = 0;
    settings.tls_required = false;
    {
        Listener listener(settings, {folder, folder, folder / "data", folder / "log.log"});
        listener.game().later([] { throw std::runtime_error("a task of one player"); });
        listener.game().later([&listener] { listener.stop(); });
        EXPECT_TRUE(listener.run());
    }
    fs::remove_all(folder);
}

} // namespace
} // namespace qm
