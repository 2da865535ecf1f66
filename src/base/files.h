// Files: reading whole ones, replacing them without a moment in which half of one exists, and which names from
// outside may become a path.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qm {

namespace fs = std::filesystem;

// The whole content; nothing when the file does not exist. Throws std::system_error when it exists and cannot be read,
// so that nobody takes a passing fault for a missing file.
std::optional<std::string> read_file(const fs::path& path);

// Writes beside the target, flushes to the disk and renames: a reader, or the next start after a crash, finds the old
// content or the new one. `permissions` are those of the new file.
void write_atomically(const fs::path& path, std::string_view bytes,
                      fs::perms permissions = fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read |
                                              fs::perms::others_read);

// A name from outside as a relative path with slashes, or nothing: "..", a drive, a leading slash or backslash and
// control characters would lead out of the data.
std::optional<std::string> safe_asset_path(std::string_view text);

// All files below a folder as relative paths with slashes, sorted. Hidden ones (drafts, traces of tools) are left out.
std::vector<std::string> files_below(const fs::path& folder);

// The running program's own file; empty when the system doesn't tell.
fs::path program_file();

// Where things that ship with a program are looked for: its own folder, and when that lies in a build folder, the
// checkout around it. Nowhere else, since whoever can put a certificate there decides whom the client trusts.
std::vector<fs::path> program_folders(const fs::path& program = program_file());

} // namespace qm
