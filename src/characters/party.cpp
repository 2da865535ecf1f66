/*
 * Finds a member by comparing pointers, one after the other.
 */
#include "characters/party.h"

#include <algorithm>

namespace qm {

bool Party::is_member(const PlayerPtr& player) const {
    return std::find(members_.begin(), members_.end(), player) != members_.end();
}

} // namespace qm
