#pragma once

#include <deque>
#include <string>

#include "engine/canvas.h"
#include "engine/font.h"
#include "panels/chat/history.h"

namespace qm {

// The lines that stand for a moment where the chat's box would be, while it is hidden.
class Toasts {
public:
    struct Line {
        std::string text;
        Tick until;
    };

    explicit Toasts(const Font& font) : font_(font) {}

    void push(const ChatMessage& message, const Rect& box, Tick now);
    void clear() { lines_.clear(); }
    void update(Tick now);
    // The lines begin at the top of the box, and move up where they would reach below the `floor`. Above the `ceiling`
    // is no room for them: then only the newest are seen.
    void draw(Canvas& canvas, const Rect& box, int ceiling, int floor) const;

    const std::deque<Line>& lines() const { return lines_; }

private:
    const Font& font_;
    std::deque<Line> lines_;
};

} // namespace qm
