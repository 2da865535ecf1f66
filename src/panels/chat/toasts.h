#pragma once

#include <deque>
#include <string>

#include "engine/canvas.h"
#include "engine/font.h"
#include "panels/chat/history.h"

namespace qm {

// What was said last stands for a moment where the chat's box would be, while it is hidden.
class Toasts {
public:
    explicit Toasts(const Font& font) : font_(font) {}

    void push(const ChatMessage& message, const Rect& box, Tick now);
    void clear() { toasts_.clear(); }
    void update(Tick now);
    // The lines begin at the top of the box, and move up where they would reach below the `floor`. Above the `ceiling`
    // is no room for them. The newest message has it first, and each is seen from its beginning on.
    void draw(Canvas& canvas, const Rect& box, int ceiling, int floor) const;

private:
    struct Toast {
        std::string text;
        Tick until;
    };

    const Font& font_;
    std::deque<Toast> toasts_;
};

} // namespace qm
