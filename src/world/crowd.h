#pragma once

#include <map>
#include <string>
#include <string_view>

#include "figures/actor_look.h"
#include "figures/walker.h"
#include "net/picture/roster.h"
#include "world/familiars.h"
#include "world/trails.h"

namespace qm {

// The middle of somebody's tile with his way to the next one, in pixels of the map.
PointF middle_of(Tile tile, PointF offset, int tile_size);

// A player as the map shows him.
struct PlayerFigure {
    PlayerPtr player;
    ActorLook look;
    Walker walker;
    bool godmode = false;
    Familiar familiar{};
    Trail trail{};
};

// The figures of all players on the map that is shown. Who comes onto it gets one, and loses it when he leaves.
class Crowd {
public:
    using Figures = std::map<std::string, PlayerFigure, std::less<>>;

    explicit Crowd(Wardrobe& wardrobe) : wardrobe_(wardrobe) {}

    // Takes in who came, went or changed his clothes. To be called before each frame is drawn.
    void refresh(const Roster& roster, const MapId& map);

    // Moves familiars and trails, after everybody has walked. `tints` is the option of the player at this screen.
    void follow(int tile_size, bool tints, Tick now, SheetStore& sheets);

    const Figures& figures() const { return figures_; }
    Figures& figures() { return figures_; }
    // A player's figure; nullptr when he isn't on the map.
    PlayerFigure* find(std::string_view id);
    const PlayerFigure* find(std::string_view id) const { return const_cast<Crowd*>(this)->find(id); }

private:
    Wardrobe& wardrobe_;
    Figures figures_;
};

} // namespace qm
