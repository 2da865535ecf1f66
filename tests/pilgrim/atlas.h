#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/assets.h"
#include "model/map_document.h"
#include "net/picture/place.h"
#include "world/collision.h"

namespace qm {

// The maps as somebody knows them who has lived there for years: where each pad leads, where who lives, and which way
// is the shortest.
class Atlas {
public:
    explicit Atlas(const Assets& assets);

    // The pads by which one leaves `from` for `to` on the way with the fewest maps; none when no way leads there.
    std::vector<Tile> exits(const MapId& from, const MapId& to) const;
    // How many maps away it is; negative when no way leads there.
    int distance(const MapId& from, const MapId& to) const;

    struct Haunt {
        MapId map;
        std::vector<std::string> monsters;
        int most = 1; // in one fight
    };
    const std::vector<Haunt>& haunts() const { return haunts_; }
    struct Lair {
        Place place;
        std::string boss;
    };
    const std::vector<Lair>& lairs() const { return lairs_; }
    // Nodes of that skill, or only those that give the item.
    std::vector<Place> nodes(std::string_view skill, std::string_view item = {}) const;

private:
    struct Pad {
        Tile tile;
        MapId leads_to;
    };
    struct Page {
        std::vector<Pad> pads;
        std::vector<std::pair<Tile, NodeCell>> nodes;
    };
    void read(const Assets& assets, const MapId& map, const json::object& links);

    std::map<MapId, Page> pages_;
    std::vector<Haunt> haunts_;
    std::vector<Lair> lairs_;
};

// The shortest way over the shown map to one of the goals, the first step first. It leads over no other pad, past every
// boss, and through a closed door only at its end. Nothing when there is none, or when he is there.
std::vector<Tile> way_to(const Collision& ground, const MapDocument& map, Tile from, const std::vector<Tile>& goals);

} // namespace qm
