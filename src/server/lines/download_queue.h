#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "server/common/address.h"
#include "server/lines/sessions.h"

namespace qm {

// Who fetches the client's build, and who waits for it. A download takes as much of the host's line as it can get, so
// only a few people of one address begin at once, and the next one when one of them ends. Whoever takes longer than a
// minute goes on, and holds up nobody.
class DownloadQueue {
public:
    static constexpr std::ptrdiff_t MOST_AT_ONCE = 3;
    static constexpr auto HOLDS_UP = std::chrono::minutes(1);

    // Calls `begin` when it is the session's turn, which may be now.
    void add(const Session& session, Tick now, std::function<void()> begin) {
        downloads_.push_back({session.id, session.ip, std::move(begin), {}});
        update(now);
    }
    // The session's download is over, or it has gone.
    void remove(SessionId id) {
        if (std::erase_if(downloads_, [id](const Download& one) { return one.id == id; }) > 0) begin_next();
    }
    // Called about once a second.
    void update(Tick now) {
        now_ = now;
        begin_next();
    }

private:
    struct Download {
        SessionId id;
        std::string ip;
        std::function<void()> begin; // nothing when it was called
        Tick began;                  // when it was
    };

    void begin_next() {
        for (std::size_t i = 0; i < downloads_.size(); ++i) {
            // The server's own machine may stand for all players of a tunnel.
            const auto holds_up = [&](const Download& one) {
                return !one.begin && one.ip == downloads_[i].ip && now_ - one.began < HOLDS_UP &&
                       !is_this_machine(one.ip);
            };
            if (!downloads_[i].begin || std::ranges::count_if(downloads_, holds_up) >= MOST_AT_ONCE) continue;
            downloads_[i].began = now_;
            std::exchange(downloads_[i].begin, nullptr)();
        }
    }

    std::vector<Download> downloads_; // in the order in which they were asked for
    Tick now_{};
};

} // namespace qm
