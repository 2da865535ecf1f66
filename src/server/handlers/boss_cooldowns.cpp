#include "server/handlers/boss_cooldowns.h"

#include "base/log.h"
#include "base/text.h"
#include "server/handlers/request.h"

namespace qm {

void handle_boss_cooldown_request(const Request& request) {
    BossCooldowns& cooldowns = request.server.boss_cooldowns;
    cooldowns.drop_expired(request.now.ms());
    request.reply(cooldowns.packet());
    log_line("[BOSS][SYNC] sent snapshot ({}) to {}", cooldowns.size(), request.id());
}

void handle_boss_cooldown_set(const Request& request) {
    BossCooldowns& cooldowns = request.server.boss_cooldowns;
    cooldowns.drop_expired(request.now.ms());
    const std::string key(trim(text_or(request.packet, "key", "")));
    if (!cooldowns.set(key, int_or(request.packet, "expire_ms", 0), request.now.ms())) return;
    const EncodedPacket news(cooldowns.packet());
    request.session.allowance.spend(news.line.size());
    request.server.outbox.broadcast(news);
}

} // namespace qm
