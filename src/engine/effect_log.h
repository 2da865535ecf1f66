#pragma once

#include "base/log.h"

namespace qm {

// What the setting QM_DEBUG_FX adds to the log, for a painter who wonders why his effect doesn't show.
struct EffectLog {
    int level = 0;

    // From level 1 on: what is read, started and ended.
    template <class... Args>
    void step(fmt::format_string<Args...> format, Args&&... args) const {
        if (level >= 1) log_line("[FX] {}", fmt::format(format, std::forward<Args>(args)...));
    }
    // From level 2 on: where nothing was found, and every frame.
    template <class... Args>
    void detail(fmt::format_string<Args...> format, Args&&... args) const {
        if (level >= 2) step(format, std::forward<Args>(args)...);
    }
};

} // namespace qm
