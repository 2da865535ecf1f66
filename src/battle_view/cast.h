#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "battle/battle.h"
#include "battle_view/circumstances.h"
#include "battle_view/layout.h"
#include "battle_view/poses.h"
#include "battle_view/staging.h"
#include "figures/actor_look.h"
#include "figures/monster_picture.h"

namespace qm::battle_view {

// All that the picture hangs on one fighter.
struct Figure {
    // --- As he is drawn now ---
    Image picture;  // none: a plain card stands in
    Image portrait; // as `picture`, but it keeps still through a swing
    Rect place;
    Rect body; // what is visible of the picture, on the screen
    Slot slot;
    Point feet;
    int foot_width = 0; // without his breath, so that his shadow stays one picture
    double opacity = 1;
    int shake = 0;
    bool is_dying = false, flashes = false;
    bool acts = false;    // it is his turn
    bool charges = false; // a spell
    double sigil = 0;     // grows to 1 while he charges

    // --- What his picture is made from ---
    std::optional<ActorLook> look; // of a member
    Footing footing;
    std::optional<Tick> hit, swung;
};

// The figures of one fight, by their fighters' ids. Who has left is not found.
class Cast {
public:
    // Reads the setting QM_DEBUG_VICTORY_VERBOSE.
    Cast(Wardrobe& wardrobe, MonsterPictures& monsters);

    // Everybody in the fight has a figure afterwards, and nobody else.
    void update(const Battle& battle, const Layout& layout, const Circumstances& around, Tick now);
    const Figure* find(std::string_view id) const;

    // A hit or a swing shows from the next update on.
    void hit(const std::string& id, Tick now) { figures_[id].hit = now; }
    void swing(const std::string& id, Tick now) { figures_[id].swung = now; }
    void turn_begins() { step_ = 0; }

private:
    struct Moment;
    void pose_enemy(Figure& figure, const Fighter& enemy, const Moment& moment);
    void pose_member(Figure& figure, const Fighter& member, const Moment& moment);

    Wardrobe& wardrobe_;
    MonsterPictures& monsters_;
    bool logs_poses_;
    std::map<std::string, Figure, std::less<>> figures_;
    VictorySpin spin_;
    double step_ = 0; // how far the member whose turn it is has come forward
    std::optional<Tick> updated_;
};

inline std::int64_t milliseconds_of(Tick::duration time) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
}

} // namespace qm::battle_view
