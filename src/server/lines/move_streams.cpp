#include "server/lines/move_streams.h"

#include <fmt/format.h>

#include <iterator>

#include "server/common/map_names.h"
#include "server/lines/pacing.h"

namespace qm {
namespace {

constexpr auto FLUSH_STEP = std::chrono::milliseconds(5);

std::string encode(const PlayerMove& move, std::int64_t client_seq) {
    std::string line = R"({"type":"player_move","player_id":)";
    append_json(line, json::value(move.player_id));
    fmt::format_to(std::back_inserter(line), R"(,"x":{},"y":{},"direction":{},"map":)", move.x, move.y, move.direction);
    append_json(line, json::value(move.map));
    fmt::format_to(std::back_inserter(line), R"(,"seq":{},"map_epoch":{})", move.seq, move.map_epoch);
    if (client_seq > 0) fmt::format_to(std::back_inserter(line), R"(,"client_seq":{})", client_seq);
    if (move.server_drive) line += R"(,"server_drive":true,"server_follow":true)";
    return line += "}\n";
}

} // namespace

MoveStreams::MoveStreams(Sessions& sessions, PlayerTable& players, Outbox& outbox, const ServerSettings& settings,
                         Tick now, std::function<void(Tick)> wake)
    : sessions_(sessions),
      players_(players),
      outbox_(outbox),
      settings_(settings),
      wake_(std::move(wake)),
      // So that a stamp of 0 lies longer ago than any interval.
      started_(now - std::chrono::seconds(10)) {}

std::uint32_t MoveStreams::stamp(Tick now) const {
    return static_cast<std::uint32_t>(std::chrono::duration_cast<std::chrono::milliseconds>(now - started_).count());
}

MoveStreams::Mover* MoveStreams::start(const PlayerMove& move, SessionId id, Tick now) {
    if (id.slot >= movers_.size()) movers_.resize(id.slot + 1);
    Mover& mover = movers_[id.slot];
    if (mover.serial != id.serial) mover = Mover{.serial = id.serial};
    if (move.seq > 0 && move.seq < mover.seq) {
        ++outbox_.stats.coalesced_superseded;
        return nullptr;
    }
    mover.seq = move.seq;
    mover.last_move = now;
    return &mover;
}

void MoveStreams::announce(const PlayerMove& move, Tick now) {
    const Session* session = sessions_.of_player(move.player_id);
    Mover* mover = session ? start(move, session->id, now) : nullptr;
    if (!mover) return;
    mover->newest = encode(move, 0);

    const std::uint32_t now_ms = stamp(now);
    const std::string key = map_key(move.map);
    for (const PlayerRecord* player : players_.on_map(key)) {
        if (player->session == session->id) continue;
        if (Session* receiver = sessions_.find(player->session)) offer(*mover, session->id, *receiver, now_ms);
    }
    if (!shows_in_login_form(key) || sessions_.size() == sessions_.logged_in()) return;
    sessions_.each([&](Session& receiver) {
        if (!receiver.logged_in()) offer(*mover, session->id, receiver, now_ms);
    });
}

void MoveStreams::answer(const PlayerMove& move, std::int64_t client_seq, Tick now) {
    Session* session = sessions_.of_player(move.player_id);
    Mover* mover = session ? start(move, session->id, now) : nullptr;
    if (!mover) return;
    // An answer that still waits is replaced, but its step must not stay without one.
    const std::size_t slot = session->id.slot;
    const bool waits = slot < mover->streams.size() && mover->streams[slot].serial == session->id.serial &&
                       mover->streams[slot].waiting;
    mover->answered = client_seq > 0 || !waits ? client_seq : mover->answered;
    mover->newest_answer = encode(move, mover->answered);
    offer(*mover, session->id, *session, stamp(now));
}

bool MoveStreams::due(const Stream& stream, const Session& receiver, std::uint32_t now_ms) const {
    return now_ms - stream.sent_ms >= static_cast<std::uint32_t>(move_interval_ms(receiver.out.size(), settings_));
}

void MoveStreams::offer(Mover& mover, SessionId mover_id, Session& receiver, std::uint32_t now_ms) {
    const SessionId id = receiver.id;
    if (receiver.closing) return;
    if (id.slot >= mover.streams.size()) mover.streams.resize(id.slot + 1);
    Stream& stream = mover.streams[id.slot];
    if (stream.serial != id.serial) stream = {id.serial, 0, false};

    if (stream.waiting) {
        ++outbox_.stats.coalesced_queued;
        return;
    }
    const bool backed_up = static_cast<std::int64_t>(receiver.out.size()) >= settings_.move_coalesce_buffer_threshold;
    if (settings_.move_coalesce_interval_ms <= 0 || (!backed_up && due(stream, receiver, now_ms))) {
        outbox_.send(receiver, id == mover_id ? mover.newest_answer : mover.newest);
        stream.sent_ms = now_ms;
        ++outbox_.stats.move_immediate;
        return;
    }
    stream.waiting = true;
    ++outbox_.stats.coalesced_queued;
    if (mover.waiting.empty()) {
        if (with_waiting_.empty()) wake_(started_ + std::chrono::milliseconds(now_ms) + FLUSH_STEP);
        with_waiting_.push_back(mover_id);
    }
    mover.waiting.push_back(id);
}

void MoveStreams::flush(Tick now) {
    if (with_waiting_.empty()) return;
    const std::uint32_t now_ms = stamp(now);
    std::erase_if(with_waiting_, [&](SessionId mover_id) {
        Mover& mover = movers_[mover_id.slot];
        if (mover.serial != mover_id.serial) return true;
        std::erase_if(mover.waiting, [&](SessionId id) {
            Stream& stream = mover.streams[id.slot];
            Session* receiver = sessions_.find(id);
            if (stream.serial != id.serial || !receiver) return true;
            if (!due(stream, *receiver, now_ms)) return false;
            outbox_.send(*receiver, id == mover_id ? mover.newest_answer : mover.newest);
            stream.sent_ms = now_ms;
            stream.waiting = false;
            ++outbox_.stats.coalesced_flushed;
            return true;
        });
        return mover.waiting.empty();
    });
    if (!with_waiting_.empty()) wake_(now + FLUSH_STEP);
}

void MoveStreams::forget_idle(Tick now) {
    for (Mover& mover : movers_) {
        const auto idle = now - mover.last_move;
        if (mover.waiting.empty() && idle > std::chrono::milliseconds(settings_.move_coalesce_ttl_ms)) {
            mover.streams = {};
        }
    }
}

} // namespace qm
