#include "server/realm/friends.h"

#include <algorithm>

#include "server/store/player_record.h"

namespace qm {
namespace {

constexpr auto REPEAT_AFTER = std::chrono::seconds(30);

} // namespace

std::chrono::seconds FriendRequests::ask(const std::string& from, const std::string& to, Tick now) {
    Tick& repeat_from = open_[from + '>' + to];
    if (repeat_from > now) return std::max(1s, std::chrono::duration_cast<std::chrono::seconds>(repeat_from - now));
    repeat_from = now + REPEAT_AFTER;
    return 0s;
}

void FriendRequests::settle(const std::string& a, const std::string& b) {
    open_.erase(a + '>' + b);
    open_.erase(b + '>' + a);
}

std::vector<std::string> friends_of(const PlayerRecord& player) {
    std::vector<std::string> names;
    if (const json::array* list = find_array(player.fields(), "friends")) {
        for (const json::value& name : *list) {
            if (name.is_string()) names.emplace_back(name.get_string());
        }
    }
    return names;
}

bool has_friend(const PlayerRecord& player, std::string_view name) {
    const std::vector<std::string> names = friends_of(player);
    return std::find(names.begin(), names.end(), name) != names.end();
}

} // namespace qm
