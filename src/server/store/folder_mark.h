#pragma once

#include <stdexcept>
#include <string>
#include <utility>

#include "base/files.h"
#include "base/random.h"

namespace qm {

// By this file the server knows its folder again. A disk may be away for a while, or come only after the server has
// started, and in its place lies another folder: what is missing there was never lost, and what is written there is.
class FolderMark {
public:
    // Leaves one where there is none yet. Throws when nothing can be written there.
    FolderMark(const fs::path& folder, fs::perms permissions) : file_(folder / ".characters") {
        text_ = read_file(file_).value_or("");
        if (text_.empty()) text_ = new_uuid();
        write_atomically(file_, text_, permissions);
    }

    // Throws when the folder isn't there.
    void check() const {
        if (read_file(file_) == text_) return;
        throw std::runtime_error("the folder " + file_.parent_path().string() +
                                 " isn't the one with which this server has started");
    }

private:
    fs::path file_;
    std::string text_;
};

} // namespace qm
