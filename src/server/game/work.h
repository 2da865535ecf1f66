#pragma once

#include <cstddef>
#include <cstdint>

#include "base/clock.h"
#include "server/common/session_id.h"

namespace qm {

class GameServer;

// The game at work for one client, from a packet of his or when what he waits for has come. At its end it takes from
// his allowance what he has caused: the time, the lines of the log, and all that was said, to whomever. So no handler
// counts any of it.
class Work {
public:
    Work(GameServer& server, SessionId client);
    ~Work();
    Work(const Work&) = delete;

    // All hear of a step, and a list of all who play is long, through no doing of his.
    void pays_for_its_time() { pays_for_words_ = false; }

private:
    GameServer& server_;
    SessionId client_; // who may be gone by the end
    bool pays_for_words_ = true;
    Tick begun_;
    std::size_t logged_before_;
    std::uint64_t said_before_;
};

} // namespace qm
