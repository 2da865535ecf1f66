#include "ui/named_cursor.h"

#include <algorithm>

#include "ui/list_keys.h"

namespace qm {

void NamedCursor::follow(std::vector<std::string> names, int rows) {
    const std::string chosen = name();
    names_ = std::move(names);
    list_.fit(count(), rows);
    // Of two rows with one name the cursor keeps the one that it is on.
    const auto found = name() == chosen ? names_.end() : std::find(names_.begin(), names_.end(), chosen);
    if (found == names_.end() && !chosen.empty() && name() != chosen) {
        ++falls_;
        fallen_.begin();
    }
    list_.choose(found == names_.end() ? list_.chosen() : static_cast<int>(found - names_.begin()));
}

void NamedCursor::choose(int row) {
    list_.choose(row);
    fallen_ = {};
}

void NamedCursor::step(int by) {
    list_.step(by);
    fallen_ = {};
}

bool NamedCursor::move(const Event& event) {
    const bool moves = menu::move_in_list(list_, count(), event);
    if (moves) fallen_ = {};
    return moves;
}

std::string NamedCursor::name() const { return names_.empty() ? "" : names_[static_cast<std::size_t>(list_.chosen())]; }

} // namespace qm
