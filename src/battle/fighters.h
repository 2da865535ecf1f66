#pragma once

#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "battle/choice.h"
#include "battle/fighter.h"

namespace qm {

using FighterList = std::vector<const Fighter*>;

// Both sides of a fight, and the order in which the server has them act. Fighters come and go, so whoever remembers one
// beyond a call remembers his id.
class Fighters {
public:
    // The leader first. The fallen stay.
    const std::vector<Fighter>& members() const { return members_; }
    // The beaten stay while they fade.
    const std::vector<Fighter>& enemies() const { return enemies_; }
    // The ids of those who stand, in the order of their turns.
    const std::vector<std::string>& order() const { return order_; }

    const Fighter* find(std::string_view id) const;
    Fighter* find(std::string_view id);
    // The id of whom a packet means: in whatever letter case, or a member by his name. What means nobody stays.
    std::string id_meant_by(const std::string& word) const;
    FighterList living_members() const { return living(members_); }
    FighterList living_enemies() const { return living(enemies_); }
    bool one_side_is_down() const { return living_members().empty() || living_enemies().empty(); }
    // The living whom somebody can aim at; for `anybody` his opponents come first.
    FighterList within_reach(const Fighter& actor, Reach::Side side) const;

    // Adds a fighter. He stays out, and the answer is nullptr, when his id has been in this fight before or his side is
    // full.
    Fighter* add(Fighter fighter);
    void remove_members(const std::function<bool(const Fighter&)>& leaves);
    // The order is the server's word: a member whom it leaves out has no turns any more, and so counts as fallen.
    void set_order(const std::vector<std::string>& ids);

    // To be called after every change: who has fallen loses statuses, charge and his place in the order, and who is
    // back gets one.
    void settle(Tick now);
    void remove_faded(Tick now);

private:
    static FighterList living(const std::vector<Fighter>& side);
    void settle(Fighter& fighter, Tick now);

    std::vector<Fighter> members_, enemies_;
    std::vector<std::string> order_;
    std::set<std::string, std::less<>> known_ids_;
};

} // namespace qm
