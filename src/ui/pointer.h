#pragma once

#include "engine/viewport.h"

namespace qm {

// Where the pointer is, and whether it is on something drawn.
struct Pointer {
    Point at{-1, -1}; // in window pixels
    Viewport viewport{{1, 1}, {1, 1}, ScaleMode::stretch};

    bool on(const Rect& logical) const { return viewport.hits(logical, at); }
    // The pointer's place in the picture, for what follows it.
    Point logical() const { return viewport.to_logical(at); }
    // The same pointer for somebody who can't be pressed, so that nothing of his lights up.
    Pointer away() const { return {{-1, -1}, viewport}; }
};

} // namespace qm
