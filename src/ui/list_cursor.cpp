#include "ui/list_cursor.h"

namespace qm {

bool ListCursor::handle(const Event& event) {
    if (event.kind == Event::Kind::wheel) {
        scroll(-event.steps.y);
        return true;
    }
    if (event.kind != Event::Kind::key_down) return false;
    switch (event.key) {
        case Key::up:
            step(-1);
            return true;
        case Key::down:
            step(1);
            return true;
        case Key::page_up:
            choose(chosen_ - rows_);
            return true;
        case Key::page_down:
            choose(chosen_ + rows_);
            return true;
        case Key::home:
            choose(0);
            return true;
        case Key::end:
            choose(count_ - 1);
            return true;
        default:
            return false;
    }
}

Rect ListCursor::thumb(const Rect& track) const {
    if (count_ <= rows_) return {};
    const int height = std::max(8, track.h * rows_ / count_);
    return {track.x, track.y + (track.h - height) * first_ / (count_ - rows_), track.w, height};
}

} // namespace qm
