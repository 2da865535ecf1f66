#include "server/realm/fight.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "base/text.h"

namespace qm {
namespace {

using Ids = std::vector<std::string>;

bool has(const Ids& ids, const std::string& id) { return std::find(ids.begin(), ids.end(), id) != ids.end(); }

std::size_t place_of(const Ids& ids, const std::string& id) {
    return static_cast<std::size_t>(std::find(ids.begin(), ids.end(), id) - ids.begin());
}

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
    return !enemies_.empty() &&
           std::none_of(order_.begin(), order_.end(), [this](const std::string& id) { return has(enemies_, id); });
}

void Fight::note_opponents(const json::array& enemies) {
    constexpr std::size_t MOST = 50;
    for (const json::value& entry : enemies) {
        const json::object* enemy = entry.if_object();
        if (!enemy || opponents.size() >= MOST) continue;
        json::object& noted = opponents.emplace_back(json::object()).get_object();
        for (const char* key : {"id", "name", "monster"}) {
            if (const std::string text = text_or(*enemy, key, ""); !text.empty()) noted[key] = text;
        }
        for (const char* key : {"exp", "gold", "tier"}) {
            if (const json::value* value = find(*enemy, key)) noted[key] = as_int(*value).value_or(0);
        }
        noted["is_reinforcement"] = bool_or(*enemy, "is_reinforcement", false);
    }
}

void Fight::line_up(std::vector<Entrant> members, std::vector<Entrant> enemies) {
    enemies_.clear();
    std::vector<Entrant> all = std::move(members);
    for (Entrant& enemy : enemies) {
        enemies_.push_back(enemy.id);
        all.push_back(std::move(enemy));
    }
    const auto rank = [this](const Entrant& one) {
        return std::tuple(one.id != leader(), -one.speed, !has(members_, one.id), std::string_view(one.id));
    };
    std::sort(all.begin(), all.end(), [&](const Entrant& a, const Entrant& b) { return rank(a) < rank(b); });

    order_.clear();
    for (Entrant& one : all) order_.push_back(std::move(one.id));
    active_ = 0;
    turn = {};
}

void Fight::move_on(const Ids& dropped, const Stands& stands) {
    ++turns_over;
    const Ids old = order_;
    std::erase_if(order_, [&](const std::string& id) {
        return has(members_, id) ? !stands(id) : !has(enemies_, id) || has(dropped, id);
    });
    for (const std::string& member : members_) {
        if (!has(order_, member) && stands(member)) order_.push_back(member);
    }

    const std::size_t was = std::exchange(active_, 0);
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
    std::erase(members_, member);
    if (running == member) {
        move_on({}, stands);
        return true;
    }
    std::erase(order_, member);
    active_ = order_.empty() ? 0 : place_of(order_, running);
    return false;
}

} // namespace qm
