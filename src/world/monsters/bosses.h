#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/clock.h"
#include "model/map_document.h"
#include "net/picture/place.h"
#include "world/monsters/catalog.h"

namespace qm {

struct Boss {
    Tile tile;
    std::string id;                    // as the map names him
    std::string key;                   // of his cooldown: the same boss on two tiles has two
    const MonsterKind* kind = nullptr; // none when the tables don't know him
    Image picture;
};

// The bosses of the map that is shown, and which bosses of the whole world are away because somebody has beaten them.
class Bosses {
public:
    explicit Bosses(const MonsterCatalog& catalog) : catalog_(catalog) {}

    void map_shown(const MapId& id, const MapDocument& map);
    const std::vector<Boss>& all() const { return bosses_; }
    bool is_away(const Boss& boss, Tick now) const;
    // The boss on this tile; nullptr when none stands there now.
    const Boss* at(Tile tile, Tick now) const;

    // Sends a boss away by his key, for as long as every boss.
    void send_away(const std::string& key, Tick now);
    // The bosses who are away, as packets and records tell it: key to the time of the return, by the wall clock in
    // milliseconds. What is not named stays as it is. No clock that was wrong for a moment keeps anybody away for
    // longer than a victory.
    void take_cooldowns(const json::object& cooldowns, Tick now, std::int64_t wall_ms);
    json::object cooldowns(Tick now, std::int64_t wall_ms) const;

private:
    const MonsterCatalog& catalog_;
    std::vector<Boss> bosses_;
    std::map<std::string, Tick> returns_;
};

} // namespace qm
