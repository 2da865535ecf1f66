#include "server/reception.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "server/dispatch.h"
#include "server/game/work.h"
#include "server/handlers/fight/endings.h"
#include "server/handlers/fight/turns.h"
#include "server/handlers/lists.h"
#include "server/handlers/login.h"
#include "server/handlers/settlement.h"
#include "server/handlers/sky.h"
#include "wire/wire.h"

namespace qm {
namespace {

// Of one address at the login form, and as many in their handshake. Families and schools share one, but nobody needs
// this many. The oldest makes room for the next, so that nobody can lock out his neighbours by staying.
constexpr std::ptrdiff_t MOST_STRANGERS = 100;
// Registering and logging in take some hundred bytes, and whoever comes may stay with half a line.
constexpr std::size_t LONGEST_LINE_OF_A_STRANGER = 64 * 1024;
// Of keys that stand in the same table. A bag with a thousand things has some hundred thousand, and so has each table
// that is as long as a character's may be.
constexpr std::size_t MOST_PAIRS = 2'000'000, MOST_PAIRS_OF_A_STRANGER = 1'000;
constexpr int MOST_BAD_LINES = 3;           // of one connection
constexpr std::size_t COST_OF_A_LINE = 200; // in bytes, beside its own: short ones cost the server something too

// Only a player's own sheet takes more than a whole character does, and that is one long text. All else isn't even
// read, which alone would cost the others some of their time.
bool is_too_long(std::string_view line) {
    constexpr std::ptrdiff_t FIELDS_OF_A_SHEET = 10;
    return line.size() > LONGEST_REPORT && std::ranges::count(line, ',') > FIELDS_OF_A_SHEET;
}

void write_down_malformed(GameServer& server, const Session& session, std::string_view line, Moment now) {
    log_line("[ERROR] Malformed/undecodable packet from {}", session.peer);
    const BanList::LogEntry entry = server.bans.write_down(session.ip, line, now);
    if (entry.error.empty()) return server.bot.post(BotPath::malformed, entry.text);
    server.tell_community(BotPath::game_log,
                          fmt::format("[LOGGING ERROR] Failed to write log for {}: {}", session.ip, entry.error));
}

// Only this connection ends: a browser sends such lines too, and whoever else comes from its address has done nothing.
void note_malformed(GameServer& server, Session& session, std::string_view line, Moment now) {
    if (server.budgets.bad_lines.spend(session.ip, now.tick) == 0ms) write_down_malformed(server, session, line, now);
    if (++session.bad_lines >= MOST_BAD_LINES) Outbox::close(session, "too many malformed lines");
}

void handle_packet(const Visit& visit, std::size_t length, Work& work) {
    if (!guarded("[PACKET][ERR]", [&] { dispatch(visit, length, work); })) {
        Outbox::close(visit.session, "its packet could not be handled");
    }
}

void drop(GameServer& server, Session& session, std::size_t length, std::string_view fault, Moment now) {
    if (server.budgets.bad_lines.spend(session.ip, now.tick) == 0ms) {
        log_line("[PACKET][DROP] {} {}: {} in a line of {} bytes", session.peer, session.player, fault, length);
    }
    server.outbox.send(session, json::object{{"type", "error"}, {"message", fmt::format("the packet {}", fault)}});
}

} // namespace

bool Reception::admits(const std::string& ip, Tick now) {
    if (server_.bans.banned(ip)) {
        if (server_.budgets.ban_notices.spend(ip, now) == 0ms) {
            server_.tell_community(BotPath::game_log, fmt::format("[BAN] Rejected connection from banned IP: {}", ip));
        }
        return false;
    }
    return true;
}

Reception::HandshakeId Reception::begins_handshake(const std::string& ip, std::function<void()> close) {
    const auto is_neighbour = [&](const Handshake& other) { return other.close && other.ip == ip; };
    if (std::ranges::count_if(in_handshake_, is_neighbour) >= MOST_STRANGERS && !is_this_machine(ip)) {
        std::exchange(std::ranges::find_if(in_handshake_, is_neighbour)->close, {})();
    }
    return in_handshake_.insert(in_handshake_.end(), {ip, std::move(close)});
}

// Whoever is in the midst of a login, a registration or a download goes last.
void Reception::make_room(const std::string& ip) {
    std::ptrdiff_t strangers = 0;
    Session* oldest = nullptr;
    server_.sessions.each([&](Session& session) {
        if (session.logged_in() || session.closing || session.ip != ip) return;
        ++strangers;
        if (!oldest || (oldest->on_hold && !session.on_hold)) oldest = &session;
    });
    if (strangers < MOST_STRANGERS || is_this_machine(ip)) return;
    Outbox::close(*oldest, "it makes room for the next one from its address");
}

SessionId Reception::connected(std::unique_ptr<Channel> channel, std::string ip, std::string peer, Moment now) {
    if (!admits(ip, now.tick)) return {};
    make_room(ip);
    Session& session = server_.sessions.open(std::move(channel), std::move(ip), std::move(peer), now);
    session.is_noted = server_.budgets.comings.spend(session.ip, now.tick) == 0ms;
    if (session.is_noted) {
        server_.tell_community(BotPath::game_log, fmt::format("[CONNECT] Client connected: {}", session.peer));
    } else {
        ++unnoted_[session.ip];
    }
    server_.outbox.send(session, server_.world_clock.packet(now));
    server_.outbox.send(session, server_.weather.packet(now));
    if (!server_.residents.empty()) server_.outbox.send(session, server_.residents.snapshot());
    return session.id;
}

void Reception::received(SessionId id, std::string_view line, Moment now, bool complete) {
    Session* session = server_.sessions.find(id);
    if (!session || session->is_leaving()) return;
    session->last_heard = now.tick;
    session->allowance.spend(COST_OF_A_LINE + line.size());
    Work work(server_, id);
    if (is_too_long(line)) return drop(server_, *session, line.size(), "is too long", now);

    DecodedLine decoded =
        decode_line(line, BadBytes::drop, session->logged_in() ? MOST_PAIRS : MOST_PAIRS_OF_A_STRANGER);
    switch (decoded.kind) {
        case DecodedLine::Kind::blank:
            break;
        case DecodedLine::Kind::malformed:
            if (!complete) break;
            note_malformed(server_, *session, line, now);
            break;
        case DecodedLine::Kind::too_wide:
            drop(server_, *session, line.size(), "has too many keys in a table", now);
            break;
        case DecodedLine::Kind::not_an_object:
            Outbox::close(*session, decoded.error);
            break;
        case DecodedLine::Kind::packet:
            handle_packet({server_, *session, decoded.packet, now}, line.size(), work);
            break;
    }
}

void Reception::refuse(SessionId id, std::string_view reason) {
    if (Session* session = server_.sessions.find(id)) Outbox::close(*session, reason);
}

std::size_t Reception::longest_line(SessionId id) const {
    const Session* session = server_.sessions.find(id);
    if (!session || !session->logged_in()) return LONGEST_LINE_OF_A_STRANGER;
    return static_cast<std::size_t>(std::max<std::int64_t>(65'536, server_.settings.reader_limit));
}

bool Reception::may_speak(SessionId id) {
    Session* session = server_.sessions.find(id);
    return !session || (!session->on_hold && !session->allowance.is_spent() && !server_.outbox.holds_reader(*session));
}

void Reception::refill_allowances() {
    std::vector<SessionId> paused;
    server_.sessions.each([&](const Session& session) {
        if (session.allowance.is_spent() && !session.closing) paused.push_back(session.id);
    });
    server_.sessions.purses.refill();
    for (const SessionId id : paused) {
        const Session* session = server_.sessions.find(id);
        if (session && !session->allowance.is_spent()) session->channel->wake_reader();
    }
}

void Reception::disconnected(SessionId id, Moment now) { see_off(server_, id, now); }

void Reception::update(Moment now) {
    if (server_.world_clock.update(now.tick)) {
        server_.outbox.broadcast(server_.world_clock.packet(now), "", Audience::everybody);
    }
    update_weather(server_, now);
    server_.residents.update(server_.world_clock.is_night(), now);
    server_.save_changed(now.tick);
    send_awaited_lists(server_, now);
    refill_allowances();
    if (now.tick >= next_second_) {
        next_second_ = now.tick + std::chrono::seconds(1);
        server_.outbox.close_stuck(now.tick);
        server_.downloads.update(now.tick);
        guarded("[SERVER][RESOLVE][WATCHDOG][WARN]", [&] { watch_turns(server_, now.tick); });
        guarded("[SERVER][BATTLE][WATCHDOG][WARN]", [&] { watch_endings(server_, now); });
    }
    if (now.tick >= next_five_seconds_) {
        next_five_seconds_ = now.tick + std::chrono::seconds(5);
        server_.move_streams.forget_idle(now.tick);
        server_.files.retry();
        server_.world_file.update(server_.world_clock, server_.weather, now.tick);
        server_.quests.turn_day(now);
        update_auctions(server_, now);
    }
    log_comings(now.tick);
    log_network_figures(now.tick);
}

// Whoever comes again and again has one line a minute for it.
void Reception::log_comings(Tick now) {
    if (unnoted_.empty()) next_comings_ = now + 1min;
    if (now < next_comings_) return;
    for (const auto& [ip, count] : std::exchange(unnoted_, {})) {
        server_.tell_community(BotPath::game_log, fmt::format("[CONNECT] {} more connections from {}", count, ip));
    }
}

void Reception::log_network_figures(Tick now) {
    const std::chrono::seconds every(server_.settings.net_stats_interval_s);
    if (every.count() <= 0) return;
    if (next_figures_ == Tick{}) next_figures_ = started_ + every;
    if (now < next_figures_) return;
    next_figures_ = now + every;
    if (server_.sessions.size() == 0) return; // while nobody is there

    std::size_t longest = 0;
    server_.sessions.each([&](const Session& session) { longest = std::max(longest, session.out.size()); });
    const auto uptime =
        std::max<std::int64_t>(1, std::chrono::duration_cast<std::chrono::seconds>(now - started_).count());
    const Outbox::Stats& s = server_.outbox.stats;
    log_line(
        "[NET][STATS] uptime={}s writers={} sent={} ({:.1f}/s) drop_low={} mv_now={} mv_q={} mv_flush={} "
        "mv_superseded={} send_err={} max_buf={}",
        uptime, server_.sessions.logged_in(), s.sent, static_cast<double>(s.sent) / static_cast<double>(uptime),
        s.dropped_low, s.move_immediate, s.coalesced_queued, s.coalesced_flushed, s.coalesced_superseded, s.send_err,
        longest);
}

void Reception::meet_deadlines(Tick now) {
    server_.move_streams.flush(now);
    announce_turns(server_, now);
}

void Reception::flush(Tick now) {
    meet_deadlines(now);
    server_.outbox.flush(now);
}

} // namespace qm
