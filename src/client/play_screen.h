#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "client/fight_screen.h"
#include "play/panel.h"
#include "ui/first_moment.h"
#include "world/walk_keys.h"

namespace qm {

struct ClientContext;
struct Surroundings;
class PanelStack;
class World;

// All that lies over the map, and what the player's keys mean there. It alone knows every panel: play_screen.cpp holds
// them, and the four tables that say how they stand to each other. While a fight is shown, the map stands still
// and the panels are closed.
class PlayScreen {
public:
    // `leave` is called when the player wants to log out, `fights` when a fight takes the screen.
    PlayScreen(ClientContext& context, World& world, const Surroundings& around, std::function<void()> leave,
               std::function<void()> fights);
    ~PlayScreen();

    void handle(const Event& event, const Pointer& pointer);
    // False for a finger that is to be the mouse.
    bool use_finger(const Event& event, const Viewport& viewport);
    // Whether there is a fight, or a panel that isn't always there.
    bool has_step_back() const;
    // The panels first, then the world with the way in which they let the player walk.
    void update(Tick now, Size size);
    void draw(Canvas& canvas, const Pointer& pointer);
    // See `ModalScreen`.
    void let_go();

    Play& play() const;
    PanelStack& stack() const;
    FightScreen& fight() { return fight_; }

private:
    struct Panels;
    void hand_out(const Event& event, const Pointer& pointer);
    void close_panels();

    const std::unique_ptr<Panels> panels_;
    WalkKeys walk_keys_;
    FirstMoment on_map_;      // begins when the player is back from a fight or from a question
    FirstMoment keys_in_use_; // begins anew as long as Space and Enter have something to do on the map
    FightScreen fight_;
};

} // namespace qm
