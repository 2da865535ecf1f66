#include "server/game/numbered_change.h"

#include "base/log.h"
#include "server/game/character_news.h"
#include "server/game/game_server.h"

namespace qm {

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
    if (!session->changes.fit(report, player.fields())) {
        log_line("[CHANGE][UNDO] {} has used what he no longer had: he gets his gold, bag and gear anew",
                 player.name());
        apply_change(server, player, all_belongings_of(player.fields()));
    }
    return session->changes.catch_up(report);
}

} // namespace qm
