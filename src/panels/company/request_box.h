#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/click_areas.h"
#include "ui/pointer.h"

namespace qm {

class Play;

// The small box at the top in which another player asks for something, with "Accept" and "Decline". Enter, Space and Y
// accept, Escape, Backspace and N decline.
class RequestBox {
public:
    // The answer, when the event gives one.
    std::optional<bool> handle(const Event& event, const Pointer& pointer) const;
    // To be called in each frame in which the box is there, so that lists can keep clear of it. The `hint` stands
    // between the question and the buttons.
    void lay_out(Play& play, std::string_view question, std::string_view hint = {});
    void draw(Canvas& canvas, const Play& play);
    // For a new question: nothing can be clicked before it was drawn.
    void reset() { answers_.clear(); }

private:
    Rect panel_;
    std::string question_;
    std::vector<std::string> hint_;
    ClickAreas<bool> answers_;
};

} // namespace qm
