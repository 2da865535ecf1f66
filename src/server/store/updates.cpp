/*
 * Finds the client build and its version among a few places in the program folder, and has a
 * worker compute the build's digest. The version and the build seen at construction are kept for
 * good, and the offered version depends on whether the build still equals that first one. A digest
 * is reused while path, size and time of the file stay the same.
 */
#include "server/store/updates.h"

#include <algorithm>
#include <fstream>
#include <tuple>

#include "base/log.h"
#include "base/running_digest.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr std::size_t DIGEST_BLOCK = 1'048'576;

bool has_letter(std::string_view text) {
    // Setting bit 0x20 turns ASCII capitals into small letters, so one range covers both.
    return std::any_of(text.begin(), text.end(), [](char c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; });
}

std::string digest_of(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    RunningDigest digest;
    std::string block(DIGEST_BLOCK, '\0');
    while (file) {
        file.read(block.data(), static_cast<std::streamsize>(block.size()));
        // The last block is usually short. Only gcount bytes are new; the rest of the buffer is
        // left over from the block before.
        digest.add(std::string_view(block).substr(0, static_cast<std::size_t>(file.gcount())));
    }
    // Only a file read to its end has a digest. One that can't be opened never gets there and
    // gives an empty text.
    return file.eof() ? digest.finish() : std::string();
}

// "1.2.10" gives 1, 2, 10; a text without numbers gives 0.
std::vector<std::uint64_t> version_parts(std::string_view version) {
    std::vector<std::uint64_t> parts;
    bool in_number = false;
    for (const char c : version) {
        if (c < '0' || c > '9') {
            // Any other character ends a number, so "1.2b3" gives 1, 2, 3.
            in_number = false;
            continue;
        }
        if (!in_number) parts.push_back(0);
        in_number = true;
        // Nobody counts this far; a longer run of digits stays at the highest number.
        parts.back() =
            parts.back() > UINT64_MAX / 100 ? parts.back() : parts.back() * 10 + static_cast<unsigned>(c - '0');
    }
    if (parts.empty()) parts.push_back(0);
    return parts;
}

} // namespace

bool version_older(std::string_view client, std::string_view required) {
    auto ours = version_parts(client), theirs = version_parts(required);
    const std::size_t length = std::max(ours.size(), theirs.size());
    // Missing parts count as 0, which makes "1.2" and "1.2.0" equally old.
    ours.resize(length);
    theirs.resize(length);
    return ours < theirs;
}

// newest_version and patch_file read the settings and the folder, so those members must stay
// declared before required_ and first_build_.
Updates::Updates(const ServerSettings& settings, fs::path program_folder, Workers& workers)
    : settings_(settings),
      folder_(std::move(program_folder)),
      workers_(workers),
      required_(newest_version()),
      first_build_(state_of(patch_file().value_or(""))) {}

std::string Updates::offered_version() const {
    // A version file that is already newer changes nothing until the build differs in path, size
    // or time.
    return state_of(patch_file().value_or("")) == first_build_ ? required_ : newest_version();
}

// The highest one that any of the version files names; "1.0" without one.
std::string Updates::newest_version() const {
    std::string best;
    const auto better = [](std::string_view a, std::string_view b) {
        // Numbers decide first. If they are equal, a text with a letter wins, then the longer one:
        // "1.2b" beats "1.2". On a full tie the file listed earlier keeps its place.
        if (version_older(a, b) || version_older(b, a)) return version_older(b, a);
        return std::tuple(has_letter(a), a.size()) > std::tuple(has_letter(b), b.size());
    };
    for (const std::string& name : {settings_.patch_version_file, std::string("data/version.txt"),
                                    std::string("dist/version.txt"), std::string("version.txt")}) {
        if (name.empty()) continue;
        guarded("[PATCH][WARN]", [&] {
            const std::string version(trim(read_file(folder_ / name).value_or("")));
            if (!version.empty() && (best.empty() || better(version, best))) best = version;
        });
    }
    return best.empty() ? "1.0" : best;
}

std::optional<fs::path> Updates::patch_file() const {
    for (const std::string& name :
         {settings_.patch_exe, std::string("dist/QuillMarrowfen.exe"), std::string("QuillMarrowfen.exe")}) {
        std::error_code missing;
        const fs::path path = fs::weakly_canonical(folder_ / name, missing);
        // The first regular file wins, the configured one before the usual places. An empty name
        // would mean the folder itself.
        if (!name.empty() && !missing && fs::is_regular_file(path, missing)) return path;
    }
    return std::nullopt;
}

Updates::Build Updates::state_of(const fs::path& file) {
    std::error_code gone;
    // Without a file, size and time take the fixed error values instead of throwing, so two looks
    // at an absent build compare as equal.
    return {file, fs::file_size(file, gone), fs::last_write_time(file, gone)};
}

void Updates::digest(const fs::path& file, std::function<void(std::string)> done) {
    Digest asked{state_of(file), {}};
    // A failed digest is empty and never reused, so the next request tries again.
    if (kept_.build == asked.build && !kept_.sha256.empty()) return done(kept_.sha256);
    asking_.push_back(std::move(done));
    // Whoever is first in the list starts the work; those who come meanwhile wait for the same
    // result.
    if (asking_.size() > 1) return;
    // The first function works on its own copy and touches no member; kept_ and asking_ change
    // only in the second.
    workers_.run(
        [asked]() mutable {
            asked.sha256 = digest_of(asked.build.path);
            return asked;
        },
        [this](Digest found) {
            if (found.sha256.empty())
                log_line("[PATCH][WARN] Could not hash patch binary {}", found.build.path.string());
            kept_ = std::move(found);
            // The list is emptied before anyone is called, so a callback may ask again without
            // disturbing this loop.
            for (const auto& waiting : std::exchange(asking_, {})) waiting(kept_.sha256);
        });
}

} // namespace qm
