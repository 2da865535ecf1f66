#include "net/picture/quest_log.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"

namespace qm {
namespace {

// One that can't be read costs a line in the log, and not the others.
QuestDefs quests_of(const json::object& by_id) {
    QuestDefs quests;
    for (const auto& entry : by_id) {
        guarded("[QUEST][NET][WARN]", [&] {
            json::object told = entry.value().as_object();
            told["id"] = entry.key();
            told["title"] = text_or(told, "title", entry.key());
            told["description"] = text_or(told, "description", "");
            quests.push_back(Quest::from_dict(told));
        });
    }
    return quests;
}

} // namespace

void QuestLog::read_definitions(const json::object& packet) {
    const json::object* told = find_object(packet, "quest_defs");
    // An empty table is one that the server couldn't load.
    if (told && !told->empty()) {
        definitions_ = quests_of(*told);
    } else if (packet.contains("quest_defs")) {
        log_line("[QUEST][NET][WARN] quest_defs {}; keeping existing cache.", told ? "empty" : "malformed");
    }
    if (const json::array* ids = find_array(packet, "daily_quest_ids")) {
        dailies_.clear();
        for (const json::value& id : *ids) {
            if (auto text = as_text(id)) dailies_.push_back(*std::move(text));
        }
        std::ranges::sort(dailies_);
    }
    log_line("[QUEST][NET] defs={} daily=[{}]", definitions_.size(), join(dailies_, ", "));
    daily_date_ = text_or(packet, "daily_date", "");
    ++revision_;
}

void QuestLog::read_state(const json::value* told) {
    ++revision_;
    state_ = {};
    if (!told || !told->is_object()) return;
    state_ = PlayerQuestState::from_dict(told->get_object(), 0);
    if (const json::object* counts = find_object(told->get_object(), "completed")) {
        for (const auto& [id, count] : *counts) {
            if (!state_.completed.has(id)) state_.completed.set(id, 1); // it was done, however often
        }
    }
    log_line("[QUEST][NET] state: active={} completed={}", state_.active.size(), state_.completed.size());
}

Quest QuestLog::described(std::string_view id) const {
    const Quest* known = find_quest(definitions_, id);
    return known ? *known : Quest{.id = std::string(id), .title = std::string(id)};
}

const QuestProgress* QuestLog::progress_of(std::string_view id) const {
    const auto found = std::ranges::find(state_.active, id, &QuestProgress::quest_id);
    return found == state_.active.end() ? nullptr : &*found;
}

bool QuestLog::is_offered(const Quest& quest, WallTime now) const {
    if (progress_of(quest.id)) return false;
    if (!quest.is_daily()) return quest.repeatable || completed()[quest.id] <= 0;
    if (!std::ranges::binary_search(dailies_, quest.id)) return false;
    const auto done = state_.daily_done.find(quest.id);
    return done == state_.daily_done.end() || done->second != (daily_date_.empty() ? quest_day(now) : daily_date_);
}

std::vector<std::string> QuestLog::available(WallTime now) const {
    std::vector<std::string> dailies, others;
    for (const Quest& quest : definitions_) {
        if (is_offered(quest, now)) (quest.is_daily() ? dailies : others).push_back(quest.id);
    }
    std::ranges::sort(dailies);
    dailies.insert(dailies.end(), others.begin(), others.end());
    return dailies;
}

QuestSign QuestLog::sign(WallTime now) const {
    if (std::ranges::any_of(state_.active, &QuestProgress::completed)) return QuestSign::ready;
    const auto is_new = [&](const Quest& quest) {
        return (quest.is_daily() || completed()[quest.id] <= 0) && is_offered(quest, now);
    };
    return std::ranges::any_of(definitions_, is_new) ? QuestSign::something_new : QuestSign::none;
}

} // namespace qm
