#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "base/clock.h"
#include "battle/lineup.h"
#include "battle/report.h"
#include "characters/monster.h"
#include "characters/player.h"

namespace qm {

// A member of the party or an enemy, as he stands in one fight. He is a copy: no news of the player reaches him, and
// what happens to him stays here. `fighter->hp` is his actor's.
class Fighter {
public:
    // A member with full barriers, awake, and as the packet of the start has him.
    Fighter(std::shared_ptr<const Player> player, const Vitals& vitals);
    explicit Fighter(Monster monster);

    Actor& operator*();
    const Actor& operator*() const;
    Actor* operator->() { return &**this; }
    const Actor* operator->() const { return &**this; }
    const std::string& id() const { return (*this)->player_id(); }

    // Either the player or the monster is nullptr. A member's player is the real one, who has the bag and the looks.
    const Player* player() const { return player_.get(); }
    const Monster* monster() const { return std::get_if<Monster>(&body_); }
    bool is_member() const { return player_ != nullptr; }
    bool is_boss() const { return monster() && monster()->is_boss(); }

    // The spell or skill that a choice names, if he has it and it is not passive.
    const Ability* ability_for(const Choice& choice) const;
    // Sets what a packet tells of the fighter. His maxima can only grow by it.
    void take(const Vitals& vitals);
    void gain_boost_point();

    std::int64_t boost_points = 0;
    std::optional<Charge> charge;
    bool is_reinforcement = false;
    std::optional<Tick> fell; // while he is down

private:
    std::variant<Player, Monster> body_;
    std::shared_ptr<const Player> player_;
};

// Gives a player the barriers that his DEF and MDEF make at the start of every fight.
void fill_barriers(Player& player);

} // namespace qm
