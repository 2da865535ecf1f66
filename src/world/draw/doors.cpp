#include "world/draw/doors.h"

namespace qm {
namespace {

constexpr Rgb LAMPLIGHT{255, 220, 130};
constexpr int BEAMS = 4, BEAM_ALPHA = 58; // they lie upon each other, the shortest in the middle

template <class Take>
void each_door_in_view(const FrameContext& frame, Take take) {
    const Rect tiles = frame.view.tiles();
    for (const auto& [x, y, cell] : frame.document().interactive()) {
        const DoorCell* door = cell.door();
        if (!door || !tiles.contains({x, y})) continue;
        take(*door, Tile{x, y}, frame.scene.doors.is_open(frame.scene.map.id(), frame.document(), {x, y}) == true);
    }
}

void draw_light_from(const FrameContext& frame, const Rect& door) {
    const auto side = static_cast<float>(door.w);
    const PointF threshold{static_cast<float>(door.x), static_cast<float>(door.bottom())};
    for (int i = 1; i <= BEAMS; ++i) {
        const float wider = side * 0.2f * static_cast<float>(i), longer = side * 0.4f * static_cast<float>(i);
        const PointF beam[] = {threshold + PointF{side * 0.12f, 0}, threshold + PointF{side * 0.88f, 0},
                               threshold + PointF{side + wider, longer}, threshold + PointF{-wider, longer}};
        frame.canvas.fill_polygon(beam, {LAMPLIGHT, BEAM_ALPHA});
    }
}

} // namespace

void draw_doors(const FrameContext& frame) {
    each_door_in_view(frame, [&](const DoorCell& door, Tile at, bool is_open) {
        const Rect place = frame.view.tile(static_cast<int>(at.x), static_cast<int>(at.y));
        if (is_open) return draw_light_from(frame, place);
        frame.canvas.draw(frame.scene.map.picture().tile(door.closed, frame.scene.now_ms), place);
    });
}

std::vector<Tile> lit_steps(const FrameContext& frame) {
    std::vector<Tile> steps;
    each_door_in_view(frame, [&](const DoorCell&, Tile at, bool is_open) {
        if (is_open) steps.push_back({at.x, at.y + 1});
    });
    return steps;
}

} // namespace qm
