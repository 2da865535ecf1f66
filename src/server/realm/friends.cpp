/*
 * Reads the friends list out of a player's record. A missing list gives no names, and entries that
 * aren't strings are skipped.
 */
#include "server/realm/friends.h"

#include <algorithm>

#include "server/store/player_record.h"

namespace qm {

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
    // Compares exactly, including case, and looks at this player's list only.
    const std::vector<std::string> names = friends_of(player);
    return std::find(names.begin(), names.end(), name) != names.end();
}

} // namespace qm
