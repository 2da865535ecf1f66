#include "server/lines/unconfirmed_changes.h"

namespace qm {

const PlayerChange& UnconfirmedChanges::add(PlayerChange change) {
    if (changes_.size() == MOST) changes_.pop_front();
    change.n = ++last_;
    return changes_.emplace_back(std::move(change));
}

void UnconfirmedChanges::catch_up(json::object& report) {
    const json::value* told = find(report, "changes_seen");
    const auto seen = told ? as_int(*told) : std::nullopt;
    if (!seen) return;
    while (!changes_.empty() && changes_.front().n <= *seen) changes_.pop_front();
    for (const PlayerChange& change : changes_) {
        for (auto& field : fields_after(change, report)) {
            if (json::value* reported = report.if_contains(field.key())) *reported = std::move(field.value());
        }
    }
}

} // namespace qm
