#include "server/lines/unconfirmed_changes.h"

#include <algorithm>

namespace qm {

const PlayerChange& UnconfirmedChanges::add(PlayerChange change) {
    if (changes_.size() == MOST) changes_.pop_front();
    change.n = ++last_;
    return changes_.emplace_back(std::move(change));
}

void UnconfirmedChanges::confirm(std::int64_t n) {
    while (!changes_.empty() && changes_.front().n <= n) changes_.pop_front();
    if (!replace_belongings()) claimed_.clear();
}

bool UnconfirmedChanges::replace_belongings() const {
    return std::any_of(changes_.begin(), changes_.end(), replaces_belongings);
}

bool UnconfirmedChanges::fit(const json::object& report) const {
    return replace_belongings() || has_what_they_take(report, changes_);
}

bool UnconfirmedChanges::catch_up(json::object& report) {
    if (changes_.empty()) return true;
    const bool replaced = replace_belongings();
    if (replaced) {
        // His bag is replaced, whatever he says of it; the stats are not.
        for (auto& field : all_belongings_of(report).set) {
            if (field.key() != "inventory") claimed_[field.key()] = std::move(field.value());
        }
    }
    json::object known = report;
    for (const auto& [key, value] : claimed_) known[key] = value;
    change_snapshot(known, changes_);
    for (auto& field : report) field.value() = std::move(known.at(field.key()));
    return !replaced;
}

} // namespace qm
