#pragma once

#include <functional>
#include <list>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "server/game/game_server.h"

namespace qm {

// What happens when somebody comes, speaks or leaves, and when time passes. The listener and the tests' table reach the
// game through it.
class Reception {
public:
    Reception(GameServer& server, Tick now) : server_(server), started_(now) {}

    // Whether somebody from this address may connect.
    bool admits(const std::string& ip, Tick now);
    // Each `begins_handshake` is followed by an `ends_handshake` with what it returned. `close` ends the connection,
    // should it have to make room meanwhile.
    struct Handshake {
        std::string ip;
        std::function<void()> close; // nothing when it was called
    };
    using HandshakeId = std::list<Handshake>::iterator;
    HandshakeId begins_handshake(const std::string& ip, std::function<void()> close);
    void ends_handshake(HandshakeId id) { in_handshake_.erase(id); }
    // Somebody connected. He gets no session when his address is banned.
    SessionId connected(std::unique_ptr<Channel> channel, std::string ip, std::string peer, Moment now);
    // One line of a session, without its line feed. `complete` is false for what stands behind the last line feed when
    // a stream ends: that is no fault. A line that breaks the rules ends the connection.
    void received(SessionId id, std::string_view line, Moment now, bool complete = true);
    // Ends a connection that breaks the rules.
    void refuse(SessionId id, std::string_view reason);
    // A connection is gone, however that came.
    void disconnected(SessionId id, Moment now);
    // How long the session's next line may be.
    std::size_t longest_line(SessionId id) const;
    // Whether the session's next line may be handled. When not, the channel is told as soon as it may.
    bool may_speak(SessionId id);

    // Everything that happens by itself; called about ten times a second.
    void update(Moment now);
    // What is due at a time of its own, for which `Loop::wake` was asked.
    void meet_deadlines(Tick now);
    // Meets the deadlines, and writes what waits to be sent.
    void flush(Tick now);

private:
    // Somebody comes from this address. When too many of it are not logged in, the oldest has to go.
    void make_room(const std::string& ip);
    void refill_allowances();
    void log_comings(Tick now);
    void log_network_figures(Tick now);

    GameServer& server_;
    std::list<Handshake> in_handshake_;  // the oldest first
    std::map<std::string, int> unnoted_; // how many came without a line of their own in the log, by address
    Tick started_, next_second_{}, next_five_seconds_{}, next_figures_{}, next_comings_{};
};

} // namespace qm
