// From a packet's name to the function that handles it: two tables in dispatch.cpp. Whatever stands in neither is
// ignored.
#pragma once

#include <string_view>
#include <vector>

#include "server/handlers/request.h"

namespace qm {

// Handles the packet. The first table serves everybody, the second one players in the game.
void dispatch(const Visit& visit);

// The names of all packets in both tables, for who wants to try each of them.
std::vector<std::string_view> known_packets();

} // namespace qm
