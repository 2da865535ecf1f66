#include "pilgrim/questbook.h"

namespace qm {
namespace {

constexpr const char* GIVER = "Reke";

} // namespace

bool Questbook::is_awaited() { return body_.net().panels().quests.sign(body_.net().wall_time()) != QuestSign::none; }

bool Questbook::has_done(std::string_view quest) { return body_.net().panels().quests.completed()[quest] > 0; }

std::int64_t Questbook::wanted(std::string_view monster, Asker asker) {
    const QuestLog& log = body_.net().panels().quests;
    std::int64_t most = 0;
    for (const QuestProgress& progress : log.active()) {
        if (progress.completed) continue;
        const Quest quest = log.described(progress.quest_id);
        if (asker == Asker::story && !quest.is_story()) continue;
        for (std::size_t goal = 0; goal < quest.goals.size(); ++goal) {
            if (quest.goals[goal].monster != monster) continue;
            most = std::max(most, quest.goals[goal].count - progress.kills_for(goal));
        }
    }
    return most;
}

bool Questbook::is_next(std::string_view boss) {
    const QuestLog& log = body_.net().panels().quests;
    for (const QuestProgress& progress : log.active()) { // in the order of the story
        const Quest quest = log.described(progress.quest_id);
        if (!quest.is_story() || progress.completed) continue;
        return std::ranges::find(quest.goals, boss, &KillGoal::monster) != quest.goals.end();
    }
    return false;
}

asio::awaitable<void> Questbook::visit_giver() {
    co_await traveller_.speak_to(GIVER);
    co_await body_.wait(500ms);
    page_ = first_tab(body_.net().panels().quests, body_.net().wall_time());
    // Written as `while (co_await settle_one(page)) {}` it crashes when g++ 12 has built it.
    for (const QuestTab tab : {QuestTab::active, QuestTab::available}) {
        for (bool settled = true; settled;) settled = co_await settle_one(tab);
    }
    co_await body_.press(Key::escape);
}

// False when nothing on this page is left to do.
asio::awaitable<bool> Questbook::settle_one(QuestTab tab) {
    for (; page_ != tab; page_ = static_cast<QuestTab>((static_cast<int>(page_) + 1) % 3)) {
        co_await body_.press(Key::right);
    }
    const QuestLog& log = body_.net().panels().quests;
    const std::vector<QuestRow> rows = build_quest_menu_items(log, tab, body_.net().wall_time());
    const auto row = std::ranges::find_if(rows, [](const QuestRow& one) { return one.deed != QuestRow::Deed::noop; });
    if (row == rows.end()) co_return false;
    const Quest quest = row->quest;

    // The cursor is where the last one has left it: the other page and back puts it on the first row.
    co_await body_.press(Key::right);
    co_await body_.press(Key::left);
    co_await body_.press(Key::down, static_cast<int>(row - rows.begin()));
    co_await body_.press(Key::enter);
    co_await body_.wait(300ms);
    const bool done = tab == QuestTab::active ? !log.progress_of(quest.id) : log.progress_of(quest.id) != nullptr;
    if (done && tab == QuestTab::active && on_done) on_done(quest);
    co_return done;
}

} // namespace qm
