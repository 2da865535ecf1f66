#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "server/common/moment.h"

namespace qm {

class PlayerRecord;

// Who asked whom to be friends and has no answer yet.
class FriendRequests {
public:
    // Nothing when the request may go out; else how long it is too early to repeat it.
    std::chrono::seconds ask(const std::string& from, const std::string& to, Tick now);
    bool asked(const std::string& from, const std::string& to) const { return open_.contains(from + '>' + to); }
    // In both directions.
    void settle(const std::string& a, const std::string& b);

private:
    std::unordered_map<std::string, Tick> open_; // until when it is not repeated
};

std::vector<std::string> friends_of(const PlayerRecord& player);
bool has_friend(const PlayerRecord& player, std::string_view name);

} // namespace qm
