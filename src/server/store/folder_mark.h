#pragma once

#include <stdexcept>
#include <string>

#include "base/files.h"
#include "base/random.h"

namespace qm {

// By this file the server knows the folder with the characters again. Its disk may be away for a while, or come only
// after the server has started, and in its place lies another folder: what is missing there was never lost, and what is
// written there is.
class FolderMark {
public:
    // Leaves a new one there, so that no copy of an earlier day has it, and one in the root. Throws when that can't be
    // written, since a server that can't save anybody had better not start. And when the folder is empty though the
    // root has a mark: everybody would begin anew.
    explicit FolderMark(const fs::path& root) : file_(root / "players" / NAME) {
        const fs::path folder = file_.parent_path(), sign = root / NAME;
        fs::create_directories(folder);
        if (fs::is_empty(folder) && fs::exists(sign)) {
            throw std::runtime_error(folder.string() +
                                     " is empty. Is its disk missing? If everybody shall begin anew, delete " +
                                     sign.string());
        }
        for (const fs::path& file : {file_, sign}) write_atomically(file, text_);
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

    const fs::path file_;
    const std::string text_ = new_uuid();
};

} // namespace qm
