#pragma once

#include <string>

#include "base/files.h"
#include "tools/kept_log.h"
#include "tools/server_process.h"

namespace qm {

// Where new players come in as everybody does: through the form, the hair and the class, by keys, on a real line to a
// real server. A pilgrimage then goes on with what that server has written, on a clock of its own.
class FrontDoor {
public:
    // Leaves the game again once he is in it. Throws when he doesn't get there.
    void let_in(const std::string& name, const std::string& jobclass);
    // Ends the server, and returns the folder with its accounts and characters.
    const fs::path& close();

private:
    KeptLog log_;
    ServerProcess server_;
};

} // namespace qm
