/*
 * Checks that an action result writes itself to the log as it is made, by catching the lines in a
 * list and comparing the whole text.
 */
#include "model/actor.h"

#include <gmock/gmock.h>

#include "base/log.h"
#include "dummy.h"

using testing::ElementsAre;

namespace {

// The sink holds a pointer to this object, so it must stay in its place while it listens. The
// destructor unhooks it before the lines are gone.
class Log {
public:
    Log() {
        qm::set_log_sink([this](std::string_view line) { lines.emplace_back(line); });
    }
    ~Log() { qm::set_log_sink({}); }
    std::vector<std::string> lines;
};

} // namespace

TEST(ActionResult, LogsWhatItSays) {
    Log log;
    qm::ActionExtras extras;
    extras.special = "sleep";
    extras.applied_statuses = {{"sleep", 2, 1}};
    extras.skill_tree = qm::SkillTreeChange{"", 0, 4};
    // Making the result is enough to log it, so the object itself is dropped. The extras show just
    // what was set.
    qm::ActionResult("Mira yawns.", 3, extras);
    EXPECT_THAT(log.lines, ElementsAre("[ACTIONRESULT] text='Mira yawns.', dmg=3, extras={\"special\":\"sleep\","
                                       "\"applied_statuses\":[{\"name\":\"sleep\",\"duration\":2,\"stacks\":1}],"
                                       "\"skill_tree_respec\":true,\"skill_points_left\":4}"));
}
