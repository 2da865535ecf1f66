#include "front/town_view.h"

#include "base/log.h"

namespace qm {

void TownView::update(Tick now, Size size) {
    if (!town_ && now >= next_try_) {
        // Without its map there is no town, but one can log in all the same.
        guarded("[LOGIN] Login world bg init failed:", [&] {
            const Place view = login_view();
            town_.emplace(context_.world, view);
            log_line("[LOGIN] Login world bg init -> map='{}' at ({}, {})", view.map.text(), view.tile.x, view.tile.y);
        });
        next_try_ = now + 5s;
    }
    if (town_) guarded("[LOGIN] Login world bg update failed:", [&] { town_->update(now, size); });
}

void TownView::draw(Canvas& canvas, const Pointer&) {
    canvas.clear({5, 10, 24});
    if (town_) guarded("[LOGIN] Login world bg draw failed:", [&] { town_->draw(canvas); });
}

} // namespace qm
