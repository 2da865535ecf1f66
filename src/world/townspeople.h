#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/assets.h"
#include "base/clock.h"
#include "figures/sheet_store.h"
#include "net/picture/world_mirror.h"

namespace qm {

// One of the people who live in the game's world: shopkeepers, quest givers, and those who only have something to say.
class Townsman {
public:
    std::string name, role;
    std::vector<std::string> lines; // what he says, one after the other; at least one
    std::vector<std::string> stock; // names of what he sells
    std::string way;                // to him, from where newcomers arrive; only of those whom they need first
    bool stationary = true;
    ActorSheetPtr sheet; // nullptr when not even the picture for everybody is there

    // Where he stands; while he walks, the tile that he leaves.
    Place place;
    Direction facing = Direction::down;
    bool hidden = false; // at home for the night

    Tile goal() const { return next_.value_or(place.tile); } // where the server has him already
    void stand_at(const Place& there);
    void walk_to(Tile next); // to a neighbouring tile
    void update(Milliseconds passed);
    // From the townsman's tile to where his figure is, in pixels.
    PointF offset(int tile_size) const;
    Pose pose() const;

    // His next line, spoken to somebody who looks at him from the given direction.
    const std::string& talk(Direction visitor_looks);

private:
    std::optional<Tile> next_;
    Milliseconds walked_{0};
    std::size_t line_ = 0;
};

// The people of all maps. The server moves them, shows them and sends them home; whom it never mentions stands where
// the game's data puts him.
class Townspeople {
public:
    // A record that can't be read is left out, with a line in the log.
    Townspeople(const Assets& assets, SheetStore& sheets);

    const std::vector<Townsman>& all() const { return people_; }
    Townsman* find(std::string_view name);
    // The first of those who have this role; nullptr when nobody has.
    const Townsman* with_role(std::string_view role) const;
    // Who can be seen and spoken to on this tile; nullptr when there is nobody.
    const Townsman* at(const Place& place) const;
    Townsman* at(const Place& place) { return const_cast<Townsman*>(std::as_const(*this).at(place)); }

    enum class Arrival { at_once, on_foot };
    // On foot he walks one tile when that is all there is to go; longer ways are jumps.
    void hear(const TownsmanState& state, Arrival arrival);
    void update(Milliseconds passed);

private:
    std::vector<Townsman> people_;
};

} // namespace qm
