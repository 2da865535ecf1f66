#include "net/picture/panel_data.h"

#include "base/log.h"

namespace qm {

void QuestLog::read_definitions(const json::object& packet) {
    const json::object* told = find_object(packet, "quest_defs");
    // An empty table is one that the server couldn't load.
    if (told && !told->empty()) {
        definitions = *told;
    } else if (packet.contains("quest_defs")) {
        log_line("[QUEST][NET][WARN] no usable quest_defs; keeping those that are known.");
    }
    if (const json::array* ids = find_array(packet, "daily_quest_ids")) {
        daily.clear();
        for (const json::value& id : *ids) {
            if (auto text = as_text(id)) daily.push_back(*std::move(text));
        }
    }
    ++revision;
}

void QuestLog::read_state(const json::value* told) {
    state = told && told->is_object() ? told->get_object() : json::object();
    for (const char* part : {"active", "completed"}) {
        if (!find_object(state, part)) state[part] = json::object();
    }
    ++revision;
}

void ChatInbox::add(ChatLine line) {
    if (lines_.size() == MOST_LINES) lines_.pop_front();
    lines_.push_back(std::move(line));
}

} // namespace qm
