#include "server/game/character_news.h"

#include "server/game/game_server.h"
#include "server/realm/public_record.h"

namespace qm {

std::vector<std::string> companions(const GameServer& server, const std::string& player) {
    std::vector<std::string> members = server.parties.members(player);
    return members.empty() ? std::vector{player} : members;
}

void tell_of(GameServer& server, const PlayerRecord& player, const json::object& fields, bool himself) {
    const std::vector<std::string> party = companions(server, player.name());
    if (json::object seen = heard_fields(fields, HeardBy::everybody); !seen.empty()) {
        server.outbox.broadcast_beyond(party, server.progress_update(player, std::move(seen)));
    }
    if (party.size() == 1 && !himself) return;
    if (json::object known = heard_fields(fields, HeardBy::party); !known.empty()) {
        const EncodedPacket news(server.progress_update(player, std::move(known)));
        for (const std::string& member : party) {
            if (himself || member != player.name()) server.outbox.send_to(member, news);
        }
    }
}

void make_known_to_party(GameServer& server, const PlayerRecord& newcomer) {
    const auto whole_state = [&](const PlayerRecord& player) {
        return EncodedPacket(server.progress_update(player, heard_fields(player.fields(), HeardBy::party)));
    };
    const EncodedPacket himself = whole_state(newcomer);
    for (const std::string& member : companions(server, newcomer.name())) {
        const PlayerRecord* other = member == newcomer.name() ? nullptr : server.players.find(member);
        if (!other) continue;
        server.outbox.send_to(member, himself);
        server.outbox.send_to(newcomer.name(), whole_state(*other));
    }
}

} // namespace qm
