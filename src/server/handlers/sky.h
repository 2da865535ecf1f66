// The hour, the weather and the season, and who hears of them.
#pragma once

#include "server/common/moment.h"

namespace qm {

class GameServer;
struct Visit;

void handle_world_time_request(const Visit& visit);
void handle_weather_request(const Visit& visit);

// Lets the weather change by itself and tells everybody. A new season also changes the maps.
void update_weather(GameServer& server, Moment now);

} // namespace qm
