#include "world/monsters/bosses.h"

#include "base/log.h"

namespace qm {

void Bosses::map_shown(const MapId& id, const MapDocument& map) {
    bosses_.clear();
    for (const auto& [x, y, name] : map.bosses()) {
        const MonsterKind* kind = catalog_.find_key(name);
        bosses_.push_back({.tile = {x, y},
                           .id = name,
                           .key = fmt::format("{}:{}:{}:{}", id.text(), name, x, y),
                           .kind = kind,
                           .picture = kind ? catalog_.sheet(*kind).portrait() : Image()});
    }
}

bool Bosses::is_away(const Boss& boss, std::int64_t now) const {
    const auto time = returns_.find(boss.key);
    return time != returns_.end() && now < time->second;
}

const Boss* Bosses::at(Tile tile, std::int64_t now) const {
    for (const Boss& boss : bosses_) {
        if (boss.tile == tile && !is_away(boss, now)) return &boss;
    }
    return nullptr;
}

void Bosses::take_cooldowns(const json::object& cooldowns, std::int64_t now) {
    for (const auto& [key, value] : cooldowns) {
        if (const auto time = as_int(value)) returns_[std::string(key)] = *time;
    }
    std::erase_if(returns_, [now](const auto& entry) { return entry.second <= now; });
}

json::object Bosses::cooldowns() const {
    json::object cooldowns;
    for (const auto& [key, time] : returns_) cooldowns[key] = time;
    return cooldowns;
}

} // namespace qm
