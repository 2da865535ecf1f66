#pragma once

#include <string_view>

#include "base/json.h"
#include "server/common/watched_file.h"

namespace qm {

// data/monsters.json: read when it is first needed, and again when the file has changed.
class MonsterTable {
public:
    explicit MonsterTable(fs::path file) : file_(std::move(file)) {}

    // An empty object for a name that it doesn't know. Good until the next call.
    const json::object& load_monster_data(std::string_view name, Tick now);

private:
    WatchedFile file_;
    json::object monsters_;
};

} // namespace qm
