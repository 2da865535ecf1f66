/*
 * Answers a ping with a pong that echoes the client's sequence number and timestamp beside the
 * server's own clock. The delay is fed into the session's latency first, and the same packet
 * serves to revive a player with no hit points left.
 */
#include "server/handlers/ping.h"

#include "server/handlers/request.h"
#include "server/handlers/revive.h"
#include "server/lines/pacing.h"

namespace qm {

void handle_ping(const Request& request) {
    const std::int64_t sent_at = int_or(request.packet, "client_ts", 0);
    const std::int64_t now_ms = request.now.ms();
    LineDelay& latency = request.session.latency;
    // A missing client_ts reads as 0 and gives no sample, since the difference would be the whole
    // clock reading.
    if (sent_at > 0) add_latency_sample(latency, static_cast<double>(now_ms - sent_at));
    request.session.has_pinged = true;
    request.reply({{"type", "pong"},
                   {"seq", int_or(request.packet, "seq", 0)},
                   {"client_ts", sent_at},
                   {"server_ts", now_ms},
                   {"rtt_hint", static_cast<std::int64_t>(latency.rtt_ms)}});

    // A client whose fight is gone sends nothing else any more.
    if (request.player.hp() <= 0) revive_when_alone(request.server, request.player, request.now);
}

} // namespace qm
