#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/random.h"
#include "model/tile.h"
#include "server/common/moment.h"
#include "server/realm/doors.h"
#include "server/store/footpaths.h"
#include "server/store/map_grounds.h"

namespace qm {

// One of the people who live in the game's world.
struct Resident {
    std::string name; // his id in all packets
    std::string map, map_key;
    Tile home, tile;
    std::int64_t direction = 0; // as a player's
    bool stationary = true;
    bool keeps_inn = false;
    bool hidden = false;       // at home for the night, or no longer in the game's data
    std::int64_t revision = 0; // raised by whatever others can see

    Tick next_step{};
    int tries = 0;                   // in a row that found no way home
    std::optional<Tile> opened_door; // on his way home, and not shut yet
};

// The people of all maps, as data/npcs.json names them: read once, and again when the file has changed. By day they
// walk about, at night they go home and are not seen until morning; shopkeepers and the like stay where they are.
// Whoever is on their map, or looks at it through the login form, hears of each step.
class Residents {
public:
    Residents(fs::path file, MapGrounds& maps, Doors& doors, Outbox& outbox, Random& random, Moment now);

    void update(bool night, Moment now);
    // Reads the file now, changed or not.
    void reload(Moment now);

    // The people whose name contains this, whatever the letter case; the shortest name first.
    std::vector<const Resident*> named_like(std::string_view part) const;

    // "npc_snapshot": everybody, for a client that has just connected.
    json::object snapshot() const;
    json::array states() const;
    bool empty() const { return residents_.empty(); }
    bool has_inn(std::string_view map_key) const;
    // Tells somebody who has come to another map who lives there: he has heard nothing of them.
    void introduce(const PlayerRecord& player) const;

private:
    bool load(Moment now);
    void place(Resident& resident, Tick now);
    Resident* find(std::string_view name);

    // These three say whether others can see that something changed.
    bool go_home(Resident& resident, Tick now);
    bool come_out(Resident& resident, Tick now);
    bool wander(Resident& resident, Tick now);
    static void step(Resident& resident, Tile to);
    bool is_taken(const Resident& by_others_than, Tile tile) const;
    CanStand free_by_day(const Resident& resident, Tick now) const;
    void close_door(Resident& resident, Tick now);

    WatchedFile file_;
    MapGrounds& maps_;
    Doors& doors_;
    Outbox& outbox_;
    Random& random_;
    bool night_ = false;
    std::vector<Resident> residents_;
};

} // namespace qm
