#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "world/sky/sky_step.h"

namespace qm {

// The flashes of a thunderstorm, and the thunder that follows each.
class Lightning {
public:
    struct Strike {
        double begins_ms, ends_ms;
        int alpha;                // of the flash at its brightest
        std::vector<PointF> bolt; // on the screen, from the top down
    };

    // Gives the sound of thunder when one is due. That still comes after the storm has ended.
    std::optional<std::string_view> update(const SkyStep& step, bool storm, Size screen);

    // The flash, while it is seen.
    const std::optional<Strike>& strike() const { return strike_; }

private:
    struct Thunder {
        double due_ms;
        std::string_view sound;
    };

    std::optional<double> next_ms_;
    std::optional<Strike> strike_;
    std::optional<Thunder> thunder_;
};

} // namespace qm
