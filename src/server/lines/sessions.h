// Who is connected. There is no second list of connections or of people online.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "model/patience.h"
#include "server/common/moment.h"
#include "server/common/session_id.h"
#include "server/lines/allowance.h"
#include "server/lines/unconfirmed_changes.h"

namespace qm {

// The bytes of one connection on their way out: a socket in the game, a string in tests.
class Channel {
public:
    virtual ~Channel() = default;
    // How many of the bytes were taken. Fewer than all means that the way is full; once there is room again, the
    // channel calls `Outbox::writable`.
    virtual std::size_t write(std::string_view bytes) = 0;
    // How many of the bytes taken stand in a queue. Those that only have a long way don't count.
    virtual std::int64_t waiting() const = 0;
    // Ends the connection. The session itself goes when its reader has noticed.
    virtual void close() = 0;
    // From now on little is on its way at once: behind a long download, those who play would wait on the host's line.
    virtual void be_modest() {}
    // The session may be read again: `on_hold` fell, its queue is short enough, or it has paused for long enough.
    virtual void wake_reader() = 0;
};

// What waits to be written to one connection. Only the Outbox touches it.
struct OutgoingQueue {
    std::string bytes;
    std::size_t written = 0;  // of `bytes`; cut off now and then
    std::int64_t on_line = 0; // at most so many bytes wait in the channel, or one portion more
    Tick last_write{};
    Tick last_progress{}; // when the queue was empty or got shorter
    bool full = false;    // the channel will say when it goes on
    bool holds_reader = false;
    bool listed = false;          // in one of the Outbox's lists
    std::optional<Tick> close_by; // it holds its last line; the connection ends when that is out, or at this time
    std::vector<std::function<void()>> when_short;

    std::size_t size() const { return bytes.size() - written; }
};

// What the pings of a player tell about his line; 0 when nothing is known yet.
struct LineDelay {
    double rtt_ms = 0;
    double jitter_ms = 0;
};

struct Session {
    SessionId id;
    std::string ip;     // the address without the port
    std::string peer;   // address and port, for the log
    std::string player; // the account's name as registered; empty before the login
    std::unique_ptr<Channel> channel;
    OutgoingQueue out;
    LineDelay latency;
    Allowance allowance;
    UnconfirmedChanges changes;

    bool closing = false; // nothing is sent to it any more
    bool on_hold = false; // an answer is being worked out elsewhere; the next packet waits for it
    bool has_pinged = false;
    bool is_noted = true; // the log tells of his coming, his refusals and his going
    int bad_lines = 0;    // that were no JSON
    Tick last_heard{};
    std::vector<SessionId> unseen;          // whose newest steps wait for this line, the next one first
    Say say;                                // what say its player has in the fights in which he follows
    std::optional<std::int64_t> cure_offer; // the gold that the priest asks for a cure, until the player answers

    // Whether the session is about to end: nothing that it says counts any more.
    bool is_leaving() const { return closing || out.close_by; }
    bool logged_in() const { return !player.empty(); }
};

class Sessions {
public:
    Session& open(std::unique_ptr<Channel> channel, std::string ip, std::string peer, Moment now);
    void close(SessionId id);

    Session* find(SessionId id) const {
        if (id.slot >= slots_.size()) return nullptr;
        Session* session = slots_[id.slot].get();
        return session && session->id == id ? session : nullptr;
    }
    // The connection through which this player plays, whatever the letter case; nullptr when he is offline or his
    // connection is closing.
    Session* of_player(std::string_view name) const;

    // Makes the session that of the player. False when somebody plays him already: one login for each account.
    bool log_in(Session& session, const std::string& player);

    // Visits the sessions in the order in which they came; `visit` may close channels, but not open or remove sessions.
    template <class Visit>
    void each(Visit&& visit) const {
        for (const SessionId id : order_) {
            if (Session* session = find(id)) visit(*session);
        }
    }
    // How much everybody may say: accounts by name, addresses by ip, and who has not logged in by "#" and a number.
    // What an account or a stranger has set aside stands behind one more word, and the lists behind two.
    Purses purses;

    std::size_t size() const { return order_.size(); }
    std::size_t logged_in() const { return players_.size(); }

private:
    std::shared_ptr<Purse> purse_of_address(const std::string& ip);

    std::vector<std::unique_ptr<Session>> slots_;
    std::vector<std::uint32_t> free_slots_;
    std::vector<SessionId> order_;
    std::unordered_map<std::string, SessionId> players_; // by the name in lower case
    std::uint32_t last_serial_ = 0;
};

} // namespace qm
