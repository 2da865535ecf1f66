#pragma once

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <stdexcept>

#include "base/files.h"

namespace qm {

// Keeps a second server away from the same accounts and characters: each would undo what the other saved. Ends with the
// process, however that comes.
class FolderLock {
public:
    explicit FolderLock(const fs::path& folder) {
        fs::create_directories(folder);
        folder_ = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        // Some file systems know no locks; there the operator must take care himself.
        if (folder_ < 0 || ::flock(folder_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) return;
        ::close(folder_);
        throw std::runtime_error("another server is running on the files in " + folder.string());
    }
    ~FolderLock() {
        if (folder_ >= 0) ::close(folder_);
    }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

private:
    int folder_ = -1;
};

} // namespace qm
