#include "server/handlers/login.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "server/common/map_names.h"
#include "server/handlers/fight/endings.h"
#include "server/handlers/link_reminder.h"
#include "server/handlers/login_form.h"
#include "server/handlers/parties.h"
#include "server/handlers/placing.h"
#include "server/realm/public_record.h"
#include "server/store/login_key.h"
#include "server/store/updates.h"

namespace qm {
namespace {

// In bytes that he might have said. Whoever only knocks does so once a second before long.
constexpr std::size_t COST_OF_A_REFUSAL = 100'000;

struct PasswordCheck {
    bool matches = false;
    std::optional<PasswordHash> renewed; // for an entry that was in clear
};

PasswordCheck check_password(const std::string& password, const Accounts::Entry& entry, std::int64_t rounds) {
    if (const auto* hash = std::get_if<PasswordHash>(&entry)) return {password_matches(password, *hash), {}};
    const auto* clear = std::get_if<std::string>(&entry);
    if (!clear || *clear != password) return {};
    return {true, hash_password(password, rounds)};
}

// Tells the newcomer of everybody who is there. What would be too much at once follows while his queue drains, made
// from the records as they are by then; who has gone meanwhile is left out.
void introduce(GameServer& server, SessionId id, std::shared_ptr<std::vector<std::string>> names) {
    constexpr std::size_t AT_ONCE = 64 * 1024;
    Session* session = server.sessions.find(id);
    if (!session) return;
    while (!names->empty() && session->out.size() < AT_ONCE) {
        if (const PlayerRecord* other = server.players.find(names->back())) {
            server.outbox.send(*session, joined_line(*other, server.staff));
        }
        names->pop_back();
    }
    if (!names->empty()) {
        server.outbox.when_short(*session, [&server, id, names] { introduce(server, id, names); });
    }
}

// Whatever has brought him there, only whom the staff has jailed stays in the jail.
void free_from_jail(GameServer& server, PlayerRecord& player, Moment now) {
    if (!is_jail(player.map()) || player.flag("jailed")) return;
    server.players.go_to_map(player, START_MAP, TOWN_SQUARE.x, TOWN_SQUARE.y);
    server.put_in_order(player, now);
}

void enter_game(GameServer& server, Session& session, PlayerRecord loaded, Moment now) {
    const std::string name = loaded.name();
    loaded.set("_last_seen_ts", now.seconds());
    loaded.played_until = now.tick;
    if (loaded.flag("in_combat")) {
        loaded.set("in_combat", false);
        log_line("[LOGIN][RESET] cleared stale in_combat for '{}'", name);
    }
    // What he has been given beyond his level, class and gear. Of the rest, all know it by themselves.
    const Maxima full = maxima_of(loaded);
    for (const char* key : {"max_hp", "max_mp"}) loaded.erase(key);
    if (full != maxima_of(loaded)) {
        loaded.set("max_hp", full.hp);
        loaded.set("max_mp", full.mp);
    }
    for (const char* power : {"invis", "godmode"}) {
        if (loaded.flag(power) && !server.staff.is_staff(name)) loaded.set(power, false);
    }
    server.sheets.refresh_sprite_rev(loaded);
    loaded.session = session.id;

    auto others = std::make_shared<std::vector<std::string>>();
    for (const auto& other : server.players.all()) others->push_back(other->name());
    std::reverse(others->begin(), others->end()); // taken from the end

    PlayerRecord& player = server.players.add(std::move(loaded));
    free_from_jail(server, player, now);
    server.node_cooldowns.recall(player.find("prof_cooldowns")->as_object(), {name, session.ip}, now);
    server.moves.start_login(name);
    server.quests.turn_day(now);

    json::object character = with_staff_identity(player, server.staff);
    character["map_epoch"] = server.moves.epoch(name);
    json::object data{{"player_id", name},
                      {"player", std::move(character)},
                      {"quests", *player.fields().if_contains("quests")},
                      {"quest_defs", server.quests.defs_by_id()},
                      {"daily_quest_ids", json::value_from(server.quests.daily_ids())},
                      {"npcs", server.residents.states()},
                      {"login_key", new_login_key(server.accounts.find(name).entry)}};
    answer(server, session, "login_result", true, std::move(data));
    server.outbox.send(session, server.weather.packet(now));
    const json::value* encounters = player.find("encounters_enabled");
    server.outbox.send(session,
                       json::object{{"type", "encounter_state"}, {"enabled", !encounters || as_bool(*encounters)}});
    remind_of_link(server, player, now);
    server.doors.describe(player);

    const PlayerQuestState quests = quest_state_of(player, now);
    log_line("[LOGIN] User '{}' from {}, {} online; quests active={} completed={} defs={} daily={}", name, session.peer,
             server.players.all().size(), quests.active.size(), quests.completed.size(), server.quests.defs().size(),
             server.quests.daily_ids().size());
    introduce(server, session.id, others);
    server.outbox.broadcast({joined_line(player, server.staff), false}, name);
    player.told();
    server.tell_community(BotPath::playertransition, fmt::format("🟢 **{}** has logged in to the game.", name));
}

void leave_game(GameServer& server, const std::string& name, Moment now) {
    leave_fight(server, name, now);
    leave_party(server, name);
    if (PlayerRecord* player = server.players.find(name)) {
        server.put_away(*player, now);
        server.players.remove(name);
    }
    server.outbox.broadcast(json::object{{"type", "player_left"}, {"player_id", name}}, name);
    server.tell_community(BotPath::playertransition, fmt::format("🟢 **{}** has logged out of the game.", name));
}

// Whoever was cut off comes back before the server can be sure that his line is dead. By then it has missed some pings,
// or has never heard one, when he was cut off in the moment of his login.
bool seems_cut(const Session& session, Moment now) {
    return now.tick - session.last_heard >= (session.has_pinged ? 8s : 20s);
}

// One try to log in, on its way through the workers. The connection may be gone by each of its steps.
struct Attempt {
    GameServer& server;
    SessionId id;
    std::string ip;
    std::string name; // as registered
    std::string version;
    Moment now;
    std::string guesser = {}; // what his guesses are counted by

