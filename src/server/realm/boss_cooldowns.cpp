#include "server/realm/boss_cooldowns.h"

#include <algorithm>

#include "base/log.h"
#include "model/boss_cooldown.h"

namespace qm {
namespace {

constexpr std::size_t LONGEST_KEY = 200, MOST_KEYS = 1000;

} // namespace

bool BossCooldowns::set(const std::string& key, std::int64_t expiry, std::int64_t now) {
    if (expiry <= now) {
        expiries_.erase(key);
        return false;
    }
    if (key.empty() || key.size() > LONGEST_KEY) return false;
    if (expiries_.size() >= MOST_KEYS && !expiries_.contains(key)) return false;
    std::int64_t& stored = expiries_[key];
    // The client's clock may be fast.
    stored = std::max(stored, std::min(expiry, now + BOSS_COOLDOWN_MS));
    log_line("[BOSS][SET] {} -> {} (now {} entries)", key, stored, expiries_.size());
    return true;
}

void BossCooldowns::drop_expired(std::int64_t now) {
    const std::size_t count = std::erase_if(expiries_, [now](const auto& entry) { return entry.second <= now; });
    if (count > 0) log_line("[BOSS][PRUNE] removed {} expired cooldown(s)", count);
}

json::object BossCooldowns::packet() const {
    json::object cooldowns;
    for (const auto& [key, expiry] : expiries_) cooldowns[key] = expiry;
    return {{"type", "boss_cooldown_sync"}, {"cooldowns", std::move(cooldowns)}};
}

} // namespace qm
