#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "server/lines/outbox.h"

namespace qm {

// The packet "player_move".
struct PlayerMove {
    std::string_view player_id;
    std::int64_t x = 0, y = 0, direction = 0;
    std::string_view map; // the path
    std::int64_t seq = 0; // the server's own count, from MoveState::next_seq
    std::int64_t map_epoch = 0;
    bool server_drive = false; // the server moved him: he follows his leader
};

// Steps are nearly all that a full server sends. For each pair of a mover and a receiver at most one goes out in an
// interval; while one waits, a newer one takes its place. To a receiver whose line is behind go only the answers to his
// own steps. Those of all others wait for their turn, or he would hear his own behind them all.
class MoveStreams {
public:
    MoveStreams(Sessions& sessions, PlayerTable& players, Outbox& outbox, const ServerSettings& settings, Tick now,
                std::function<void(Tick)> wake);

    // Tells everybody on the map but the mover.
    void announce(const PlayerMove& move, Tick now);
    // Tells the mover himself; `client_seq` is his own number of the step that this answers, 0 when there is none.
    void answer(const PlayerMove& move, std::int64_t client_seq, Tick now);

    // Sends what has waited long enough.
    void flush(Tick now);
    // Gives back the memory of those who stand still.
    void forget_idle(Tick now);

private:
    struct Stream {
        std::uint32_t serial = 0;  // of the receiver whom `sent_ms` is about
        std::uint32_t sent_ms = 0; // since the server started
        bool waiting = false;
    };
    struct Mover {
        std::uint32_t serial = 0;
        std::string newest, newest_answer; // lines: to the others, and to himself
        std::int64_t answered = 0;         // the step that `newest_answer` is about
        std::int64_t seq = 0;
        std::vector<Stream> streams; // by the slot of the receiver
        Tick last_move{};
    };

    // nullptr when the player is gone, or the move is older than what was sent.
    Mover* start(const PlayerMove& move, SessionId id, Tick now);
    static Stream& stream(Mover& mover, SessionId receiver);
    void offer(Mover& mover, SessionId mover_id, Session& receiver, std::uint32_t now_ms);
    void send(Mover& mover, SessionId mover_id, Session& receiver, Stream& stream, std::uint32_t now_ms);
    bool due(const Stream& stream, const Session& receiver, std::uint32_t now_ms) const;
    std::uint32_t stamp(Tick now) const;

    Sessions& sessions_;
    PlayerTable& players_;
    Outbox& outbox_;
    const ServerSettings& settings_;
    std::function<void(Tick)> wake_;
    Tick started_;
    std::vector<Mover> movers_;          // by slot
    std::vector<SessionId> with_unseen_; // receivers for whom something waits
};

} // namespace qm
