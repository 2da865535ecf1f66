#include "server/handlers/player_list.h"

#include "server/game/work.h"
#include "server/handlers/request.h"
#include "server/realm/public_record.h"
#include "wire/wire.h"

namespace qm {
namespace {

// Players ask when they come to another map, where they must see at once who is there; the login form asks all the
// time.
constexpr auto PLAYERS_LIST_EVERY = std::chrono::milliseconds(100), FORMS_LIST_EVERY = std::chrono::milliseconds(500);
constexpr std::size_t BRIEF_ENTRY = 600; // none is longer
constexpr std::string_view END = "]}\n";

// Whether the asker is told how this one looks. The login form shows only the town.
bool shows_looks(const Session& asker, const PlayerRecord& player) {
    return asker.wants_looks && (asker.logged_in() || shows_in_login_form(player.map_key()));
}

// A client drops a line that is too long, and would know nobody. So each player is told in full only while there is
// room left to name all after him.
std::string player_list(const GameServer& server, const Session& asker) {
    std::string line = R"({"type":"player_list","players":[)";
    const auto fits = [&](std::size_t more) { return line.size() + more + END.size() < MAX_LINE_BYTES; };
    std::size_t to_come = server.players.all().size();
    for (const auto& player : server.players.all()) {
        --to_come;
        if (player->name() == asker.player) continue;
        std::string entry = shows_looks(asker, *player) ? listed_entry(*player, server.staff) : brief_entry(*player);
        if (!fits(entry.size() + to_come * BRIEF_ENTRY)) entry = brief_entry(*player);
        if (!fits(entry.size())) break;
        if (line.back() != '[') line += ',';
        line += entry;
    }
    return line += END;
}

void send_when_due(GameServer& server, Session& session, Tick now) {
    if (!session.awaits_list || now < session.next_list) return;
    if (!session.logged_in() && server.budgets.form_lists.spend(session.ip, now) > 0ms) return; // a little later
    session.awaits_list = false;
    session.next_list = now + (session.logged_in() ? PLAYERS_LIST_EVERY : FORMS_LIST_EVERY);
    server.outbox.send(session, player_list(server, session));
    session.wants_looks = false;
}

} // namespace

void handle_player_list(const Visit& visit) {
    visit.session.awaits_list = true;
    if (!bool_or(visit.packet, "brief", false)) visit.session.wants_looks = true;
    send_when_due(visit.server, visit.session, visit.now.tick);
}

void send_awaited_player_lists(GameServer& server, Tick now) {
    server.sessions.each([&](Session& session) {
        if (!session.awaits_list) return;
        Work work(server, session.id);
        work.pays_one_byte_in(Work::OF_A_LIST);
        send_when_due(server, session, now);
    });
}

} // namespace qm
