#include "server/game_server.h"

#include <algorithm>
#include <thread>

#include "base/assets.h"
#include "base/log.h"
#include "base/text.h"
#include "net/wire.h"
#include "server/dispatch.h"

namespace qm {
namespace {

// With the time that the writing takes, nobody loses more than his last second.
constexpr auto SAVE_EVERY = std::chrono::milliseconds(500);
constexpr auto PLACES_EVERY = std::chrono::milliseconds(300);
constexpr unsigned FILE_THREADS = 4;
// Of one address at the login form. Families and schools share one, but nobody needs this many.
constexpr std::ptrdiff_t MOST_STRANGERS = 100;

HairStyles find_hair(const fs::path& data) { return HairStyles(Assets(data).list("tiles/player/hair")); }

} // namespace

GameServer::GameServer(ServerSettings chosen, ServerFolders places, Loop loop, Moment now)
    : settings(std::move(chosen)),
      folders(std::move(places)),
      lock(folders.root),
      workers(std::thread::hardware_concurrency(), loop.post),
      file_workers(FILE_THREADS, loop.post),
      files(file_workers),
      bans(folders.root / "banned_ips.json", folders.malformed_log, files),
      accounts(folders.root / "users.json", files),
      store(folders.root, files, file_workers),
      outbox(sessions, players, settings, loop.wake),
      move_streams(sessions, players, outbox, settings, now.tick, loop.wake),
      staff(settings),
      hair(find_hair(folders.data)),
      maps(folders.data / "maps"),
      rules{hair, maps},
      updates(settings, folders.program, workers),
      world_clock(now.tick),
      weather(random, now),
      residents(folders.data / "npcs.json", maps, random, now),
      started_(now.tick) {
    log_line("[INIT] {} accounts, characters in {}", accounts.size(), (folders.root / "players").string());
    const std::string map_folder = (folders.data / "maps").string();
    if (const std::size_t count = maps.count(now.tick); count > 0) {
        log_line("[INIT] {} maps in {}", count, map_folder);
    } else {
        log_line("[INIT][WARN] There are no maps in {}: each counts as 50 by 50 tiles.", map_folder);
    }
}

GameServer::~GameServer() = default;

bool GameServer::admits(std::string_view ip) {
    if (bans.banned(ip)) {
        tell_community(fmt::format("[BAN] Rejected connection from banned IP: {}", ip));
        return false;
    }
    std::ptrdiff_t strangers = 0;
    sessions.each([&](const Session& session) { strangers += !session.logged_in() && session.ip == ip; });
    if (strangers < MOST_STRANGERS || is_this_machine(ip)) return true;
    log_line("[CONNECT][WARN] {} has {} connections that are not logged in, and gets no more", ip, strangers);
    return false;
}

SessionId GameServer::connected(std::unique_ptr<Channel> channel, std::string ip, std::string peer, Moment now) {
    if (!admits(ip)) return {};
    Session& session = sessions.open(std::move(channel), std::move(ip), std::move(peer), now);
    tell_community(fmt::format("[CONNECT] Client connected: {}", session.peer));
    outbox.send(session, world_clock.packet(now));
    outbox.send(session, weather.packet(now));
    if (!residents.empty()) outbox.send(session, residents.snapshot());
    return session.id;
}

void GameServer::received(SessionId id, std::string_view line, Moment now, bool complete) {
    Session* session = sessions.find(id);
    if (!session || session->closing) return;
    session->last_heard = now.tick;
    session->allowance.spend(line.size());

    DecodedLine decoded = decode_line(line, BadBytes::drop);
    switch (decoded.kind) {
        case DecodedLine::Kind::blank:
            break;
        case DecodedLine::Kind::malformed:
            if (!complete) break;
            log_line("[ERROR] Malformed/undecodable packet from {}", session->peer);
            if (bans.malformed(session->ip, line, now)) Outbox::close(*session, "too many malformed lines");
            break;
        case DecodedLine::Kind::not_an_object:
            Outbox::close(*session, decoded.error);
            break;
        case DecodedLine::Kind::packet:
            if (!guarded("[PACKET][ERR]", [&] { dispatch({*this, *session, decoded.packet, now}); })) {
                Outbox::close(*session, "its packet could not be handled");
            }
            break;
    }
}

void GameServer::refuse(SessionId id, std::string_view reason) {
    if (Session* session = sessions.find(id)) Outbox::close(*session, reason);
}

bool GameServer::may_speak(SessionId id) {
    Session* session = sessions.find(id);
    return !session || (!session->on_hold && !session->allowance.is_spent() && !outbox.holds_reader(*session));
}

void GameServer::refill_allowances() {
    sessions.each([](Session& session) {
        const bool paused = session.allowance.is_spent();
        session.allowance.refill();
        if (paused && !session.allowance.is_spent() && !session.closing) session.channel->wake_reader();
    });
}

void GameServer::release(Session& session) {
    session.on_hold = false;
    session.channel->wake_reader();
}

void GameServer::disconnected(SessionId id, Moment now) {
    Session* session = sessions.find(id);
    if (!session) return;
    session->closing = true;
    tell_community(fmt::format("[DISCONNECT] Client disconnected: {}", session->peer));
    if (session->logged_in()) leave(*session, now);
    sessions.close(id);
}

void GameServer::leave(Session& session, Moment now) {
    const std::string name = session.player;
    leave_party(*this, name);
    if (PlayerRecord* player = players.find(name)) {
        accrue_time_played(*player, now);
        save(*player, now);
        store.save(*player, now.tick);
        players.remove(name);
    }
    outbox.broadcast(json::object{{"type", "player_left"}, {"player_id", name}}, name);
    tell_community(fmt::format("🟢 **{}** has logged out of the game.", name));
}

void GameServer::save(PlayerRecord& player, Moment now) { tidy_record(player, rules, now); }

void GameServer::save_changed(Tick now) {
    for (const auto& player : players.all()) {
        if (player->changes() == player->saved_changes) continue;
        if (player->revision() == player->saved_revision) {
            store.save_place(*player);
        } else if (now - player->saved_at >= SAVE_EVERY) {
            store.save(*player, now);
        }
    }
    if (now < next_places_) return;
    next_places_ = now + PLACES_EVERY;
    store.write_places();
}

void GameServer::change_player(const std::string& name, Moment now, std::function<void(PlayerRecord*)> change) {
    if (PlayerRecord* player = players.find(name)) return change(player);
    store.load(name, [this, name, now, change = std::move(change)](PlayerStore::Loaded loaded) {
        if (PlayerRecord* player = players.find(name)) return change(player); // came online meanwhile
        if (loaded.kind != PlayerStore::Loaded::Kind::found) return change(nullptr);
        PlayerRecord record = complete_record(name, std::move(loaded.fields), rules, now);
        const std::uint64_t before = record.changes();
        change(&record);
        if (record.changes() == before) return;
        save(record, now);
        store.save(record, now.tick);
    });
}

void GameServer::update(Moment now) {
    if (world_clock.update(now.tick)) outbox.broadcast(world_clock.packet(now), "", Audience::everybody);
    update_weather(*this, now);
    residents.update(*this, now);
    save_changed(now.tick);
    refill_allowances();
    if (now.tick >= next_second_) {
        next_second_ = now.tick + std::chrono::seconds(1);
        outbox.close_stuck(now.tick);
    }
    if (now.tick >= next_five_seconds_) {
        next_five_seconds_ = now.tick + std::chrono::seconds(5);
        move_streams.forget_idle(now.tick);
        files.retry();
    }
    log_network_figures(now.tick);
}

void GameServer::log_network_figures(Tick now) {
    const std::chrono::seconds every(settings.net_stats_interval_s);
    if (every.count() <= 0) return;
    if (next_figures_ == Tick{}) next_figures_ = started_ + every;
    if (now < next_figures_) return;
    next_figures_ = now + every;

    std::size_t longest = 0;
    sessions.each([&](const Session& session) { longest = std::max(longest, session.out.size()); });
    const auto uptime =
        std::max<std::int64_t>(1, std::chrono::duration_cast<std::chrono::seconds>(now - started_).count());
    const Outbox::Stats& s = outbox.stats;
    log_line(
        "[NET][STATS] uptime={}s writers={} sent={} ({:.1f}/s) drop_low={} mv_now={} mv_q={} mv_flush={} "
        "mv_superseded={} send_err={} max_buf={}",
        uptime, sessions.logged_in(), s.sent, static_cast<double>(s.sent) / static_cast<double>(uptime), s.dropped_low,
        s.move_immediate, s.coalesced_queued, s.coalesced_flushed, s.coalesced_superseded, s.send_err, longest);
}

void GameServer::flush(Tick now) {
    move_streams.flush(now);
    outbox.flush(now);
}

bool GameServer::shut_down(Moment now) {
    for (const auto& player : players.all()) {
        accrue_time_played(*player, now);
        save(*player, now);
        store.save(*player, now.tick);
    }
    const std::size_t failures = files.finish();
    if (failures > 0) {
        log_line("[STOP][ERR] {} files could not be written", failures);
    } else {
        log_line("[STOP] Everybody is saved; {} were online.", players.all().size());
    }
    return failures == 0;
}

void GameServer::describe_map(const PlayerRecord& player) {
    send_door_states(*this, player);
    residents.introduce(*this, player);
}

void GameServer::look_for_hair() { hair = find_hair(folders.data); }

// People's own words are among it, and must not pass for lines of the server.
void GameServer::tell_community(std::string_view text) { log_line("{}", escape_control(text)); }

} // namespace qm
