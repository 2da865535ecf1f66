// From a packet's name to the function that handles it: two tables in dispatch.cpp. Whatever stands in neither is
// ignored.
#pragma once

#include <string_view>
#include <vector>

#include "server/game/work.h"
#include "server/handlers/request.h"
#include "server/store/record_rules.h"

namespace qm {

// No other packet is as long as a whole character, but for a player's own sheet.
inline constexpr std::size_t LONGEST_REPORT = LARGEST_RECORD + 50'000;

// Handles the packet, whose line is so long. The first table serves everybody, the second one players in the game.
void dispatch(const Visit& visit, std::size_t length, Work& work);

// The names of all packets in both tables, for who wants to try each of them.
std::vector<std::string_view> known_packets();

} // namespace qm
