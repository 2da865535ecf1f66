#include "server/handlers/lists.h"

#include <algorithm>

#include "server/handlers/request.h"
#include "server/realm/public_record.h"
#include "wire/wire.h"

namespace qm {
namespace {

using Kind = AwaitedList::Kind;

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

bool is_due(Budgets& budgets, const Session& asker, Kind kind, Tick now) {
    if (kind == Kind::players && !asker.logged_in()) return budgets.form_lists.spend(asker.ip, now) == 0ms;
    SharedBudget& budget = kind == Kind::players ? budgets.brief_lists : budgets.whole_lists;
    // Who plays doesn't wait for the login form, which asks all the time, nor for an open leaderboard.
    const std::string_view matter = !asker.logged_in() ? "form" : kind == Kind::best ? "best" : "";
    return budget.spend(asker.logged_in() ? asker.player : asker.ip, asker.ip, now, matter) == 0ms;
}

void send_list(GameServer& server, Session& asker, Kind kind, Moment now) {
    Outbox& outbox = server.outbox;
    if (kind == Kind::auctions) {
        outbox.send(asker, server.auctions.snapshot());
    } else if (kind != Kind::best) {
        outbox.send(asker, player_list(server, asker, kind == Kind::looks));
    } else if (const PlayerRecord* player = server.players.find(asker.player)) {
        outbox.send(asker, server.top_lists.answer(server.players, *player, now));
    }
}

// Whether it is sent at once.
bool ask_for(GameServer& server, const Session& asker, Kind kind, Moment now) {
    const AwaitedList list{asker.id, kind};
    const auto is_awaited = [&] { return std::ranges::count(server.awaited_lists, list) > 0; };
    if (!is_awaited()) server.awaited_lists.push_back(list);
    send_awaited_lists(server, now);
    return !is_awaited();
}

} // namespace

void handle_player_list(const Visit& visit) {
    const auto comes = [&](Kind kind) { return ask_for(visit.server, visit.session, kind, visit.now); };
    // A brief one tells who is there until the whole one comes.
    if (bool_or(visit.packet, "brief", false) || !comes(Kind::looks)) comes(Kind::players);
}

void handle_auction_snapshot(const Request& request) {
    std::vector<SessionId>& viewers = request.server.auctions.viewers;
    if (std::ranges::count(viewers, request.session.id) == 0) viewers.push_back(request.session.id);
    ask_for(request.server, request.session, Kind::auctions, request.now);
}

void handle_leaderboard_request(const Request& request) {
    ask_for(request.server, request.session, Kind::best, request.now);
}

void send_awaited_lists(GameServer& server, Moment now) {
    std::erase_if(server.awaited_lists, [&](const AwaitedList& list) {
        Session* asker = server.sessions.find(list.client);
        if (!asker) return true;
        if (!is_due(server.budgets, *asker, list.kind, now.tick)) return false;
        send_list(server, *asker, list.kind, now);
        return true;
    });
}

} // namespace qm
