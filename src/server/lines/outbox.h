#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "server/common/settings.h"
#include "server/lines/sessions.h"
#include "server/store/player_table.h"

namespace qm {

// A packet's line and how important it is.
struct EncodedPacket {
    EncodedPacket(json::object packet);
    EncodedPacket(std::string line_with_line_feed, bool low)
        : line(std::move(line_with_line_feed)), low_priority(low) {}

    std::string line;
    bool low_priority = false; // may be left out for a connection that is behind
};

enum class Audience { players, everybody }; // everybody: also those who look at the login form

// All sending. Each connection has a queue of its own: sending puts bytes there and returns, so nobody ever waits for
// somebody else's line. A quiet connection is written to as soon as the event at hand is over; a busy one gathers for a
// moment, because each write costs the same however short it is.
class Outbox {
public:
    static constexpr auto GATHER = std::chrono::milliseconds(36);
    // With more on its way than this, a line is behind: even a slow one of 25 KB a second carries it within the time of
    // a step.
    static constexpr std::int64_t PORTION = 3 * 1024;
    static constexpr std::size_t MAX_WAITING = 8 * 1024 * 1024;
    static constexpr auto MAX_STANDSTILL = std::chrono::seconds(15), MAX_HALT = std::chrono::seconds(5);
    // Of a client that pings. After an outage of 20 seconds his system may try again only when 40 have passed.
    static constexpr auto MAX_SILENCE = std::chrono::seconds(45);
    static constexpr auto MAX_SILENCE_OF_STRANGERS = std::chrono::minutes(2); // the login form asks all the time
    static constexpr auto MAX_FAREWELL = std::chrono::seconds(2);

    // `wake` asks for a call of `flush` no later than the given time.
    Outbox(Sessions& sessions, PlayerTable& players, const ServerSettings& settings, std::function<void(Tick)> wake);

    // True when the packet is on its way, or was left out because it is of low priority and the line is behind.
    bool send(Session& session, const EncodedPacket& packet) { return send(session, packet.line, packet.low_priority); }
    bool send(Session& session, std::string_view line, bool low_priority = false);
    bool send_to(std::string_view player, const EncodedPacket& packet);
    // Sends to each name once, whatever its letter case.
    void send_to_many(const std::vector<std::string>& players, const EncodedPacket& packet);
    // Sends to those on the list, and takes off it who has gone.
    void send_to_all(std::vector<SessionId>& listeners, const EncodedPacket& packet);
    // `except` is the exact name of a player who is left out.
    void broadcast(const EncodedPacket& packet, std::string_view except = "", Audience audience = Audience::players);
    // Sends to all players but the insiders, who have heard more.
    void broadcast_beyond(const std::vector<std::string>& insiders, const EncodedPacket& packet);
    // Sends to everybody on the map. The login form shows the starting town, so there it hears of it too.
    void broadcast_to_map(std::string_view map, const EncodedPacket& packet, std::string_view except = "");

    // Calls `more` once when little is waiting for this session: for what is too much to queue at once. Forgotten when
    // the session closes.
    void when_short(Session& session, std::function<void()> more);
    // Whether the session's own packets must wait until its queue is shorter.
    bool holds_reader(Session& session) const;
    // Whether more than a portion waits on the session's line, so that all that is sent now comes late.
    bool is_behind(Session& session) const;

    // Writes what is due. The outermost loop calls it when `wake` asked for it.
    void flush(Tick now);
    // The session's channel has room again.
    void writable(SessionId id, Tick now);
    // Closes whoever takes nothing any more, or has fallen silent. Belongs in every second.
    void close_stuck(Tick now);
    static void close(Session& session, std::string_view reason);
    // Ends the connection behind one last packet, which tells why. `close` throws away what waits.
    void close_after(Session& session, const EncodedPacket& last, Tick now);

    struct Stats {
        std::uint64_t sent = 0, dropped_low = 0, send_err = 0;
        std::uint64_t said = 0; // bytes, by those who were to hear them
        std::uint64_t move_immediate = 0, coalesced_queued = 0, coalesced_flushed = 0, coalesced_superseded = 0;
    };
    Stats stats;

private:
    bool queue(Session& session, std::string_view line, bool low_priority);
    bool queue(Session& session, const EncodedPacket& packet) {
        return queue(session, packet.line, packet.low_priority);
    }
    void count(std::string_view line, std::size_t listeners);
    void list(Session& session);
    void write(Session& session, Tick now);
    std::size_t short_mark() const;

    Sessions& sessions_;
    PlayerTable& players_;
    const ServerSettings& settings_;
    std::function<void(Tick)> wake_;
    std::vector<SessionId> fresh_;     // got their first waiting bytes during this event
    std::vector<SessionId> gathering_; // busy: written when their time has come
    Tick next_gathered_{}, last_look_{};
};

// Whether the login form shows this map, so that its viewers hear what happens there.
bool shows_in_login_form(std::string_view map_key);

} // namespace qm
