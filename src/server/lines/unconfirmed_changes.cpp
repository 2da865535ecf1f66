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

bool UnconfirmedChanges::fit(const json::object& report, const json::object& record) const {
    return replace_belongings() ||
           (has_what_they_take(report, changes_) && has_what_they_take(record, {told_items(report)}));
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
    // Done to the report itself, since a copy of a long bag costs the others some of their time.
    std::vector<std::string> untold;
    for (const auto& [key, value] : claimed_) {
        if (!report.contains(key)) untold.emplace_back(key);
        report[key] = value;
    }
    change_snapshot(report, changes_);
    for (const std::string& key : untold) report.erase(key);
    return !replaced;
}

} // namespace qm
