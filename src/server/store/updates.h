#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "server/common/settings.h"
#include "server/common/workers.h"

namespace qm {

// Compares the numbers in both texts: "1.2" is older than "1.10".
bool version_older(std::string_view client, std::string_view required);

// Serves the current client build. Only the configured files are ever sent, whatever a client asks for.
class Updates {
public:
    Updates(const ServerSettings& settings, fs::path program_folder, Workers& workers);

    // The version that clients need: the one with which the server was started, so that nobody is shut out while a new
    // one is made.
    const std::string& required_version() const { return required_; }
    // The version that clients are told to be the current one. A newer one counts as soon as its build is there.
    std::string offered_version() const;
    std::optional<fs::path> patch_file() const;

    // The digest of the patch file, kept until its size or time changes; empty when it cannot be read.
    void digest(const fs::path& file, std::function<void(std::string)> done);

    const std::string& configured_patch() const { return settings_.patch_exe; }
    const fs::path& folder() const { return folder_; }

private:
    // One state of the patch file.
    struct Build {
        fs::path path;
        std::uintmax_t size = 0;
        fs::file_time_type changed{};
        bool operator==(const Build&) const = default;
    };
    struct Digest {
        Build build;
        std::string sha256;
    };

    static Build state_of(const fs::path& file);
    std::string newest_version() const;

    const ServerSettings& settings_;
    fs::path folder_;
    Workers& workers_;
    const std::string required_;
    const Build first_build_; // what the patch file was then
    Digest kept_;
    std::vector<std::function<void(std::string)>> asking_; // those who wait for the digest that is being computed
};

} // namespace qm
