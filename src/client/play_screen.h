#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "play/panel.h"
#include "world/walk_keys.h"

namespace qm {

struct ClientContext;
struct Surroundings;
class PanelStack;
class World;

// All that lies over the map, and what the player's keys mean there. It alone knows every panel: play_screen.cpp holds
// them, and the four tables that say how they stand to each other.
class PlayScreen {
public:
    // `leave` is called when the player wants to log out.
    PlayScreen(ClientContext& context, World& world, const Surroundings& around, std::function<void()> leave);
    ~PlayScreen();

    void handle(const Event& event, const Pointer& pointer);
    // The panels first, then the world with the way in which they let the player walk.
    void update(Tick now, Size size);
    void draw(Canvas& canvas, const Pointer& pointer);
    // Another screen has opened above.
    void covered();

    Play& play() const;
    PanelStack& stack() const;

private:
    struct Panels;
    const std::unique_ptr<Panels> panels_;
    WalkKeys walk_keys_;
};

} // namespace qm
