#pragma once

#include "engine/font.h"

namespace qm {

// The fonts of everything but the map.
struct Typefaces {
    explicit Typefaces(Fonts& fonts);
    const Font &text, &small, &chat, &menu, &menu_small, &title, &names;
};

} // namespace qm
