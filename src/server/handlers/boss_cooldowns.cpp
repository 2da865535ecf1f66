#include "server/handlers/boss_cooldowns.h"

#include "base/log.h"
#include "server/handlers/request.h"

namespace qm {

void handle_boss_cooldown_request(const Request& request) {
    BossCooldowns& cooldowns = request.server.boss_cooldowns;
    request.reply(cooldowns.packet(request.now));
    log_line("[BOSS][SYNC] sent snapshot ({}) to {}", cooldowns.size(), request.id());
}

} // namespace qm
