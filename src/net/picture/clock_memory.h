// The hour of the game's day, kept between two runs: the town behind the login form starts with it, until the server
// says what time it is.
#pragma once

#include <optional>

#include "base/files.h"
#include "net/picture/world_mirror.h"

namespace qm {

void remember_clock(const fs::path& save_folder, const ClockReading& clock, Tick now, WallTime wall);
std::optional<ClockReading> remembered_clock(const fs::path& save_folder, Tick now, WallTime wall);

} // namespace qm
