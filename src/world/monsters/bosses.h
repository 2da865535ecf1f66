#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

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
// Times are those of the wall clock, in milliseconds.
class Bosses {
public:
    explicit Bosses(const MonsterCatalog& catalog) : catalog_(catalog) {}

    void map_shown(const MapId& id, const MapDocument& map);
    const std::vector<Boss>& all() const { return bosses_; }
    bool is_away(const Boss& boss, std::int64_t now) const;
    // nullptr when none stands there now.
    const Boss* at(Tile tile, std::int64_t now) const;

    // Key to the time of his return. What it doesn't name stays as it is.
    void take_cooldowns(const json::object& cooldowns, std::int64_t now);
    json::object cooldowns() const;

private:
    const MonsterCatalog& catalog_;
    std::vector<Boss> bosses_;
    std::map<std::string, std::int64_t> returns_;
};

} // namespace qm
