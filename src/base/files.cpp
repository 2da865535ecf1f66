/*
 * Turns names from outside into relative paths, lists the files of a folder and works out where a
 * program's own things may lie.
 */
#include "base/files.h"

#include <algorithm>

#include "base/system.h"
#include "base/text.h"

namespace qm {

std::optional<std::string> safe_asset_path(std::string_view text) {
    const bool has_drive = text.size() > 1 && text[1] == ':';
    if (text.empty() || text.front() == '/' || text.front() == '\\' || has_drive) return std::nullopt;
    for (const char c : text) {
        // Without the cast, UTF-8 bytes above 0x7F could be negative and pass for control
        // characters.
        if (static_cast<unsigned char>(c) < 0x20 || c == 0x7F) return std::nullopt;
    }
    std::string path;
    // Backslashes turn into slashes before the split, so that ".." is also found in "a\..\b".
    // "tiles\.//grass.png" comes out as "tiles/grass.png".
    for (const std::string& part : split(replace_all(std::string(text), "\\", "/"), '/')) {
        if (part == "..") return std::nullopt;
        if (part.empty() || part == ".") continue;
        if (!path.empty()) path += '/';
        path += part;
    }
    if (path.empty()) return std::nullopt;
    return path;
}

std::vector<std::string> files_below(const fs::path& folder) {
    std::vector<std::string> files;
    for (fs::recursive_directory_iterator entry(folder), end; entry != end; ++entry) {
        const bool hidden = entry->path().filename().string().starts_with('.');
        if (hidden) {
            // Keeps the walk out of a hidden folder, whose files may have plain names.
            entry.disable_recursion_pending();
        } else if (entry->is_regular_file()) {
            files.push_back(entry->path().lexically_relative(folder).generic_string());
        }
    }
    // The iterator promises no order.
    std::sort(files.begin(), files.end());
    return files;
}

fs::path program_file() { return native_system().program_file(); }

std::vector<fs::path> program_folders(const fs::path& program) {
    const fs::path own = program.parent_path();
    std::error_code ignored;
    // CMake leaves the first file in every folder of a build, and the second one in the topmost.
    for (fs::path folder = own; folder.has_relative_path() && fs::exists(folder / "cmake_install.cmake", ignored);
         folder = folder.parent_path()) {
        // From "/qm/build/src" the climb ends at "/qm/build", and the answer is "/qm/build/src"
        // and "/qm".
        if (fs::exists(folder / "CMakeCache.txt", ignored)) return {own, folder.parent_path()};
    }
    return {own};
}

} // namespace qm
