// Reads the finished data folder over before players do, and finds what they would stumble on: a door that leads
// nowhere, a shopkeeper behind a closed counter, a monster that lives nowhere.
#pragma once

#include <string>
#include <vector>

#include "output/place.h"

namespace check {

// One sentence for each mistake. It names the map and the tile, or the file.
std::vector<std::string> mistakes(const output::Files& data);

} // namespace check
