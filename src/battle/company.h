#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "base/clock.h"
#include "battle/balance.h"

namespace qm {

// Who came into a fight with the local player, and for how long they wait for one another. Alone, nothing presses him.
class Company {
public:
    Company(std::set<std::string> friends, Tick now) : friends_(std::move(friends)), last_key_(now) {}

    // Removes those who are no longer in the party. Whoever has only left the fight waits on the map.
    void remove(const std::function<bool(const std::string& id)>& has_gone) { std::erase_if(friends_, has_gone); }

    void key_pressed(Tick now) { last_key_ = now; }
    void menu_opened(Tick now) { menu_before_ = std::exchange(menu_, now); }
    // Whether the local player has pressed no key since then; and none since his turn before this one.
    bool has_rested_since(Tick time) const { return last_key_ <= time; }
    bool is_away() const { return menu_before_ && has_rested_since(*menu_before_); }

    // How long it is until the turn that began at `began` passes, if it does.
    std::optional<Tick::duration> left_of_turn(Tick began, bool is_his_own, Tick now) const {
        if (friends_.empty()) return std::nullopt;
        return began + (is_his_own && is_away() ? balance::AWAY_MEMBER : balance::SILENT_MEMBER) - now;
    }

private:
    std::set<std::string> friends_;
    Tick last_key_;
    std::optional<Tick> menu_, menu_before_; // when his last two menus opened
};

} // namespace qm
