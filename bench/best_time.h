// How measurements of drawing take a time and print it beside another one.
#pragma once

#include <fmt/format.h>

#include <algorithm>
#include <chrono>

#include "base/clock.h"

namespace qm {

// The best of many short runs, in microseconds: whatever else the machine does only ever adds to a run.
template <class Work>
double best_time(Work work, int runs = 60) {
    double best = 1e12;
    for (int run = 0; run < runs; ++run) {
        const Tick start = tick_now();
        work();
        best = std::min(best, std::chrono::duration<double, std::micro>(tick_now() - start).count());
    }
    return best;
}

inline void report(const char* what, double time, const char* beside, double other, double allowed) {
    fmt::print("{:<44} {:8.0f} us   {:<34} {:8.0f} us   ratio {:.2f} (at most {})\n", what, time, beside, other,
               time / other, allowed);
}

} // namespace qm
