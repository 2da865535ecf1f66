// Which cell of his sheet a member shows: the stance, the swing of a blow, or the spin of a victory.
#pragma once

#include <chrono>
#include <optional>

#include "base/clock.h"

namespace qm::battle_view {

inline constexpr int STANCE = 19;

// The cell of a swing at this moment; nothing once the swing is over.
std::optional<int> swing_tile(Tick::duration since_the_blow);

// One spin for the whole party, so that all turn together.
class VictorySpin {
public:
    // The spin goes one step at a time: a frame that comes late skips none.
    void update(Tick now, bool has_won);
    // The cell that members show; nothing before the victory. The spin's last cell stays.
    std::optional<int> tile() const;

private:
    std::optional<Tick> stepped_;
    std::size_t step_ = 0;
};

} // namespace qm::battle_view
