// Three kinds of time that must not be mixed: the tick measures how long something takes, the wall clock says when it
// happened, and the game's own clock is the hour in the world (it stands with the world's rules). Code takes the time
// as an argument; only the outermost loop reads a clock.
#pragma once

#include <chrono>
#include <cstdint>

namespace qm {

using namespace std::chrono_literals;

using Tick = std::chrono::steady_clock::time_point;
using WallTime = std::chrono::system_clock::time_point;
// A time with fractions, for what moves on by a little in every frame.
using Milliseconds = std::chrono::duration<double, std::milli>;

inline Tick tick_now() { return std::chrono::steady_clock::now(); }
inline WallTime wall_now() { return std::chrono::system_clock::now(); }

// Milliseconds since 1970, the form in which moments travel and rest.
inline std::int64_t to_epoch_ms(WallTime time) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(time.time_since_epoch()).count();
}

} // namespace qm
