// What the tabs of the quest menu list, and in which words.
#pragma once

#include <string>
#include <vector>

#include "net/picture/quest_log.h"

namespace qm {

enum class QuestTab { active, available, completed };

struct QuestRow {
    enum class Deed { noop, accept, turnin };
    struct Goal {
        std::string text;
        bool done = false;
    };

    Quest quest;
    std::string label, tags, status; // the status is one word or two
    Deed deed = Deed::noop;
    std::vector<Goal> goals; // none for a completed quest

    // The quest's one goal, or how many of several are done.
    std::string goal_line() const;
};

std::vector<QuestRow> build_quest_menu_items(const QuestLog& log, QuestTab tab, WallTime now);

// Where the menu opens: at what the sign over the giver has promised, else at what the player is busy with.
QuestTab first_tab(const QuestLog& log, WallTime now);

// "Giver: Reke" and the like, for all that is known.
std::vector<std::string> quest_metadata_lines(const Quest& quest, const QuestLog& log);

} // namespace qm
