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
    if (client_seq > 0 || !stream(*mover, session->id).waiting) mover->answered = client_seq;
    mover->newest_answer = encode(move, mover->answered);
    offer(*mover, session->id, *session, stamp(now));
}

MoveStreams::Stream& MoveStreams::stream(Mover& mover, SessionId receiver) {
    if (receiver.slot >= mover.streams.size()) mover.streams.resize(receiver.slot + 1);
    Stream& stream = mover.streams[receiver.slot];
    if (stream.serial != receiver.serial) stream = {receiver.serial, 0, false};
    return stream;
}

bool MoveStreams::due(const Stream& stream, const Session& receiver, std::uint32_t now_ms) const {
    return now_ms - stream.sent_ms >= static_cast<std::uint32_t>(move_interval_ms(receiver.out.size(), settings_));
}

void MoveStreams::send(Mover& mover, SessionId mover_id, Session& receiver, Stream& stream, std::uint32_t now_ms) {
    outbox_.send(receiver, receiver.id == mover_id ? mover.newest_answer : mover.newest);
    stream.sent_ms = now_ms;
    stream.waiting = false;
}

void MoveStreams::offer(Mover& mover, SessionId mover_id, Session& receiver, std::uint32_t now_ms) {
    if (receiver.closing) return;
    Stream& stream = this->stream(mover, receiver.id);
    if (stream.waiting) {
        ++outbox_.stats.coalesced_queued;
        return;
    }
    const bool backed_up = static_cast<std::int64_t>(receiver.out.size()) >= settings_.move_coalesce_buffer_threshold;
    const bool has_turn = receiver.id == mover_id || !outbox_.is_behind(receiver);
    if (settings_.move_coalesce_interval_ms <= 0 || (!backed_up && has_turn && due(stream, receiver, now_ms))) {
        send(mover, mover_id, receiver, stream, now_ms);
        ++outbox_.stats.move_immediate;
        return;
    }
    stream.waiting = true;
    ++outbox_.stats.coalesced_queued;
    if (receiver.unseen.empty()) {
        if (with_unseen_.empty()) wake_(started_ + std::chrono::milliseconds(now_ms) + FLUSH_STEP);
        with_unseen_.push_back(receiver.id);
    }
    receiver.unseen.push_back(mover_id);
}

void MoveStreams::flush(Tick now) {
    if (with_unseen_.empty()) return;
    const std::uint32_t now_ms = stamp(now);
    std::erase_if(with_unseen_, [&](SessionId id) {
        Session* receiver = sessions_.find(id);
        if (!receiver || receiver->closing) return true;
        const std::size_t room = outbox_.is_behind(*receiver) ? 0 : Outbox::PORTION;
        std::erase_if(receiver->unseen, [&](SessionId mover_id) {
            if (id != mover_id && receiver->out.size() >= room) return false;
            if (!sessions_.find(mover_id)) return true;
            Mover& mover = movers_[mover_id.slot];
            Stream& stream = this->stream(mover, id);
            if (!due(stream, *receiver, now_ms)) return false;
            send(mover, mover_id, *receiver, stream, now_ms);
            ++outbox_.stats.coalesced_flushed;
            return true;
        });
        return receiver->unseen.empty();
    });
    if (!with_unseen_.empty()) wake_(now + FLUSH_STEP);
}

void MoveStreams::forget_idle(Tick now) {
    for (Mover& mover : movers_) {
        if (now - mover.last_move > std::chrono::milliseconds(settings_.move_coalesce_ttl_ms)) mover.streams = {};
    }
}

} // namespace qm
