#pragma once

#include <optional>

#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/click_areas.h"
#include "ui/pointer.h"

namespace qm {

// "Yes" and "No" side by side, one of them lit. The question, and what Escape means, are its owner's.
class YesNo {
public:
    // For a new question: "Yes" is lit, and nothing can be clicked before it was drawn.
    void reset() { *this = {}; }

    // The answer, when the event gives one: Y, N, a click, or Enter or Space for the lit one. Arrows, W, A, S, D and
    // Tab light the other one.
    std::optional<bool> handle(const Event& event, const Pointer& pointer);

    static Size size(const Font& font);
    // Each answer fills its half of `both`.
    void draw(Canvas& canvas, const Font& font, const Rect& both, const Pointer& pointer);

private:
    bool lit_ = true;
    ClickAreas<bool> answers_;
};

} // namespace qm
