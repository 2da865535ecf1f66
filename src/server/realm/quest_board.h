#pragma once

#include <string>
#include <vector>

#include "rules/quests.h"
#include "server/common/moment.h"
#include "server/store/player_table.h"

namespace qm {

// The quests on offer, and which of them are today's. How far a character has come with them stands in his record.
class QuestBoard {
public:
    // Each quest promises what it pays: so many times the experience of the table.
    QuestBoard(PlayerTable& players, double exp_multiplier, Moment now);

    // At the server's midnight come other daily quests, and those of yesterday can be done again. Whoever needs the
    // day calls this first.
    void turn_day(Moment now);
    // Builds the table of quests anew, and picks the daily ones from it again.
    void reload(Moment now);

    const QuestDefs& defs() const { return defs_; }
    // The quests as they travel: by their ids.
    const json::object& defs_by_id() const { return defs_by_id_; }
    const std::vector<std::string>& daily_ids() const { return daily_ids_; }
    const std::string& today() const { return today_; }

private:
    PlayerTable& players_;
    const double exp_multiplier_;
    QuestDefs defs_;
    json::object defs_by_id_;
    std::vector<std::string> daily_ids_;
    std::string today_; // "2026-01-31"
};

PlayerQuestState quest_state_of(const PlayerRecord& player, Moment now);
void keep_quest_state(PlayerRecord& player, const PlayerQuestState& state);

} // namespace qm
