#pragma once

#include <string>
#include <vector>

#include "base/files.h"
#include "base/system.h"

namespace qm {

// A running program can't be replaced. On Windows this starts a script that waits for the client's end, puts
// `new_build` in its place and starts that; elsewhere the new build just stays beside it. The client must end
// afterwards, even when the script could not be started. `shipped` names the settings that the new build must not
// inherit, since it brings its own. Throws UpdateError when the script can't be written.
void hand_over(System& system, const fs::path& new_build, const std::vector<std::string>& shipped);

} // namespace qm
