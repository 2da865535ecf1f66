// Under fingers, and on a narrow screen, a book lies across the top and leaves the rest to the thumbs.
#pragma once

#include <algorithm>

#include "play/play.h"

namespace qm {

inline bool has_touch_layout(const Play& play) { return play.mobile || play.layout.screen.w <= 980; }

inline Rect touch_page(const Layout& layout) {
    constexpr int MARGIN = 8;
    const Size screen = layout.screen;
    const int width = std::min(screen.w - 2 * MARGIN, screen.w * 98 / 100);
    const int height = std::min(screen.h * 66 / 100, screen.h - std::max(132, screen.h / 5) - MARGIN);
    return {(screen.w - width) / 2, layout.top, width, height};
}

} // namespace qm
