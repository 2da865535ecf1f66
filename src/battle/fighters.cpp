/*
 * Holds the fighters of both sides by value, a turn order that is a plain list of ids, and a set
 * of ids already taken. set_order replaces the order, settle brings marks, statuses and order in
 * line with the hit points, and remove_faded takes out enemies some time after they were marked.
 * Adding or removing can move fighters in memory, so a pointer from find, add or within_reach
 * holds just until then.
 */
#include "battle/fighters.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "battle/balance.h"
#include "battle/status_effects.h"

namespace qm {

const Fighter* Fighters::find(std::string_view id) const {
    for (const auto* side : {&members_, &enemies_}) {
        const auto found = std::ranges::find(*side, id, &Fighter::id);
        if (found != side->end()) return &*found;
    }
    return nullptr;
}

// std::as_const picks the const overload; without it this one would call itself forever. The cast
// is allowed because this overload runs on an object that isn't const.
Fighter* Fighters::find(std::string_view id) { return const_cast<Fighter*>(std::as_const(*this).find(id)); }

std::string Fighters::id_meant_by(const std::string& word) const {
    if (word.empty() || find(word)) return word;
    // Reached when no id matches exactly. Enemies come before members here, so a word that fits
    // both in another letter case means the enemy.
    for (const auto* side : {&enemies_, &members_}) {
        for (const Fighter& one : *side) {
            if (equal_ignoring_case(one.id(), word) || (one.is_member() && equal_ignoring_case(one->name, word))) {
                return one.id();
            }
        }
    }
    return word;
}

FighterList Fighters::living(const std::vector<Fighter>& side) {
    FighterList standing;
    for (const Fighter& fighter : side) {
        if (fighter->is_alive()) standing.push_back(&fighter);
    }
    return standing;
}

FighterList Fighters::within_reach(const Fighter& actor, Reach::Side side) const {
    if (side == Reach::Side::self) return {&actor};
    const FighterList allies = living(actor.is_member() ? members_ : enemies_);
    if (side == Reach::Side::allies) return allies;
    FighterList found = living(actor.is_member() ? enemies_ : members_);
    if (side == Reach::Side::anybody) found.insert(found.end(), allies.begin(), allies.end());
    return found;
}

Fighter* Fighters::add(Fighter fighter) {
    std::vector<Fighter>& side = fighter.is_member() ? members_ : enemies_;
    // The size is tested first, so a full side doesn't use up the id and he can still be added
    // later.
    if (side.size() >= balance::MOST_FIGHTERS || !known_ids_.insert(fighter.id()).second) return nullptr;
    return &side.emplace_back(std::move(fighter));
}

void Fighters::remove_members(const std::function<bool(const Fighter&)>& leaves) {
    std::erase_if(members_, leaves);
    // Has to follow the line above: find fails for those who left once they are gone from
    // members_.
    std::erase_if(order_, [this](const std::string& id) { return !find(id); });
}

void Fighters::set_order(const std::vector<std::string>& ids) {
    // Without this an empty list would bring every member down to 0 hit points.
    if (ids.empty()) return;
    for (Fighter& member : members_) {
        if (std::ranges::find(ids, member.id()) == ids.end()) member->hp = 0;
    }
    order_.clear();
    for (const std::string& id : ids) {
        const Fighter* fighter = find(id);
        if (!fighter) {
            log_line("[WARN] Could not match {} actor in queue: {}", id.starts_with("enemy_") ? "enemy" : "party", id);
        } else if (!(*fighter)->is_alive()) {
            log_line("[SYNC][TURNQ] skip dead {} {}", fighter->is_member() ? "member" : "enemy", id);
        } else {
            order_.push_back(id);
        }
    }
}

void Fighters::settle(Tick now) {
    for (Fighter& member : members_) settle(member, now);
    for (Fighter& enemy : enemies_) settle(enemy, now);
}

void Fighters::settle(Fighter& fighter, Tick now) {
    if (fighter->is_alive()) {
        // Reads and clears the mark in one step. No mark means that nothing changed; a mark means
        // that he was down, and he rejoins at the end of the order.
        if (!std::exchange(fighter.fell, std::nullopt)) return;
        order_.push_back(fighter.id());
        return log_line("[REVIVE][FOLLOWER] Added {} back into turn_queue as {}.", fighter->name,
                        fighter.is_member() ? "party" : "enemy");
    }
    // A later call keeps the first time; otherwise repeated calls would put off the fading again
    // and again.
    if (!fighter.fell) fighter.fell = now;
    end_all_statuses(*fighter);
    fighter.charge.reset();
    if (std::erase(order_, fighter.id()) == 0) return;
    log_line("[RESOLVE][PRUNE] turn_queue {}->{} removed={}", order_.size() + 1, order_.size(), fighter.id());
}

void Fighters::remove_faded(Tick now) {
    std::erase_if(enemies_,
                  [now](const Fighter& enemy) { return enemy.fell && now - *enemy.fell >= balance::DEATH_FADE; });
}

} // namespace qm
