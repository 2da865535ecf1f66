#pragma once

#include <sys/stat.h>

#include <algorithm>
#include <stdexcept>
#include <string>
#include <utility>

#include "base/files.h"
#include "base/random.h"

namespace qm {

// By this file the server knows the folder with the characters again. Its disk may be away for a while, or come only
// after the server has started, and in its place lies another folder: what is missing there was never lost, and what is
// written there is.
class FolderMark {
public:
    // Leaves a new one there, so that no copy of an earlier day has it, and one in the root. Throws when that can't be
    // written, since a server that can't save anybody had better not start. And when nobody is in the folder, which
    // isn't the one that the last server has marked: everybody would begin anew.
    explicit FolderMark(const fs::path& root) : folder_(root / "players") {
        const fs::path sign = root / NAME;
        if (fs::exists(sign) && !has_characters() && read_file(file_) != read_file(sign)) {
            throw std::runtime_error(folder_.string() +
                                     " has no characters. Is its disk missing? If everybody shall begin anew, delete " +
                                     sign.string());
        }
        fs::create_directories(folder_); // not before: a host would bring his own one back into this one
        for (const fs::path& file : {file_, sign}) write_atomically(file, text_);
        place_ = place();
    }

    // Throws when the folder isn't there.
    void check() const {
        if (read_file(file_) == text_) return;
        // A host who tidies up, or lays a copy over the characters, takes only the mark.
        if (place() == place_ && has_characters()) return write_atomically(file_, text_);
        throw std::runtime_error(folder_.string() +
                                 " isn't the folder with which this server has started. Nothing is saved until that is "
                                 "back, or the server starts anew");
    }

private:
    static constexpr const char* NAME = ".characters";
    using Place = std::pair<dev_t, ino_t>; // no two folders have the same at one time

    Place place() const {
        struct stat found {};
        return ::stat(folder_.c_str(), &found) == 0 ? Place(found.st_dev, found.st_ino) : Place();
    }

    bool has_characters() const {
        std::error_code missing;
        return std::any_of(fs::directory_iterator(folder_, missing), fs::directory_iterator(),
                           [](const fs::directory_entry& entry) { return entry.path().extension() == ".json"; });
    }

    const fs::path folder_, file_ = folder_ / NAME;
    const std::string text_ = new_uuid();
    Place place_;
};

} // namespace qm
