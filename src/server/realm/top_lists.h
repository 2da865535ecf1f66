#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/files.h"
#include "rules/leaderboard.h"
#include "server/common/moment.h"
#include "server/common/workers.h"
#include "server/realm/staff.h"
#include "server/store/player_table.h"

namespace qm {

// The leaderboard's memory: one small entry for each stored character, staff apart. The files are read once after the
// start, beside the game, and each save renews its entry; so an answer needs no disk.
class TopLists {
public:
    TopLists(const fs::path& records, const Staff& staff, Workers& workers);

    void renew(const PlayerRecord& saved);

    // The whole line of "leaderboard_data". Who is online counts as he is now, or was a second ago: to go through
    // everybody takes long on a full server, where somebody asks all the time.
    const std::string& answer(const PlayerTable& online, const PlayerRecord& asker, Moment now);

private:
    void read_next(std::shared_ptr<std::vector<fs::path>> files);
    std::string list_all(const PlayerTable& online, const PlayerRecord& asker, Moment now) const;

    const Staff& staff_;
    Workers& workers_;
    std::map<std::string, LeaderboardEntry> stored_; // by the account's name
    std::string answer_;
    Tick renew_at_{};
};

} // namespace qm
