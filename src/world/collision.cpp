#include "world/collision.h"

namespace qm {

void Collision::refresh(const MapState& map, const DoorStates& doors, const Townspeople& people) {
    const MapDocument& document = map.document();
    ++revision_;
    width_ = document.width();
    height_ = document.height();
    blocked_.assign(static_cast<std::size_t>(width_ * height_), false);
    const auto block = [this](std::int64_t x, std::int64_t y) {
        if (x >= 0 && y >= 0 && x < width_ && y < height_) blocked_[static_cast<std::size_t>(y * width_ + x)] = true;
    };
    for (int y = 0; y < document.height(); ++y) {
        for (int x = 0; x < document.width(); ++x) {
            if (document.collision(x, y)) block(x, y);
        }
    }
    for (const auto& [x, y, cell] : document.interactive()) {
        if (doors.is_open(map.id(), document, {x, y}) == false) block(x, y);
    }
    for (const Townsman& townsman : people.all()) {
        if (townsman.stationary && townsman.place.map == map.id()) block(townsman.place.tile.x, townsman.place.tile.y);
    }
}

} // namespace qm
