#include "server/handlers/lists.h"

#include <algorithm>
#include <utility>

#include "server/handlers/request.h"
#include "server/realm/public_record.h"
#include "wire/wire.h"

namespace qm {
namespace {

constexpr std::size_t BRIEF_ENTRY = 600; // none is longer
constexpr std::string_view END = "]}\n";

// Whether the asker is told how this one looks. The login form shows only the town.
bool shows_looks(const Session& asker, const PlayerRecord& player) {
    return asker.logged_in() || shows_in_login_form(player.map_key());
}

// A client drops a line that is too long, and would know nobody. So each player is told in full only while there is
// room left to name all after him.
std::string player_list(const GameServer& server, const Session& asker, bool with_looks) {
    std::string line = R"({"type":"player_list","players":[)";
    const auto fits = [&](std::size_t more) { return line.size() + more + END.size() < MAX_LINE_BYTES; };
    std::size_t to_come = server.players.all().size();
    for (const auto& player : server.players.all()) {
        --to_come;
        if (player->name() == asker.player) continue;
        const bool in_full = with_looks && shows_looks(asker, *player);
        std::string entry = in_full ? listed_entry(*player, server.staff) : brief_entry(*player);
        if (!fits(entry.size() + to_come * BRIEF_ENTRY)) entry = brief_entry(*player);
        if (!fits(entry.size())) break;
        if (line.back() != '[') line += ',';
        line += entry;
    }
    return line += END;
}

// Sends what the client's turn has come for, and a brief list of the players in place of one that isn't due.
void send_due(GameServer& server, Session& session, AwaitedLists& awaited, Moment now) {
    Budgets& budgets = server.budgets;
    const std::string& asker = session.logged_in() ? session.player : session.ip;
    const auto is_due = [&](bool& list, std::string_view matter) {
        if (!list || budgets.whole_lists.spend(asker, session.ip, now.tick, matter) > 0ms) return false;
        list = false;
        return true;
    };
    const auto brief_is_due = [&] {
        const auto wait = session.logged_in() ? budgets.brief_lists.spend(asker, session.ip, now.tick)
                                              : budgets.form_lists.spend(session.ip, now.tick);
        return wait == 0ms;
    };
    const bool in_full = is_due(awaited.looks, session.logged_in() ? "looks" : "form");
    if (in_full || (awaited.players && brief_is_due())) {
        awaited.players = false;
        server.outbox.send(session, player_list(server, session, in_full));
    }
    if (is_due(awaited.auctions, "auctions")) server.outbox.send(session, server.auctions.snapshot());
    if (is_due(awaited.best, "best")) {
        const PlayerRecord* player = server.players.find(session.player);
        if (player) server.outbox.send(session, server.top_lists.answer(server.players, *player, now));
    }
}

AwaitedLists& awaited_by(const Session& session, GameServer& server) {
    std::vector<AwaitedLists>& all = server.awaited_lists;
    const auto known = std::ranges::find(all, session.id, &AwaitedLists::client);
    return known == all.end() ? all.emplace_back(AwaitedLists{session.id}) : *known;
}

} // namespace

void handle_player_list(const Visit& visit) {
    AwaitedLists& awaited = awaited_by(visit.session, visit.server);
    awaited.players = true;
    if (!bool_or(visit.packet, "brief", false)) awaited.looks = true;
    send_awaited_lists(visit.server, visit.now);
}

void handle_auction_snapshot(const Request& request) {
    std::vector<SessionId>& viewers = request.server.auctions.viewers;
    if (std::ranges::count(viewers, request.session.id) == 0) viewers.push_back(request.session.id);
    awaited_by(request.session, request.server).auctions = true;
    send_awaited_lists(request.server, request.now);
}

void handle_leaderboard_request(const Request& request) {
    awaited_by(request.session, request.server).best = true;
    send_awaited_lists(request.server, request.now);
}

void send_awaited_lists(GameServer& server, Moment now) {
    for (AwaitedLists& awaited : server.awaited_lists) {
        Session* session = server.sessions.find(awaited.client);
        if (session)
            send_due(server, *session, awaited, now);
        else
            awaited = {};
    }
    std::erase_if(server.awaited_lists, [](const AwaitedLists& awaited) { return !awaited.any(); });
}

} // namespace qm
