#pragma once

#include <optional>
#include <string_view>

#include "base/clock.h"
#include "base/system.h"

namespace qm {

// Asks Android for the whole screen: landscape, without the system's bars, and into the notch. Android brings its bars
// back whenever the player has been elsewhere, so this is asked at the start, on coming back and with the focus.
class ImmersiveScreen {
public:
    // Outside mobile mode, and on other systems, it does nothing.
    ImmersiveScreen(System& system, bool mobile) : system_(system), wanted_(mobile && runs_on_android(system)) {}

    // `reason` is for the log. Coming back brings several events at once, so one that follows another closely is
    // dropped.
    void request(std::string_view reason, Tick now);

private:
    System& system_;
    const bool wanted_;
    std::optional<Tick> last_;
};

} // namespace qm
