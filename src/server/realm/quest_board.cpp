#include "server/realm/quest_board.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "characters/levelling.h"
#include "rules/quest_table.h"

namespace qm {
namespace {

constexpr std::string_view DAILY_ROTATION_TAG = "starter";
constexpr std::size_t DAILY_ROTATION_COUNT = 2;

std::vector<std::string> pick_dailies(const QuestDefs& defs, std::string_view day) {
    return pick_daily_quests(defs, DAILY_ROTATION_TAG, DAILY_ROTATION_COUNT, day);
}

} // namespace

QuestBoard::QuestBoard(PlayerTable& players, double exp_multiplier, Moment now)
    : players_(players), exp_multiplier_(exp_multiplier), today_(quest_day(now.wall)) {
    reload(now);
    log_line("[QUEST][SERVER] Daily rotation: {}", join(daily_ids_, ", "));
}

void QuestBoard::reload(Moment now) {
    defs_ = default_quest_defs();
    defs_by_id_.clear();
    for (Quest& quest : defs_) {
        const double raised = static_cast<double>(quest.rewards["exp"]) * exp_multiplier_;
        quest.rewards.set("exp", static_cast<std::int64_t>(std::min(raised, static_cast<double>(MAX_EXP))));
        defs_by_id_[quest.id] = quest.to_dict();
    }
    daily_ids_ = pick_dailies(defs_, quest_day(now.wall));
}

void QuestBoard::turn_day(Moment now) {
    const std::string yesterday = std::exchange(today_, quest_day(now.wall));
    if (today_ == yesterday) return;
    daily_ids_ = pick_dailies(defs_, today_);
    log_line("[QUEST][DAILY] rotated {} -> {}: {}", yesterday, today_, join(daily_ids_, ", "));
    for (const auto& player : players_.all()) {
        PlayerQuestState state = quest_state_of(*player, now);
        if (std::erase_if(state.daily_done, [this](const auto& done) { return done.second != today_; }) > 0) {
            keep_quest_state(*player, state);
        }
    }
}

PlayerQuestState quest_state_of(const PlayerRecord& player, Moment now) {
    const json::object* block = find_object(player.fields(), "quests");
    return block ? PlayerQuestState::from_dict(*block, now.seconds()) : PlayerQuestState();
}

void keep_quest_state(PlayerRecord& player, const PlayerQuestState& state) { player.set("quests", state.to_dict()); }

} // namespace qm
