/*
 * Declares the lookups of whom a player's own record lists as friends.
 */
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace qm {

class PlayerRecord;

std::vector<std::string> friends_of(const PlayerRecord& player);
bool has_friend(const PlayerRecord& player, std::string_view name);

} // namespace qm
