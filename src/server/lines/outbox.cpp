#include "server/lines/outbox.h"

#include <algorithm>
#include <array>

#include "base/log.h"
#include "server/common/map_names.h"

namespace qm {
namespace {

constexpr auto LOW_PRIORITY =
    std::to_array<std::string_view>({"npc_state", "prof_anim", "prof_fall", "prof_lock", "battle_log", "prof_spark",
                                     "prof_cooldown", "weather_state", "world_time_update"});

// Gathered connections are written together, so that their times needn't each be waited for.
constexpr auto GATHER_STEP = std::chrono::milliseconds(4);
// A queue that was once long gives its memory back.
constexpr std::size_t KEPT_CAPACITY = 32 * 1024;
// A TLS record is full from here on: nothing is gained by waiting for more.
constexpr std::size_t FULL_RECORD = 16 * 1024;

// Whoever says something pays for each who hears it, up to as many as a host's line at home carries. Where more play,
// it is a wider one.
constexpr std::size_t MOST_PAID_FOR = 30;

constexpr std::string_view SENT_AWAY = "it was sent away";

bool due(const OutgoingQueue& queue, Tick now) {
    return now - queue.last_write >= Outbox::GATHER || queue.size() >= FULL_RECORD;
}

} // namespace

bool shows_in_login_form(std::string_view map_key) {
    static const std::string in_winter = STARTING_TOWN.winter_variant().text();
    return map_key == STARTING_TOWN.text() || map_key == in_winter;
}

EncodedPacket::EncodedPacket(json::object packet) {
    const std::string type = text_or(packet, "type", "");
    low_priority = std::find(LOW_PRIORITY.begin(), LOW_PRIORITY.end(), type) != LOW_PRIORITY.end();
    append_json(line, json::value(std::move(packet)));
    line += '\n';
}

Outbox::Outbox(Sessions& sessions, PlayerTable& players, const ServerSettings& settings, std::function<void(Tick)> wake)
    : sessions_(sessions), players_(players), settings_(settings), wake_(std::move(wake)) {}

std::size_t Outbox::short_mark() const {
    return settings_.write_buffer_low > 0 ? static_cast<std::size_t>(settings_.write_buffer_low) : 65'536;
}

void Outbox::count(std::string_view line, std::size_t listeners) {
    stats.said += line.size() * std::min(listeners, MOST_PAID_FOR);
}

bool Outbox::send(Session& session, std::string_view line, bool low_priority) {
    count(line, 1);
    return queue(session, line, low_priority);
}

bool Outbox::queue(Session& session, std::string_view line, bool low_priority) {
    OutgoingQueue& queue = session.out;
    if (session.is_leaving()) {
        ++stats.send_err;
        return false;
    }
    const std::size_t waiting = queue.size();
    const auto drop_from = static_cast<std::size_t>(settings_.drop_low_buffer_threshold);
    if (low_priority && drop_from > 0 && waiting >= drop_from) {
        ++stats.dropped_low;
        return true;
    }
    if (waiting + line.size() > MAX_WAITING) {
        ++stats.send_err;
        close(session, "too much waits to be read by it");
        return false;
    }
    queue.bytes.append(line);
    ++stats.sent;
    if (!queue.full) list(session);
    return true;
}

void Outbox::list(Session& session) {
    if (session.out.listed) return;
    session.out.listed = true;
    if (fresh_.empty()) wake_(Tick{});
    fresh_.push_back(session.id);
}

bool Outbox::send_to(std::string_view player, const EncodedPacket& packet) {
    Session* session = sessions_.of_player(player);
    return session && send(*session, packet);
}

void Outbox::send_to_many(const std::vector<std::string>& players, const EncodedPacket& packet) {
    std::vector<SessionId> reached;
    for (const std::string& player : players) {
        Session* session = sessions_.of_player(player);
        if (!session || std::find(reached.begin(), reached.end(), session->id) != reached.end()) continue;
        reached.push_back(session->id);
        queue(*session, packet);
    }
    count(packet.line, reached.size());
}

void Outbox::send_to_all(std::vector<SessionId>& listeners, const EncodedPacket& packet) {
    std::erase_if(listeners, [&](SessionId id) {
        Session* session = sessions_.find(id);
        return !session || !queue(*session, packet);
    });
    count(packet.line, listeners.size());
}

void Outbox::broadcast(const EncodedPacket& packet, std::string_view except, Audience audience) {
    std::size_t listeners = 0;
    sessions_.each([&](Session& session) {
        if (session.closing || (session.logged_in() ? session.player == except : audience == Audience::players)) return;
        listeners += queue(session, packet);
    });
    count(packet.line, listeners);
}

void Outbox::broadcast_beyond(const std::vector<std::string>& insiders, const EncodedPacket& packet) {
    std::vector<SessionId> told;
    for (const std::string& player : insiders) {
        if (const Session* session = sessions_.of_player(player)) told.push_back(session->id);
    }
    std::size_t listeners = 0;
    sessions_.each([&](Session& session) {
        if (session.closing || !session.logged_in()) return;
        if (std::find(told.begin(), told.end(), session.id) == told.end()) listeners += queue(session, packet);
    });
    count(packet.line, listeners);
}

void Outbox::broadcast_to_map(std::string_view map, const EncodedPacket& packet, std::string_view except) {
    const std::string key = map_key(map);
    std::size_t listeners = 0;
    for (const PlayerRecord* player : players_.on_map(key)) {
        Session* session = player->name() == except ? nullptr : sessions_.find(player->session);
        if (session && !session->closing) listeners += queue(*session, packet);
    }
    if (shows_in_login_form(key) && sessions_.size() > sessions_.logged_in()) {
        sessions_.each([&](Session& session) {
            if (!session.logged_in() && !session.closing) listeners += queue(session, packet);
        });
    }
    count(packet.line, listeners);
}

void Outbox::when_short(Session& session, std::function<void()> more) {
    session.out.when_short.push_back(std::move(more));
    if (!session.out.full) list(session);
}

bool Outbox::holds_reader(Session& session) const {
    OutgoingQueue& queue = session.out;
    if (queue.size() <= short_mark()) {
        queue.holds_reader = false;
    } else if (static_cast<std::int64_t>(queue.size()) > settings_.drain_threshold) {
        queue.holds_reader = true;
    }
    return queue.holds_reader;
}

bool Outbox::is_behind(Session& session) const {
    std::int64_t& on_line = session.out.on_line;
    // Asking takes time, and mostly too little has been written since the last time. What was empty then takes one
    // portion more.
    if (on_line > PORTION) {
        on_line = session.channel->waiting();
        if (on_line == 0) on_line = -PORTION;
    }
    return on_line > PORTION;
}

void Outbox::write(Session& session, Tick now) {
    OutgoingQueue& queue = session.out;
    if (session.closing) return;
    if (!queue.full) queue.last_progress = now; // all that came before has been taken
    if (queue.size() > 0) {
        const std::size_t taken = session.channel->write(std::string_view(queue.bytes).substr(queue.written));
        queue.written += taken;
        queue.on_line += static_cast<std::int64_t>(taken);
        queue.full = queue.size() > 0;
        queue.last_write = now;
        if (taken > 0) queue.last_progress = now;
    }
    if (!queue.full && queue.close_by) return close(session, SENT_AWAY);
    if (!queue.full) {
        queue.bytes.clear();
        queue.written = 0;
        if (queue.bytes.capacity() > KEPT_CAPACITY) queue.bytes.shrink_to_fit();
    } else if (queue.written > queue.bytes.size() / 2) {
        queue.bytes.erase(0, queue.written);
        queue.written = 0;
    }

    if (queue.holds_reader && !holds_reader(session)) session.channel->wake_reader();
    if (queue.size() <= short_mark()) {
        for (const auto& more : std::exchange(queue.when_short, {})) more();
    }
}

void Outbox::flush(Tick now) {
    const auto write_due = [&](const std::vector<SessionId>& listed) {
        for (const SessionId id : listed) {
            Session* session = sessions_.find(id);
            if (!session) continue;
            if (!due(session->out, now)) {
                gathering_.push_back(id);
                continue;
            }
            session->out.listed = false;
            write(*session, now);
        }
    };
    if (gathering_.empty()) next_gathered_ = now + GATHER_STEP;
    write_due(std::exchange(fresh_, {}));
    if (gathering_.empty()) return;
    if (now < next_gathered_) return wake_(next_gathered_);
    write_due(std::exchange(gathering_, {}));
    next_gathered_ = now + GATHER_STEP;
    if (!gathering_.empty()) wake_(next_gathered_);
}

void Outbox::writable(SessionId id, Tick now) {
    if (Session* session = sessions_.find(id)) write(*session, now);
}

void Outbox::close_stuck(Tick now) {
    // When the machine itself has stood still, what they have sent meanwhile is yet to be read.
    const bool stood_still = now - std::exchange(last_look_, now) > MAX_HALT;
    sessions_.each([&](Session& session) {
        if (session.closing) return;
        if (stood_still) session.last_heard = session.out.last_progress = now;
        if (session.out.close_by && now >= *session.out.close_by) return close(session, SENT_AWAY);
        if (session.out.full && now - session.out.last_progress > MAX_STANDSTILL) {
            return close(session, "it reads nothing");
        }
        // While its own packets wait here, it can't be blamed for silence.
        if (session.out.holds_reader || session.on_hold || session.allowance.is_spent()) session.last_heard = now;
        const auto silence = now - session.last_heard;
        if (session.logged_in() ? session.has_pinged && silence > MAX_SILENCE : silence > MAX_SILENCE_OF_STRANGERS) {
            close(session, "it fell silent");
        }
    });
}

void Outbox::close_after(Session& session, const EncodedPacket& last, Tick now) {
    if (send(session, last)) session.out.close_by = now + MAX_FAREWELL;
}

void Outbox::close(Session& session, std::string_view reason) {
    if (session.closing) return;
    session.closing = true;
    if (session.is_noted || session.logged_in()) {
        log_line("[NET][CLOSE] {} {}: {}", session.peer, session.player, reason);
    }
    session.out.bytes = {};
    session.out.written = 0;
    session.out.when_short.clear();
    session.channel->close();
}

} // namespace qm
