/*
 * Keeps the order of turns in a fight and a list of the enemies who came. `line_up` builds the
 * order and starts the first turn; after that `move_on` drops whoever is out, lets standing
 * members back in and finds the next actor. `active_` is an index into `order_`, so whatever
 * changes the order must set it anew. `opponents_` outlives each order, and `beaten` reads from it
 * who has fallen.
 */
#include "server/realm/fight.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "base/text.h"
#include "model/fight_limits.h"

namespace qm {
namespace {

using Ids = std::vector<std::string>;

bool has(const Ids& ids, const std::string& id) { return std::find(ids.begin(), ids.end(), id) != ids.end(); }

std::size_t place_of(const Ids& ids, const std::string& id) {
    return static_cast<std::size_t>(std::find(ids.begin(), ids.end(), id) - ids.begin());
}

// An exact match goes first, so that of two ids which differ only in case each can still be named.
std::string spelled(const Ids& ids, std::string_view id) {
    auto found = std::find(ids.begin(), ids.end(), id);
    if (found == ids.end()) {
        found = std::find_if(ids.begin(), ids.end(), [id](const auto& own) { return equal_ignoring_case(own, id); });
    }
    return found == ids.end() ? std::string() : *found;
}

} // namespace

std::string Fight::member_named(std::string_view id) const { return spelled(members_, id); }
std::string Fight::enemy_named(std::string_view id) const { return spelled(enemies_, id); }

bool Fight::is_decided() const {
    // Before the first line-up there are no enemies, and an empty order must not pass for a
    // victory.
    return !enemies_.empty() &&
           std::none_of(order_.begin(), order_.end(), [this](const std::string& id) { return has(enemies_, id); });
}

// Each howl calls one more. Whoever it is, he is known by what the leader said when he came.
void Fight::note_opponents(const std::vector<Entrant>& enemies) {
    constexpr std::size_t MOST_AT_FIRST = balance::MOST_LIVING_ENEMIES, MOST = 2 * MOST_AT_FIRST;
    const bool was_called = !opponents_.empty();
    // The first line-up may bring a whole group, each later one a single newcomer: with 3 known
    // the limit is 4. It is fixed before the loop, so a long list can't raise it as it goes.
    const std::size_t most = was_called ? std::min(MOST, opponents_.size() + 1) : MOST_AT_FIRST;
    for (const auto& [id, speed, entry] : enemies) {
        const bool is_known = std::any_of(opponents_.begin(), opponents_.end(),
                                          [&id = id](const Opponent& earlier) { return earlier.id == id; });
        // Whoever is known keeps his first facts, even if the leader describes him differently
        // later.
        if (is_known || opponents_.size() >= most) continue;
        json::object facts{{"id", id}};
        for (const char* key : {"name", "monster"}) {
            if (const std::string text = text_or(*entry, key, ""); !text.empty()) facts[key] = text;
        }
        for (const char* key : {"exp", "gold", "tier"}) {
            if (const json::value* value = find(*entry, key)) facts[key] = as_int(*value).value_or(0);
        }
        facts["is_reinforcement"] = was_called;
        opponents_.push_back({id, std::move(facts)});
    }
}

json::array Fight::beaten() const {
    json::array fallen;
    for (const Opponent& one : opponents_) {
        if (one.has_fallen) fallen.push_back(one.facts);
    }
    return fallen;
}

void Fight::line_up(std::vector<Entrant> members, std::vector<Entrant> enemies) {
    // This must come first, while the enemies still have their ids; the loop below moves them
    // away.
    note_opponents(enemies);
    enemies_.clear();
    std::vector<Entrant> all = std::move(members);
    for (Entrant& enemy : enemies) {
        enemies_.push_back(enemy.id);
        all.push_back(std::move(enemy));
    }
    const auto rank = [this](const Entrant& one) {
        // False sorts before true, so the leader comes first and members go before equally fast
        // enemies. With a leader of speed 5, a member of 9 and enemies of 9 and 12, the order is
        // leader, 12, member, 9. The id settles what is still equal.
        return std::tuple(one.id != leader(), -one.speed, !has(members_, one.id), std::string_view(one.id));
    };
    std::sort(all.begin(), all.end(), [&](const Entrant& a, const Entrant& b) { return rank(a) < rank(b); });

    order_.clear();
    for (Entrant& one : all) order_.push_back(std::move(one.id));
    active_ = 0;
    turn = {};
}

void Fight::move_on(const Ids& dropped, const Stands& stands) {
    const Ids old = order_;
    // Only an enemy who was in the order can fall, so naming one who isn't there earns nothing.
    for (Opponent& one : opponents_) one.has_fallen |= has(old, one.id) && has(dropped, one.id);
    std::erase_if(order_, [&](const std::string& id) {
        return has(members_, id) ? !stands(id) : !has(enemies_, id) || has(dropped, id);
    });
    for (const std::string& member : members_) {
        if (!has(order_, member) && stands(member)) order_.push_back(member);
    }

    const std::size_t was = std::exchange(active_, 0);
    // Walks the old order from the one after the actor and takes the first who is still there.
    // From A, X, B, Y with X acting and B down, it passes over B and finds Y at place 2 of the new
    // order. The last step comes back to the actor himself. If nobody of the old order is left,
    // the turn goes to place 0.
    for (std::size_t step = 1; step <= old.size(); ++step) {
        if (const std::size_t place = place_of(order_, old[(was + step) % old.size()]); place < order_.size()) {
            active_ = place;
            break;
        }
    }
    turn = {};
}

bool Fight::remove(const std::string& member, const Stands& stands) {
    const std::string running = actor();
    // He leaves the members first, so that `move_on` finds him neither a member nor an enemy and
    // drops him.
    std::erase(members_, member);
    if (running == member) {
        move_on({}, stands);
        return true;
    }
    std::erase(order_, member);
    // The actor may have shifted: when A leaves A, B, C during C's turn, C goes from place 2 to 1.
    // His turn goes on untouched.
    active_ = order_.empty() ? 0 : place_of(order_, running);
    return false;
}

} // namespace qm
