#pragma once

#include <map>

#include "engine/canvas.h"
#include "panels/touch/touch_layout.h"

namespace qm {

class Play;

// How the round buttons look: their colours, letters and icons.
class RoundButtons {
public:
    explicit RoundButtons(Play& play);
    void draw(Canvas& canvas, const RoundButton& button, bool pressed) const;

private:
    const Play& play_;
    std::map<TouchButton, Image> icons_; // who has none shows his letter
};

} // namespace qm
