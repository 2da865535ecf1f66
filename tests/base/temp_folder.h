/*
 * Gives a test its own folder under the system's temporary one, and removes it with all it holds
 * when the object goes.
 */
#pragma once

#include <string_view>

#include "base/files.h"
#include "base/random.h"

namespace qm::test {

// An empty folder for one test, gone with it.
class TempFolder {
public:
    TempFolder() : path_(fs::temp_directory_path() / ("qm-test-" + new_uuid())) { fs::create_directories(path_); }
    ~TempFolder() {
        // With an error code remove_all reports a failure instead of throwing, which a destructor
        // must not do.
        std::error_code error;
        fs::remove_all(path_, error);
    }
    // A copy would delete the folder while the other object still uses it.
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    const fs::path& path() const { return path_; }
    fs::path operator/(std::string_view name) const { return path_ / name; }

    void write(std::string_view name, std::string_view bytes) const {
        fs::create_directories((path_ / name).parent_path());
        write_atomically(path_ / name, bytes);
    }

private:
    fs::path path_;
};

} // namespace qm::test
