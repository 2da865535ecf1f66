#include "ui/screens.h"

#include <algorithm>

namespace qm {

Screens::Opened Screens::open(ModalScreen& screen) {
    if (!open_.empty()) open_.back()->covered();
    open_.push_back(&screen);
    keys_.latch();
    first_moment_.begin();
    return {*this, screen};
}

void Screens::close(ModalScreen& screen) {
    std::erase(open_, &screen);
    keys_.latch();
    first_moment_.begin();
}

void Screens::follow_page() {
    if (!open_.empty()) first_moment_.turn_to(open_.back()->page());
}

void Screens::handle(const Event& event, const Viewport& viewport) {
    using Kind = Event::Kind;
    if (event.kind == Kind::mouse_move || event.kind == Kind::mouse_down || event.kind == Kind::mouse_up) {
        pointer_ = event.at;
    }
    follow_page();
    const bool swallowed = keys_.swallows(event) || first_moment_.refuses(event);
    keys_.watch(event);
    if (!swallowed && !open_.empty()) open_.back()->handle(event, {pointer_, viewport});
}

bool Screens::use_finger(const Event& event, const Viewport& viewport) {
    follow_page();
    return first_moment_.refuses(event) || (!open_.empty() && open_.back()->use_finger(event, viewport));
}

void Screens::update(Tick now, Size size) {
    for (ModalScreen* screen : open_) screen->update(now, size);
    follow_page();
    first_moment_.update(now);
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
