#include "world/monsters/bosses.h"

#include "base/log.h"
#include "base/numbers.h"
#include "model/boss_cooldown.h"

namespace qm {

using std::chrono::milliseconds;

void Bosses::map_shown(const MapId& id, const MapDocument& map) {
    bosses_.clear();
    for (const auto& [x, y, name] : map.bosses()) {
        const MonsterKind* kind = catalog_.find_key(name);
        bosses_.push_back({.tile = {x, y},
                           .id = name,
                           .key = boss_key(id, name, {x, y}),
                           .kind = kind,
                           .picture = kind ? catalog_.sheet(*kind).portrait() : Image()});
    }
}

bool Bosses::is_away(const Boss& boss, Tick now) const {
    const auto time = returns_.find(boss.key);
    return time != returns_.end() && now < time->second;
}

const Boss* Bosses::at(Tile tile, Tick now) const {
    for (const Boss& boss : bosses_) {
        if (boss.tile == tile && !is_away(boss, now)) return &boss;
    }
    return nullptr;
}

void Bosses::send_away(const std::string& key, Tick now) { returns_[key] = now + BOSS_COOLDOWN; }

void Bosses::take_cooldowns(const json::object& cooldowns, Tick now, std::int64_t wall_ms) {
    for (const auto& [key, value] : cooldowns) {
        if (const auto time = as_int(value)) {
            returns_[std::string(key)] =
                now + milliseconds(bound<std::int64_t>(*time - wall_ms, 0, BOSS_COOLDOWN.count()));
        }
    }
    std::erase_if(returns_, [now](const auto& entry) { return entry.second <= now; });
}

json::object Bosses::cooldowns(Tick now, std::int64_t wall_ms) const {
    json::object cooldowns;
    for (const auto& [key, time] : returns_) {
        cooldowns[key] = wall_ms + std::chrono::duration_cast<milliseconds>(time - now).count();
    }
    return cooldowns;
}

} // namespace qm
