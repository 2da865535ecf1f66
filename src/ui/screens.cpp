/*
 * Keeps a stack of borrowed screens and passes events to the topmost, after filters for held keys,
 * double clicks and early answers. Opening or closing a screen resets those filters, as they
 * describe the topmost one. The question is read again before events are judged and after updates,
 * so a new one starts its waiting time at once.
 */
#include "ui/screens.h"

#include <algorithm>
#include <utility>

namespace qm {

Screens::Opened Screens::open(ModalScreen& screen) {
    if (!open_.empty()) open_.back()->let_go();
    open_.push_back(&screen);
    change_topmost();
    return {*this, screen};
}

void Screens::close(ModalScreen& screen) {
    // Erased by address, not popped, so a screen below the topmost may close first.
    std::erase(open_, &screen);
    if (!open_.empty()) open_.back()->let_go();
    change_topmost();
}

void Screens::change_topmost() {
    keys_.latch();
    first_moment_ = {};
    clicked_page_.reset();
}

void Screens::follow_question() {
    if (!open_.empty()) first_moment_.ask(open_.back()->question());
}

bool Screens::opened_by_click(const Event& event) {
    if (!is_left_press(event) || open_.empty()) return false;
    // Remembered at single clicks too, or the second click would have nothing to compare with. On
    // a screen not clicked before, `before` is empty and differs from any page, so the second half
    // of a double click is refused there.
    const std::optional<std::string> before = std::exchange(clicked_page_, open_.back()->page());
    return double_click_.ends_with(event) && before != clicked_page_;
}

void Screens::handle(const Event& event, const Viewport& viewport) {
    using Kind = Event::Kind;
    if (event.kind == Kind::mouse_move || event.kind == Kind::mouse_down || event.kind == Kind::mouse_up) {
        pointer_ = event.at;
    }
    follow_question();
    const bool swallowed = keys_.swallows(event) || opened_by_click(event) || first_moment_.refuses(event);
    // After `swallows`, which must judge by the keys as they were before this event.
    keys_.watch(event);
    if (!swallowed && !open_.empty()) open_.back()->handle(event, {pointer_, viewport});
}

bool Screens::use_finger(const Event& event, const Viewport& viewport) {
    follow_question();
    return first_moment_.refuses(event) || (!open_.empty() && open_.back()->use_finger(event, viewport));
}

void Screens::update(Tick now, Size size) {
    // Covered screens go on running. They come before the question is read, since an update may
    // raise one.
    for (ModalScreen* screen : open_) screen->update(now, size);
    follow_question();
    first_moment_.update(now);
    double_click_.update(now);
}

void Screens::draw(Canvas& canvas, const Viewport& viewport) {
    if (open_.empty()) return canvas.clear();
    // Buttons light up only for who can press them.
    const Pointer pointer{pointer_, viewport}, nowhere{{-1, -1}, viewport};
    open_.front()->draw(canvas, open_.size() > 1 ? nowhere : pointer);
    if (open_.size() > 1) open_.back()->draw(canvas, pointer);
}

std::optional<Rect> Screens::text_field() const { return open_.empty() ? std::nullopt : open_.back()->text_field(); }

} // namespace qm
