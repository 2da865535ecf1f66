#include "panels/chat/placement.h"

#include "base/log.h"
#include "base/numbers.h"

namespace qm {
namespace {

constexpr int LEAST_WIDTH = 320, EDGE = 12;
constexpr Size FIRST{400, 260};

} // namespace

ChatPlacement::ChatPlacement(Size screen, int least_height)
    : smallest_{LEAST_WIDTH, least_height},
      room_(screen),
      wanted_(10, screen.h - 10 - FIRST.h, FIRST.w, FIRST.h),
      rect_(wanted_) {}

void ChatPlacement::fit(Size room) {
    if (room == room_) return;
    room_ = room;
    rect_ = within_room(wanted_);
}

void ChatPlacement::move_beside(const Rect& other) {
    place({other.right() + std::max(10, other.w * 6 / 100), other.y, rect_.w, rect_.h});
}

void ChatPlacement::resize(const Rect& wanted) {
    hold_.reset();
    place(centred({std::max(wanted.w, smallest_.w), std::max(wanted.h, smallest_.h)}, wanted.centre()));
}

void ChatPlacement::grab(Point at) {
    hold_ = Hold{at, rect_, at.x >= rect_.right() - EDGE, at.y >= rect_.bottom() - EDGE};
    if (!hold_->resizes()) return log_line("[CHAT][DRAG][START] offset=({},{})", at.x - rect_.x, at.y - rect_.y);
    log_line("[CHAT][RESIZE][START] mode={} size=({}x{}) at=({},{})", hold_->mode(), rect_.w, rect_.h, at.x, at.y);
}

void ChatPlacement::move(Point to) {
    if (!hold_) return;
    const Point by = to - hold_->at;
    Rect wanted = rect_;
    if (!hold_->resizes()) wanted = hold_->rect.moved(by.x, by.y);
    if (hold_->right_edge) wanted.w = hold_->rect.w + by.x;
    if (hold_->lower_edge) wanted.h = hold_->rect.h + by.y;
    place(wanted);
    if (hold_->resizes()) log_line("[CHAT][RESIZE] mode={} size=({}x{})", hold_->mode(), rect_.w, rect_.h);
}

void ChatPlacement::release() {
    if (!hold_) return;
    if (hold_->resizes()) {
        log_line("[CHAT][RESIZE][END] size=({}x{})", rect_.w, rect_.h);
    } else {
        log_line("[CHAT][DRAG][END]");
    }
    hold_.reset();
}

// A box that grows beyond the edge of its room gives way to the other side.
Rect ChatPlacement::within_room(Rect wanted) const {
    wanted.w = bound(wanted.w, smallest_.w, room_.w);
    wanted.h = bound(wanted.h, smallest_.h, room_.h);
    wanted.x = bound(wanted.x, 0, room_.w - wanted.w);
    wanted.y = bound(wanted.y, 0, room_.h - wanted.h);
    return wanted;
}

} // namespace qm
