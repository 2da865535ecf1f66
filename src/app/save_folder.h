// The folder for what the client keeps on this machine: the options of each character, the remembered name, the login
// keys, the hour of the game's day, and the sheets that other players drew.
#pragma once

#include <optional>
#include <string_view>

#include "base/files.h"
#include "base/json.h"
#include "base/system.h"

namespace qm {

// `wished` when it is given; from Windows 11 on "saves" beside a packaged client; else in the user's own folder; else
// "saves" where the program was started. The folder exists afterwards, if it can.
fs::path find_save_folder(const System& system, std::string_view wished = {});

// A save file as JSON. Nothing when it is missing; damaged ones are logged and count as missing. Throws
// std::system_error when it can't be read at this moment, so that nobody writes over what it holds.
std::optional<json::value> read_save(const fs::path& file);

} // namespace qm
