#pragma once

#include <cstdint>
#include <fstream>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/files.h"
#include "base/json.h"
#include "base/running_digest.h"

namespace qm {

// Why there is no update this time, in words for the player.
struct UpdateError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// What the server says of its current build.
struct Offer {
    std::string version;
    std::int64_t size = 0; // 0 when it isn't known
    std::string digest;    // in lower case; may be empty

    // From a "version_info". Throws UpdateError.
    static Offer read(const json::object& packet);
};

// A new build on its way to the disk, and the judge of its packets. It holds one chunk at a time, and the file gets the
// name under which it may be started only when digest, size and header are right. All failures are UpdateError.
class Download {
public:
    static constexpr std::string_view FILE_NAME = "QuillMarrowfen_update.exe";

    // Clears away what an earlier download has left in the folder.
    Download(const fs::path& folder, const Offer& offer);

    // Packets that are not of a download are passed over.
    void take(const json::object& packet);

    std::int64_t received() const { return received_; }
    std::int64_t total() const { return total_; } // 0 when it isn't known
    bool is_saved() const { return saved_; }
    const fs::path& file() const { return file_; }

private:
    void append(const json::object& chunk);
    void check_digest(const std::string& told);
    void check_header() const;
    void save();
    void check_writing() const;

    const fs::path file_, draft_;
    const std::string offered_digest_;
    std::ofstream stream_;
    RunningDigest digest_;
    std::int64_t total_, received_ = 0;
    bool saved_ = false;
};

} // namespace qm
