#include "panels/chat/placement.h"

#include "base/log.h"
#include "base/numbers.h"

namespace qm {
namespace {

constexpr int LEAST_WIDTH = 320, EDGE = 12;
constexpr Size FIRST{400, 260};

} // namespace

ChatPlacement::ChatPlacement(Size screen, int least_height)
    : smallest_{LEAST_WIDTH, least_height}, screen_(screen), rect_(10, screen.h - 10 - FIRST.h, FIRST.w, FIRST.h) {}

void ChatPlacement::fit(Size screen) {
    if (screen == screen_) return;
    screen_ = screen;
    clamp_to_screen();
}

void ChatPlacement::move_beside(const Rect& other) {
    rect_.x = other.right() + std::max(10, other.w * 6 / 100);
    rect_.y = other.y;
    clamp_to_screen();
}

void ChatPlacement::resize(const Rect& wanted) {
    hold_.reset();
    rect_ = centred({std::max(wanted.w, smallest_.w), std::max(wanted.h, smallest_.h)}, wanted.centre());
    clamp_to_screen();
}

void ChatPlacement::grab(Point at) {
    hold_ = Hold{at, rect_, at.x >= rect_.right() - EDGE, at.y >= rect_.bottom() - EDGE};
    if (!hold_->resizes()) return log_line("[CHAT][DRAG][START] offset=({},{})", at.x - rect_.x, at.y - rect_.y);
    log_line("[CHAT][RESIZE][START] mode={} size=({}x{}) at=({},{})", hold_->mode(), rect_.w, rect_.h, at.x, at.y);
}

void ChatPlacement::move(Point to) {
    if (!hold_) return;
    const Point by = to - hold_->at;
    if (!hold_->resizes()) rect_ = hold_->rect.moved(by.x, by.y);
    if (hold_->right_edge) rect_.w = hold_->rect.w + by.x;
    if (hold_->lower_edge) rect_.h = hold_->rect.h + by.y;
    clamp_to_screen();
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

// A box that grows beyond the edge of the screen gives way to the other side.
void ChatPlacement::clamp_to_screen() {
    rect_.w = bound(rect_.w, smallest_.w, screen_.w);
    rect_.h = bound(rect_.h, smallest_.h, screen_.h);
    rect_.x = bound(rect_.x, 0, screen_.w - rect_.w);
    rect_.y = bound(rect_.y, 0, screen_.h - rect_.h);
}

} // namespace qm
