/*
 * Maps each beaten boss to the tick of his return, and converts it with ms_at only for the log and
 * the packet. Expired entries are dropped when a boss is sent away or a packet is built, so
 * is_away has to compare the time itself.
 */
#include "server/realm/boss_cooldowns.h"

#include "base/log.h"
#include "model/boss_cooldown.h"

namespace qm {

bool BossCooldowns::is_away(const std::string& key, Tick now) const {
    const auto time = returns_.find(key);
    return time != returns_.end() && now < time->second;
}

void BossCooldowns::send_away(const std::string& key, Moment now) {
    drop_expired(now.tick);
    const Tick back = returns_[key] = now.tick + BOSS_COOLDOWN;
    log_line("[BOSS][SET] {} -> {} (now {} entries)", key, now.ms_at(back), returns_.size());
}

void BossCooldowns::drop_expired(Tick now) {
    // At the very tick of his return a boss counts as expired, just as is_away has it.
    const std::size_t count = std::erase_if(returns_, [now](const auto& entry) { return entry.second <= now; });
    if (count > 0) log_line("[BOSS][PRUNE] removed {} expired cooldown(s)", count);
}

json::object BossCooldowns::packet(Moment now) {
    drop_expired(now.tick);
    json::object cooldowns;
    for (const auto& [key, time] : returns_) cooldowns[key] = now.ms_at(time);
    return {{"type", "boss_cooldown_sync"}, {"cooldowns", std::move(cooldowns)}};
}

} // namespace qm
