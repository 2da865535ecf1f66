// Replacing several files together or not at all. First one file is written that holds all their texts, then each of
// them, and then that one goes. A server that dies before the first step has changed nothing; after it, the next start
// finishes the work.
#pragma once

#include <string>
#include <vector>

#include "base/files.h"
#include "server/store/folder_mark.h"

namespace qm {

struct FileText {
    fs::path path; // below the root
    std::string text;
    fs::perms permissions{};
};

// Throws when it can't be finished, or when the folder with the characters has gone meanwhile. Then none of the files
// may be written by itself before a common write that holds them all has succeeded.
void write_in_common(const fs::path& root, const std::vector<FileText>& files, const FolderMark& mark);

// Finishes what the last run had begun. Belongs at the start, before any file is read. Throws when there is work left
// and it can't be done.
void finish_common_write(const fs::path& root, const FolderMark& mark);

} // namespace qm
