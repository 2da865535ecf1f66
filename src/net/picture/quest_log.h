#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "rules/quests.h"

namespace qm {

// What floats over those who give quests.
enum class QuestSign { none, something_new, ready };

// The quests as the server has last told of them. Menu, tracker and markers all ask here what is open, done and ready.
class QuestLog {
public:
    // Takes in the quests of a login's answer or a "quest_list".
    void read_definitions(const json::object& packet);
    void read_state(const json::value* state);
    // Grows with each report: whoever keeps rows makes them anew then.
    std::uint32_t revision() const { return revision_; }

    bool has_definitions() const { return !definitions_.empty(); }
    // A quest that nobody has described has its id for a title.
    Quest described(std::string_view id) const;

    // The accepted quests, in the order in which that was done.
    const std::vector<QuestProgress>& active() const { return state_.active; }
    const QuestProgress* progress_of(std::string_view id) const;
    // How often each quest was turned in.
    const Tally& completed() const { return state_.completed; }

    // For these, `now` counts only until the server has said which day it has.

    // The ids of the quests that he could accept: today's dailies, then the others as they were defined.
    std::vector<std::string> available(WallTime now) const;
    QuestSign sign(WallTime now) const;

private:
    bool is_offered(const Quest& quest, WallTime now) const;

    QuestDefs definitions_;
    std::vector<std::string> dailies_; // sorted
    std::string daily_date_;
    PlayerQuestState state_;
    std::uint32_t revision_ = 0;
};

} // namespace qm
