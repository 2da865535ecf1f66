#pragma once

#include <optional>
#include <string_view>

#include "app/immersive_screen.h"
#include "base/clock.h"
#include "engine/input.h"

namespace qm {

struct ClientContext;

// The size of a phone's picture: as high as `base`, and as wide as keeps circles round on this screen.
Size mobile_logical_size(Size window, Size base);

// What a phone does to the game: it sends it to the background and brings it back, and it gives it a screen of any
// shape, which the picture follows. Outside mobile mode nothing of this happens.
class LifeCycle {
public:
    explicit LifeCycle(ClientContext& context);

    // What the event means to the screens, if anything.
    std::optional<Event> handle(const Event& event, Tick now);
    // Once a frame, after the events.
    void update(Tick now);
    bool in_background() const { return in_background_; }

private:
    std::optional<Event> asked_to_close(Tick now);
    void go_to_background();
    void come_to_foreground(Tick now);
    void refresh_picture(std::string_view reason, Tick now);
    Size wanted_size() const;

    ClientContext& context_;
    ImmersiveScreen immersive_;
    bool in_background_ = false;
    Tick next_refresh_{}, next_forced_refresh_{};
    Tick back_guard_until_{};
};

} // namespace qm
