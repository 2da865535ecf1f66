#include "model/debug_switches.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "base/temp_folder.h"

namespace qm {
namespace {

TEST(DebugSwitches, TheTraceKeepsToOnePlayerAndToOneLine) {
    const test::TempFolder folder;
    const DebugSwitches debug{.trace_only = "alice", .trace_file = (folder / "trace.log").string()};
    debug.trace("Alice", "MAP_SNAP map=a\nb");
    debug.trace("bob", "RX");
    EXPECT_THAT(read_file(folder / "trace.log").value_or(""),
                testing::MatchesRegex("\\[MOVE\\]\\[TRACE\\]\\[[0-9]+\\]\\[pid=Alice\\] MAP_SNAP map=a[^\n]+b\n"));
}

} // namespace
} // namespace qm
