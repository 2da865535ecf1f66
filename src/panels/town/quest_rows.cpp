/*
 * Turns the quest log into the rows and text the quest menu shows. Each tab has its own builder,
 * and the ones for active and available quests go through row_of(), which derives status, tags and
 * goals from the quest and its deed. Nothing here changes the log or keeps state, so the rows are
 * a snapshot and must be built again when the log changes.
 */
#include "panels/town/quest_rows.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "model/map_title.h"
#include "rules/quest_table.h"

namespace qm {
namespace {

using Deed = QuestRow::Deed;

std::string quest_tags(const Quest& quest, const QuestLog& log) {
    std::vector<std::string> tags;
    if (quest.is_daily()) tags.push_back("Daily");
    if (quest.repeatable) tags.push_back("Repeatable");
    const std::string category = lower(quest.category);
    // A category that only repeats one of the two flags is dropped, whatever its case. A quest
    // left with no tag at all becomes "Story", which has to be decided before the level is added.
    if (!category.empty() && category != "daily" && category != "repeatable") tags.push_back(quest.category);
    if (tags.empty()) tags.push_back("Story");
    tags.push_back(fmt::format("Lv {}-{}", quest.min_level, quest.max_level));
    if (log.progress_of(quest.id)) tags.push_back("Active");
    if (const std::int64_t times = log.completed()[quest.id]; times > 0) tags.push_back(fmt::format("Done ×{}", times));
    return join(tags, " · ");
}

std::vector<QuestRow::Goal> quest_goal_progress(const Quest& quest, const QuestLog& log) {
    const QuestProgress* progress = log.progress_of(quest.id);
    std::vector<QuestRow::Goal> goals;
    for (const auto& [monster, need] : quest.goals) {
        // The count of goals gathered so far is the index of this one, so kills are matched by
        // position and not by the monster's name. With 3 of 5 done the text ends in "(3/5)";
        // without progress it counts from 0.
        const std::int64_t have = progress ? progress->kills_for(goals.size()) : 0;
        goals.push_back({fmt::format("Defeat {}x {} ({}/{})", need, monster, have, need), have >= need});
    }
    return goals;
}

std::string kind_of(const Quest& quest, std::string_view story) {
    // Daily wins where a quest is both daily and repeatable. The caller's word is used only where
    // it is neither.
    return std::string(quest.is_daily() ? "[Daily] " : quest.repeatable ? "[Repeatable] " : story);
}

QuestRow row_of(const QuestLog& log, const Quest& quest, std::string label, Deed deed = Deed::noop) {
    std::string status = deed == Deed::accept ? "Available" : deed == Deed::turnin ? "Turn In" : "";
    return {quest, std::move(label), quest_tags(quest, log), std::move(status), deed, quest_goal_progress(quest, log)};
}

// Stands in for a list that has no quest to show.
std::vector<QuestRow> placeholder(std::string label) {
    // The quest in it stays blank, and its empty id tells the menu that there are no details to
    // draw.
    std::vector<QuestRow> rows(1);
    rows[0].label = std::move(label);
    return rows;
}

std::vector<QuestRow> active_rows(const QuestLog& log) {
    std::vector<QuestRow> rows;
    for (const QuestProgress& progress : log.active()) {
        const Quest quest = log.described(progress.quest_id);
        if (!progress.completed) {
            // A quest that is completed and already turned in gets no row from either branch.
            rows.push_back(row_of(log, quest, "[Active] " + kind_of(quest, "") + quest.title));
        } else if (!progress.turned_in) {
            rows.push_back(row_of(log, quest, "[TURN-IN] " + quest.title, Deed::turnin));
        }
    }
    // Quests ready to hand in come first, and both groups keep the order of the log.
    std::stable_partition(rows.begin(), rows.end(), [](const QuestRow& row) { return row.deed == Deed::turnin; });
    return rows;
}

std::vector<QuestRow> available_rows(const QuestLog& log, WallTime now) {
    // Tells a list that has not arrived from one that is empty: the latter returns no rows, and
    // the menu then says so itself.
    if (!log.has_definitions()) return placeholder("[Loading quests...]");
    std::vector<QuestRow> rows;
    for (const std::string& id : log.available(now)) {
        const Quest quest = log.described(id);
        rows.push_back(row_of(log, quest, kind_of(quest, "[Story] ") + quest.title, Deed::accept));
    }
    return rows;
}

std::vector<QuestRow> completed_rows(const QuestLog& log) {
    std::vector<QuestRow> rows;
    for (const auto& [id, times] : log.completed()) {
        if (times <= 0) continue;
        const Quest quest = log.described(id);
        rows.push_back({quest, fmt::format("{} [{}]", quest.title, times), quest_tags(quest, log), ""});
    }
    // Compares lowercase titles, so capitals do not split the alphabet; equal titles keep the
    // log's order.
    std::ranges::stable_sort(rows, {}, [](const QuestRow& row) { return lower(row.quest.title); });
    return rows.empty() ? placeholder("[No completed quests yet]") : rows;
}

} // namespace

std::string QuestRow::goal_line() const {
    if (goals.empty()) return {};
    // A single goal is shown in full, several only as a count: two of three done gives "2/3 goals
    // complete".
    if (goals.size() == 1) return goals[0].text;
    return fmt::format("{}/{} goals complete", std::ranges::count_if(goals, &Goal::done), goals.size());
}

std::vector<QuestRow> build_quest_menu_items(const QuestLog& log, QuestTab tab, WallTime now) {
    if (tab == QuestTab::active) return active_rows(log);
    return tab == QuestTab::available ? available_rows(log, now) : completed_rows(log);
}

QuestTab first_tab(const QuestLog& log, WallTime now) {
    switch (log.sign(now)) {
        case QuestSign::ready:
            // Quests to hand in are listed under Active, so that is where a ready one leads.
            return QuestTab::active;
        case QuestSign::something_new:
            return QuestTab::available;
        case QuestSign::none:
            break;
    }
    // With no sign to go by, Active is chosen only if it would have something to show.
    return log.active().empty() ? QuestTab::available : QuestTab::active;
}

std::vector<std::string> quest_metadata_lines(const Quest& quest, const QuestLog& log) {
    std::vector<std::string> lines;
    const auto add = [&lines](const char* label, const std::string& value) {
        // Empty values are skipped here, so a quest with gaps in its data gets fewer lines and no
        // bare labels.
        if (!value.empty()) lines.push_back(label + value);
    };
    add("Giver: ", quest.giver);
    add("Location: ", quest.location);
    if (const std::string_view map = map_of_quest(quest.id); !map.empty()) add("Way: ", map_directions(map));
    add("Category: ", quest.category);
    if (!quest.next_id.empty()) add("Next: ", log.described(quest.next_id).title);
    return lines;
}

} // namespace qm
