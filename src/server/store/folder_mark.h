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
    // Leaves a new one there, so that no copy of an earlier day has it, and one in the root. Throws when that can't be
    // written, and when the folder is empty though the root has one: everybody would begin anew.
    FolderMark(const fs::path& root, const fs::path& folder, fs::perms permissions) : file_(folder / NAME) {
        const fs::path sign = root / NAME;
        if (fs::is_empty(folder) && fs::exists(sign)) {
            throw std::runtime_error(folder.string() +
                                     " is empty. Is its disk missing? If everybody shall begin anew, delete " +
                                     sign.string());
        }
        for (const fs::path& file : {file_, sign}) write_atomically(file, text_, permissions);
    }

    // Throws when the folder isn't there.
    void check() const {
        if (read_file(file_) == text_) return;
        throw std::runtime_error(file_.parent_path().string() +
                                 " isn't the folder with which this server has started. Nothing is saved until that is "
                                 "back, or the server starts anew");
    }

private:
    static constexpr const char* NAME = ".characters";

    fs::path file_;
    std::string text_ = new_uuid();
};

} // namespace qm
