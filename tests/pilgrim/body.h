#pragma once

#include <optional>

#include "net/picture/place.h"
#include "play/play.h"
#include "tools/playground.h"
#include "ui/mailbox.h"
#include "world/world.h"

namespace qm {

// What a pilgrim's scripts move: his keys, at the pace of a human hand. They go on frame by frame, and what takes the
// screen away from him (a fight, a defeat, the choice of a class) is none of their business: they wait until it is
// over.
class Body {
public:
    static constexpr std::chrono::milliseconds FRAME{40}, KEYSTROKE{120};

    Body(Guest& guest, asio::io_context& io) : guest_(guest), bell_(io, asio::steady_timer::time_point::max()) {}

    // The frame is over: everybody who waits goes on.
    void ring() { bell_.cancel(); }
    // Until the next frame, whatever it brings.
    asio::awaitable<void> beat();
    // So long at least, and until he is his own master.
    asio::awaitable<void> wait(std::chrono::milliseconds time = FRAME);
    asio::awaitable<void> press(Key key, int times = 1);
    // These two are for who attends to what holds him up.
    asio::awaitable<void> pause(std::chrono::milliseconds time);
    asio::awaitable<void> stroke(Key key, std::chrono::milliseconds then = KEYSTROKE);

    // He walks that way until he is told otherwise. A fight stops him.
    void walk(std::optional<Direction> way);
    // Counts what has held him up, for whoever has to begin again then.
    int interruptions() const { return interruptions_; }
    bool is_held_up();
    // While somebody attends to what holds him up, from its first moment to its last.
    bool attended = false;

    Guest& guest() { return guest_; }
    const Player& me() { return guest_.me(); }
    const World& world() { return guest_.play().world; }
    NetworkClient& net() { return guest_.net(); }
    Place place() { return {world().map().id(), tile_of(me())}; }
    Tick now() { return guest_.net().now(); }

private:
    Guest& guest_;
    asio::steady_timer bell_; // never rings by itself
    std::optional<Direction> walks_;
    int interruptions_ = 0;
};

} // namespace qm
