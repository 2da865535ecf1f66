/*
 * Reads whole files into memory and writes files by way of a draft, on Windows. The draft lies in
 * the target's own folder, is flushed to the disk and closed, and only then moved over the target,
 * which stays untouched until then. Failures go to `fail`, apart from a missing file on reading,
 * which gives an empty result.
 */
#include "base/files.h"

#include <algorithm>

#include "base/random.h"
#include "base/wide_windows.h"

namespace qm {
namespace {

// A call takes at most 4 GB.
constexpr std::size_t LARGEST_PIECE = std::size_t{1} << 30;

void write_all(HANDLE file, std::string_view bytes, const fs::path& path) {
    while (!bytes.empty()) {
        DWORD written = 0;
        const auto piece = static_cast<DWORD>(std::min(bytes.size(), LARGEST_PIECE));
        if (!WriteFile(file, bytes.data(), piece, &written, nullptr)) fail("cannot write " + path.string());
        // WriteFile may take fewer bytes than it was offered, so the loop goes on behind what it
        // reports.
        bytes.remove_prefix(written);
    }
}

// Whatever looks at new files, such as a virus scanner, holds them for a moment, and nobody may replace them then.
void replace(const fs::path& draft, const fs::path& path) {
    for (int tries = 1; !MoveFileExW(draft.c_str(), path.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH);
         ++tries) {
        const DWORD error = GetLastError();
        const bool may_pass = error == ERROR_ACCESS_DENIED || error == ERROR_SHARING_VIOLATION;
        // Other errors fail at once. Nine pauses of 20 ms lie between ten tries, so a lasting lock
        // costs about 0.2 s.
        if (!may_pass || tries == 10) fail("cannot replace " + path.string(), error);
        Sleep(20);
    }
}

} // namespace

std::optional<std::string> read_file(const fs::path& path) {
    const Handle file(CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE,
                                  nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr));
    if (!file) {
        const DWORD error = GetLastError();
        if (error == ERROR_FILE_NOT_FOUND || error == ERROR_PATH_NOT_FOUND) return std::nullopt;
        fail("cannot open " + path.string(), error);
    }
    LARGE_INTEGER size{};
    if (!GetFileSizeEx(file, &size)) fail("cannot read " + path.string());

    // The size is a hint only: a file may grow meanwhile.
    std::string bytes(static_cast<std::size_t>(size.QuadPart) + 1, '\0');
    std::size_t used = 0;
    while (true) {
        DWORD count = 0;
        const auto room = static_cast<DWORD>(std::min(bytes.size() - used, LARGEST_PIECE));
        if (!ReadFile(file, bytes.data() + used, room, &count, nullptr)) fail("cannot read " + path.string());
        if (count == 0) break;
        used += count;
        // For a file of 100 bytes the buffer has 101: the first read brings 100, the second has
        // room for one more and brings 0, so an unchanged file ends without growing the buffer.
        if (used == bytes.size()) bytes.resize(bytes.size() * 2);
    }
    bytes.resize(used);
    return bytes;
}

// A new file takes its permissions from the folder.
void write_atomically(const fs::path& path, std::string_view bytes, fs::perms) {
    const fs::path draft = path.parent_path() / ("." + new_uuid() + ".tmp");
    Handle file(CreateFileW(draft.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_ATTRIBUTE_NORMAL, nullptr));
    if (!file) fail("cannot create " + draft.string());
    try {
        write_all(file, bytes, draft);
        if (!FlushFileBuffers(file)) fail("cannot flush " + draft.string());
        // The draft was opened without sharing, so it must be closed before it can be moved, or
        // deleted below.
        file.close();
        replace(draft, path);
    } catch (...) {
        file.close();
        DeleteFileW(draft.c_str());
        throw;
    }
}

} // namespace qm
