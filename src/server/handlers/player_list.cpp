#include "server/handlers/player_list.h"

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

// Whoever plays has heard of everybody when he or they came, and of all that has changed since. The login form hears
// nothing, and sees only the town. A client drops a line that is too long, and would know nobody: so a player is told
// in full only while there is room left to name all after him.
std::string player_list(const GameServer& server, std::string_view asker) {
    std::string line = R"({"type":"player_list","players":[)";
    const auto fits = [&](std::size_t more) { return line.size() + more + END.size() < MAX_LINE_BYTES; };
    std::size_t to_come = server.players.all().size();
    for (const auto& player : server.players.all()) {
        --to_come;
        if (player->name() == asker) continue;
        const bool is_seen = asker.empty() && shows_in_login_form(player->map_key());
        std::string entry = is_seen ? listed_entry(*player, server.staff) : brief_entry(*player);
        if (!fits(entry.size() + to_come * BRIEF_ENTRY)) entry = brief_entry(*player);
        if (!fits(entry.size())) break;
        if (line.back() != '[') line += ',';
        line += entry;
    }
    return line += END;
}

void send_when_due(GameServer& server, Session& session, Tick now) {
    if (!session.awaits_list || now < session.next_list) return;
    session.awaits_list = false;
    session.next_list = now + (session.logged_in() ? PLAYERS_LIST_EVERY : FORMS_LIST_EVERY);
    server.outbox.send(session, player_list(server, session.player));
}

} // namespace

void handle_player_list(const Visit& visit) {
    visit.session.awaits_list = true;
    send_when_due(visit.server, visit.session, visit.now.tick);
}

void send_awaited_player_lists(GameServer& server, Tick now) {
    server.sessions.each([&](Session& session) { send_when_due(server, session, now); });
}

} // namespace qm
