#include "server/handlers/sky.h"

#include "server/handlers/placing.h"
#include "server/handlers/request.h"

namespace qm {

void handle_world_time_request(const Visit& visit) {
    visit.server.outbox.send(visit.session, visit.server.world_clock.packet(visit.now));
}

void update_weather(GameServer& server, Moment now) {
    const Weather::News news = server.weather.update(server.random, now);
    if (news == Weather::News::none) return;
    if (news == Weather::News::season) {
        place_everybody_anew(server);
        server.outbox.broadcast(json::object{{"type", "reload_map"}});
    }
    server.outbox.broadcast(server.weather.packet(now), "", Audience::everybody);
}

void handle_weather_request(const Visit& visit) {
    visit.server.outbox.send(visit.session, visit.server.weather.packet(visit.now));
}

} // namespace qm
