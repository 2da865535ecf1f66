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

    // He pays for one byte in so many of those that are said. A list of all who play, or of all that is for sale, is
    // long through no doing of his.
    static constexpr std::size_t EACH = 1, OF_A_LIST = 8, NONE = SIZE_MAX;
    void pays_one_byte_in(std::size_t share) { share_ = share; }

private:
    GameServer& server_;
    SessionId client_; // who may be gone by the end
    std::size_t share_ = EACH;
    Tick begun_;
    std::size_t logged_before_;
    std::uint64_t said_before_;
};

} // namespace qm