    void refuse(const std::string& reason, json::object details = {}) const {
        Session* session = server.sessions.find(id);
        if (!session) return;
        session->allowance.spend_alone(COST_OF_A_REFUSAL);
        if (session->is_noted) log_line("[LOGIN][REJECT] {} '{}': {}", session->peer, escape_control(name), reason);
        details["reason"] = reason;
        answer(server, *session, "login_result", false, std::move(details));
        server.release(*session);
    }

    void password_checked(PasswordCheck check) const {
        if (!check.matches) return refuse("Invalid username/password");
        if (check.renewed) server.accounts.put(name, std::move(*check.renewed));
        const std::string& required = server.updates.required_version();
        if (version.empty() || version_older(version, required)) {
            return refuse("Client out of date. Click Repatch and patch to version " + required + ".",
                          {{"required_version", required}});
        }
        // Not before: who only has the server check passwords costs as much as one who guesses them.
        server.budgets.guesses.give_back(guesser);
        load();
    }

    void load() const {
        if (Session* older = server.sessions.of_player(name)) {
            if (!seems_cut(*older, now)) return refuse("This account is already logged in from another client.");
            Outbox::close(*older, "its player comes back on another line");
        }
        clean_up_ghost();
        server.store.load(name, [attempt = *this](PlayerStore::Loaded loaded) { attempt.enter(std::move(loaded)); });
    }

    void enter(PlayerStore::Loaded loaded) const {
        Session* session = server.sessions.find(id);
        if (!session || session->closing) return;
        // Somebody else came first; or he is leaving, and what was loaded is not his newest state.
        if (server.players.find(name)) return load();

        std::optional<PlayerRecord> record;
        if (loaded.kind != PlayerStore::Loaded::Kind::unreadable) {
            guarded("[LOGIN][ERR]",
                    [&] { record = complete_record(name, std::move(loaded.fields), server.rules, now); });
        }
        if (!record) return refuse("Server error loading profile");
        if (const auto wait = server.budgets.logins.spend(name, ip, now.tick); wait > 0ms) {
            return refuse("You have logged in too often. " + try_later(wait));
        }
        if (!server.sessions.log_in(*session, name)) return load();
        server.passwords.let_in(ip);
        enter_game(server, *session, std::move(*record), now);
        server.release(*session);
    }

    // His older connection is closing but not cleaned up yet: that comes first, so that his character is saved.
    void clean_up_ghost() const {
        if (const PlayerRecord* ghost = server.players.find(name)) see_off(server, ghost->session, now);
    }
};

} // namespace

void handle_login(const Visit& visit) {
    GameServer& server = visit.server;
    const std::string password = credential(visit.packet, "password");
    Attempt attempt{
        server,   visit.session.id, visit.session.ip, user_name(visit.packet), credential(visit.packet, "version"),
        visit.now};
    if (visit.session.logged_in()) return attempt.refuse("This connection is already logged in.");
    if (attempt.name.empty() || password.empty()) return attempt.refuse("Username and password are required.");

    using Kind = Accounts::Match::Kind;
    const Accounts::Match account = server.accounts.find(attempt.name);
    if (account.kind == Kind::ambiguous) return attempt.refuse("Username case conflict. Use exact casing.");
    if (account.kind == Kind::unknown) return attempt.refuse("User not registered");

    attempt.name = account.name;
    // Whoever guesses holds up nobody elsewhere, and not even a neighbour who has played this account before.
    attempt.guesser = owner_of_login_key(credential(visit.packet, "login_key"), account.entry);
    if (attempt.guesser.empty()) attempt.guesser = attempt.ip + ' ' + attempt.name;
    Budget& guesses = server.budgets.guesses;
    if (const auto wait = guesses.spend(attempt.guesser, visit.now.tick); wait > 0ms) {
        return attempt.refuse("Too many wrong passwords for this name. " + try_later(wait));
    }
    visit.session.on_hold = true;
    server.passwords.add(
        visit.session, guesses.spent(attempt.guesser, visit.now.tick), visit.now.tick,
        [password, entry = account.entry, rounds = server.settings.password_rounds] {
            return check_password(password, entry, rounds);
        },
        [attempt](PasswordCheck check) { attempt.password_checked(std::move(check)); });
}

void see_off(GameServer& server, SessionId id, Moment now) {
    Session* session = server.sessions.find(id);
    if (!session) return;
    session->closing = true;
    server.passwords.forget(id);
    server.downloads.remove(id);
    if (session->is_noted || session->logged_in()) log_line("[DISCONNECT] Client disconnected: {}", session->peer);
    if (session->logged_in()) leave_game(server, session->player, now);
    server.sessions.close(id);
}

} // namespace qm
