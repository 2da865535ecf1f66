#include "server/game/numbered_change.h"

#include "base/log.h"
#include "server/game/character_news.h"
#include "server/game/game_server.h"

namespace qm {
namespace {

// In bytes, as all that a client makes the server do.
constexpr std::size_t COST_OF_A_STACK = 20;
// Each item goes through the whole bag of a report that didn't know of it. On the worst of lines that misses a dozen.
constexpr std::size_t MOST_STACKS = 3'000;

} // namespace

void apply_change(GameServer& server, PlayerRecord& player, PlayerChange change, Onlookers onlookers) {
    json::object fields = fields_after(change, player.fields());
    drop_outgrown_maxima(player, fields);
    for (auto& field : fields) player.set(field.key(), std::move(field.value()));

    // Also a session that is closing: its last report may still be read.
    Session* session = server.sessions.find(player.session);
    if (!session) return;
    const PlayerChange& sent = session->changes.add(std::move(change));
    server.outbox.send(*session, to_packet(sent));
    if (onlookers == Onlookers::told) tell_of(server, player, sent.set, false);
}

bool catch_up(GameServer& server, PlayerRecord& player, json::object& report) {
    Session* session = server.sessions.find(player.session);
    const auto seen = find_int(report, "changes_seen");
    if (!session || !seen) return true;
    session->changes.confirm(*seen);
    if (session->changes.count() == 0) return true;
    const json::array* bag = find_array(report, "inventory");
    const std::size_t stacks = bag ? session->changes.items() * bag->size() : 0;
    session->allowance.spend_exactly(stacks * COST_OF_A_STACK);
    if (stacks > MOST_STACKS) report["inventory"].emplace_array(); // he gets his own at once
    if (stacks > MOST_STACKS || !session->changes.fit(report)) {
        log_line("[CHANGE][UNDO] {} has used what he no longer had: he gets his gold, bag and gear anew",
                 player.name());
        apply_change(server, player, all_belongings_of(player.fields()));
    }
    return session->changes.catch_up(report);
}

} // namespace qm
