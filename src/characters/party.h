#pragma once

#include <string_view>
#include <vector>

#include "characters/player.h"

namespace qm {

// The characters that walk and fight together, the leader first, as the server last named them. A member is the very
// object: another one for the same character is somebody else to it, since a fight works on copies. Only `is_leader`
// goes by id.
class Party {
public:
    explicit Party(std::vector<PlayerPtr> members = {}) : members_(std::move(members)) {}

    const std::vector<PlayerPtr>& members() const { return members_; }
    // nullptr when the party is empty.
    PlayerPtr leader() const { return members_.empty() ? nullptr : members_.front(); }

    bool is_member(const PlayerPtr& player) const;
    bool is_leader(std::string_view player_id) const { return !members_.empty() && members_.front()->id == player_id; }
    bool is_leader(const Player& player) const { return is_leader(player.id); }

private:
    std::vector<PlayerPtr> members_;
};

} // namespace qm
