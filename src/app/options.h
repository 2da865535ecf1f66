// The options of a character. They are kept in a file here and in his record on the server, and stay JSON because both
// carry keys of other versions along.
#pragma once

#include <string_view>

#include "base/files.h"
#include "base/json.h"
#include "characters/player.h"

namespace qm {

const json::object& default_options();

// What the file says, over the defaults. Without a sound file they are the defaults.
json::object load_options(const fs::path& save_folder, std::string_view player_id);
// Other parts of the file stay. A failure is logged, and leaves the old file whole.
void save_options(const fs::path& save_folder, std::string_view player_id, const json::object& options);

// All options of somebody who has just logged in: what the server has wins over the file.
json::object merged_options(const Player& player, const json::object& from_file);

} // namespace qm
