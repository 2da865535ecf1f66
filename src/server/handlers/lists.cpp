#include "server/handlers/lists.h"

#include <algorithm>
#include <cstdint>
#include <set>

#include "server/common/address.h"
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

bool may_have_brief_one(Budgets& budgets, const Session& asker, Tick now) {
    const auto wait = asker.logged_in() ? budgets.brief_lists.spend(asker.player, asker.ip, now)
                                        : budgets.form_lists.spend(asker.ip, now);
    return wait == 0ms;
}

std::string long_list(GameServer& server, const Session& asker, Kind kind, Moment now) {
    if (kind == Kind::auctions) return server.auctions.snapshot().line;
    if (kind == Kind::looks) return player_list(server, asker, true);
    const PlayerRecord* player = server.players.find(asker.player);
    return player ? server.top_lists.answer(server.players, *player, now) : "";
}

// Where people of more homes play than a line at home carries, it is a wider one.
std::int64_t share_of_the_line(const Sessions& sessions, std::size_t bytes) {
    constexpr std::size_t HOMES = 30;
    std::set<std::string_view> homes;
    sessions.each([&](const Session& one) { homes.insert(is_this_machine(one.ip) ? one.player : one.ip); });
    return static_cast<std::int64_t>(bytes * HOMES / std::max(HOMES, homes.size()));
}

// The server's own machine may stand for all players of a tunnel.
AwaitedList awaited(Purses& purses, const Session& asker, Kind kind) {
    const std::string& one = asker.logged_in() ? asker.player : asker.ip;
    const std::string& home = is_this_machine(asker.ip) ? one : asker.ip;
    return {asker.id, kind, purses.of("lists to " + home, Purses::LISTS_OF_ONE),
            purses.of("lists of " + one, Purses::LISTS_OF_ONE)};
}

// Nobody waits for somebody who asks without end, since that one has had more, and so has his address.
void send_long_lists(GameServer& server, Moment now) {
    std::vector<AwaitedList>& lists = server.awaited_lists;
    const auto left = [](const AwaitedList& list) {
        return list.kind == Kind::players ? std::pair(INT64_MIN, INT64_MIN)
                                          : std::pair(list.home->left, list.own->left);
    };
    const std::shared_ptr<Purse> shared = server.sessions.purses.of("all the lists", Purses::LISTS);
    while (shared->is_open()) {
        const auto next = std::ranges::max_element(lists, {}, left);
        if (next == lists.end() || next->kind == Kind::players) return;
        const AwaitedList list = *next;
        lists.erase(next);
        Session& asker = *server.sessions.find(list.client);
        const std::string line = long_list(server, asker, list.kind, now);
        server.outbox.send(asker, line);
        shared->take(share_of_the_line(server.sessions, line.size()));
        for (const auto& purse : {list.home, list.own}) purse->take(static_cast<std::int64_t>(line.size()));
    }
}

// Whether it is sent at once.
bool ask_for(GameServer& server, const Session& asker, Kind kind, Moment now) {
    std::vector<AwaitedList>& lists = server.awaited_lists;
    const auto find = [&] {
        return std::ranges::find_if(lists, [&](const auto& one) { return one.client == asker.id && one.kind == kind; });
    };
    AwaitedList asked = awaited(server.sessions.purses, asker, kind);
    if (const auto earlier = find(); earlier != lists.end()) {
        *earlier = std::move(asked); // he may have logged in since
    } else {
        lists.push_back(std::move(asked));
    }
    send_awaited_lists(server, now);
    return find() == lists.end();
}

} // namespace

void handle_player_list(const Visit& visit) {
    const auto comes = [&](Kind kind) { return ask_for(visit.server, visit.session, kind, visit.now); };
    // The login form asks all the time.
    const auto may_see_looks = [&] {
        Budget& looks = visit.server.budgets.form_looks;
        return visit.session.logged_in() || looks.spend(visit.session.ip, visit.now.tick) == 0ms;
    };
    // A brief one tells who is there until the whole one comes.
    if (bool_or(visit.packet, "brief", false) || !may_see_looks() || !comes(Kind::looks)) comes(Kind::players);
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
        if (list.kind != Kind::players || !may_have_brief_one(server.budgets, *asker, now.tick)) return false;
        server.outbox.send(*asker, player_list(server, *asker, false));
        return true;
    });
    send_long_lists(server, now);
}

} // namespace qm
