#pragma once

#include <optional>
#include <string>

#include "pilgrim/diary.h"
#include "pilgrim/questbook.h"
#include "pilgrim/shopper.h"
#include "world/monsters/catalog.h"

namespace qm {

// What he does next, from his first steps to the last quest of the story.
class Journey {
public:
    Journey(Body& body, const Atlas& atlas, Diary& diary, Fencer& fencer);

    // Until this quest is turned in.
    asio::awaitable<void> go_on_until(std::string quest);

private:
    struct Aim {
        std::string monster;
        MapId map;
        std::optional<Place> lair; // of a boss
        double suffers = 0;        // as a share of his hit points, in one fight
        std::int64_t potions = 0;  // that it takes
    };
    Aim next_aim();
    const MonsterKind& kind(std::string_view name);
    Monster kind_of(const Aim& aim);
    double dread(const Atlas::Haunt& haunt);
    std::int64_t potions_for(const Monster& boss);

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
    Random random_{1}; // his own
    // What he dreads depends on nothing else.
    using Strength = std::tuple<std::int64_t, Tally, Tally>;
    Strength strength_;
    std::map<MapId, double> dreads_;
    std::int64_t gold_left_ = 0, unspent_ = 0;
};

} // namespace qm
