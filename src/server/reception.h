#pragma once

#include <functional>
#include <memory>
#include <set>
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
    // Until his handshake is over, he counts like those who are not logged in.
    void begins_handshake(const std::string& ip) { in_handshake_.insert(ip); }
    void ends_handshake(const std::string& ip) { in_handshake_.erase(in_handshake_.find(ip)); }
    // Somebody connected. Nobody when his address is banned.
    SessionId connected(std::unique_ptr<Channel> channel, std::string ip, std::string peer, Moment now);
    // One line from him, without its line feed. `complete` is false for what stands behind the last line feed when a
    // stream ends: that is no fault. A line that breaks the rules ends the connection.
    void received(SessionId id, std::string_view line, Moment now, bool complete = true);
    // Ends a connection that breaks the rules.
    void refuse(SessionId id, std::string_view reason);
    // He is gone, however that came.
    void disconnected(SessionId id, Moment now);
    // How long his next line may be.
    std::size_t longest_line(SessionId id) const;
    // Whether his next line may be handled. When not, the channel is told as soon as it may.
    bool may_speak(SessionId id);

    // Everything that happens by itself; called about ten times a second.
    void update(Moment now);
    // What is due at a time of its own, for which `Loop::wake` was asked.
    void meet_deadlines(Tick now);
    // That, and writes what waits to be sent.
    void flush(Tick now);

private:
    void refill_allowances();
    void log_network_figures(Tick now);

    GameServer& server_;
    std::multiset<std::string, std::less<>> in_handshake_; // their addresses
    Tick started_, next_second_{}, next_five_seconds_{}, next_figures_{};
};

} // namespace qm
