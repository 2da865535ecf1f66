/*
 * Picks sheet cells by time: a swing from the blow's age alone, the victory spin from steps
 * remembered between updates.
 */
#include "battle_view/poses.h"

#include <algorithm>
#include <array>

namespace qm::battle_view {
namespace {

constexpr std::array SWING{28, 29, 30};
// Three steps make 321 ms, just over the swing's 320, so the index into SWING never reaches 3.
constexpr auto SWING_TIME = 320ms, SWING_STEP = 107ms;
constexpr std::array SPIN{1, 9, 5, 13, 1, 16, 17};
constexpr auto SPIN_STEP = 300ms;

} // namespace

std::optional<int> swing_tile(Tick::duration since_the_blow) {
    if (since_the_blow >= SWING_TIME) return std::nullopt;
    return SWING[std::size_t(std::max(since_the_blow, Tick::duration()) / SWING_STEP)];
}

void VictorySpin::update(Tick now, bool has_won) {
    if (!has_won) {
        *this = {};
    } else if (!stepped_) {
        stepped_ = now;
    } else if (now - *stepped_ >= SPIN_STEP && step_ + 1 < SPIN.size()) {
        ++step_;
        // Counts from this frame, not from when the step was due.
        stepped_ = now;
    }
}

std::optional<int> VictorySpin::tile() const { return stepped_ ? std::optional(SPIN[step_]) : std::nullopt; }

} // namespace qm::battle_view
