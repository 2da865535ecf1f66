#pragma once

#include <optional>

#include "engine/geometry.h"

namespace qm {

// Where the chat's box stands and how large it is. The player drags it by its body, and sizes it by its right and lower
// edge; it never leaves the screen.
class ChatPlacement {
public:
    // The box begins at the lower left.
    ChatPlacement(Size screen, int least_height);

    const Rect& rect() const { return rect_; }
    // Keeps the box in the upper part of the screen that is its own for now. When that grows, the box goes back to
    // where the player has put it.
    void fit(Size room);
    void move_beside(const Rect& other);
    // Brings the box as near to `wanted` as its least size and the screen allow, around the same middle. The pointer
    // loses its hold.
    void resize(const Rect& wanted);

    // The pointer takes hold of the box, moves, and lets go.
    void grab(Point at);
    void move(Point to);
    void release();

private:
    struct Hold {
        Point at;
        Rect rect; // as it was then
        bool right_edge, lower_edge;
        bool resizes() const { return right_edge || lower_edge; }
        const char* mode() const { return !lower_edge ? "right" : right_edge ? "corner" : "bottom"; }
    };
    Rect within_room(Rect wanted) const;
    void place(const Rect& wanted) { wanted_ = rect_ = within_room(wanted); }

    const Size smallest_;
    Size room_;
    Rect wanted_, rect_;
    std::optional<Hold> hold_;
};

} // namespace qm
