#pragma once

#include <optional>
#include <string>

#include "pilgrim/craftsman.h"
#include "pilgrim/diary.h"
#include "pilgrim/fellowship.h"
#include "pilgrim/questbook.h"
#include "pilgrim/shopper.h"
#include "world/monsters/catalog.h"

namespace qm {

// What he does next, from his first steps to the last quest of the story.
class Journey {
public:
    Journey(Body& body, const Atlas& atlas, Diary& diary, Fencer& fencer, Fellowship& fellows);

    // Leads the others until this quest is turned in.
    asio::awaitable<void> go_on_until(std::string quest);
    // Goes with the leader for as long as he lives.
    asio::awaitable<void> follow();

private:
    Aim next_aim();
    const MonsterKind& kind(std::string_view name);
    Monster kind_of(const Aim& aim);
    // What hunting there means for him.
    struct Prospect {
        double worst = 0, suffers = 0; // shares of his hit points, in the worst fight and in the usual one
        double seconds = 0;            // for each fight, with all that it takes
        std::int64_t potions = 0;      // for the worst one
    };
    int most_at(const Atlas::Haunt& haunt) const; // monsters in one fight
    const Prospect& prospect(const Atlas::Haunt& haunt);
    std::int64_t potions_for(const Outlook& ahead, double share);
    // Adds the potions and elixirs that a boss takes. False when he can't carry or pay them.
    bool provide_for(Aim& aim);

    asio::awaitable<void> get_ready(Aim next);
    asio::awaitable<void> gather_fellows();
    asio::awaitable<void> leave_party();
    asio::awaitable<void> visit_town(Aim next);
    asio::awaitable<void> hunt(Aim aim);
    bool is_fit_for(const Aim& aim);
    Tile somewhere_wild();

    Body& body_;
    const Atlas& atlas_;
    Diary& diary_;
    Traveller traveller_;
    Belongings belongings_;
    Questbook quests_;
    Shopper shopper_;
    Craftsman craftsman_;
    Fellowship& fellows_;
    const bool is_plain_; // as his fencer
    Random random_{1};    // his own
    // His prospects depend on nothing else. The first number is how many potions he can spare in a fight.
    using Strength = std::tuple<std::int64_t, std::int64_t, Tally, Tally>;
    Strength strength_;
    std::map<MapId, Prospect> prospects_;
    std::map<std::string, std::int64_t> lost_to_; // and at which level
    std::map<MapId, std::int64_t> fell_on_;       // the same
    int falls_ = 0;
    std::int64_t gold_left_ = 0, unspent_ = 0;
    bool has_worked_ = false;
};

} // namespace qm
