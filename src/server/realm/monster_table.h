#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/json.h"
#include "server/common/watched_file.h"

namespace qm {

// What one kind of monster is worth to those who beat it.
struct Bounty {
    struct Drop {
        json::object item;
        double chance = 1.0;
    };

    std::string name; // as fights, quests and the codex call it
    std::int64_t exp = 0, gold = 0;
    std::vector<Drop> drops;
    bool boss = false;            // by his tier
    bool leaves_one_item = false; // exactly one, and the chances are weights
};

// data/monsters.json: read when it is first needed, and again when the file has changed. A leader's client says whom
// his party has beaten, and this table what that can have brought.
class MonsterTable {
public:
    explicit MonsterTable(fs::path file) : file_(std::move(file)) {}

    // The bounty for a monster by its name or key, whatever the letter case; nullptr when there is no such monster. The
    // pointer is good for the moment at hand.
    const Bounty* find(std::string_view name, Tick now);

private:
    void read(const json::object& table);

    WatchedFile file_;
    std::vector<Bounty> bounties_;
    std::unordered_map<std::string, std::size_t> places_; // by name and key in small letters
};

} // namespace qm
