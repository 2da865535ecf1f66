#pragma once

#include <functional>

#include "panels/town/quest_rows.h"
#include "pilgrim/traveller.h"
#include "rules/quests.h"

namespace qm {

// What he has promised to whom.
class Questbook {
public:
    Questbook(Body& body, Traveller& traveller) : body_(body), traveller_(traveller) {}

    // Brings what is done, and takes on whatever there is.
    asio::awaitable<void> visit_giver();
    // A mark floats over whoever gives quests.
    bool is_awaited();
    // How many of them are still asked for, by any quest or by the story alone.
    enum class Asker { anybody, story };
    std::int64_t wanted(std::string_view monster, Asker asker = Asker::anybody);
    bool has_done(std::string_view quest);
    // Whether the story has come to this boss: all that it asked for before is done.
    bool is_next(std::string_view boss);
    // Is told of each quest that was turned in.
    std::function<void(const Quest&)> on_done;

private:
    asio::awaitable<bool> settle_one(QuestTab tab);

    Body& body_;
    Traveller& traveller_;
    QuestTab page_ = QuestTab::active; // as he left the menu
};

} // namespace qm
