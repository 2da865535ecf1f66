#pragma once

#include <cstdint>

#include "base/lru_cache.h"
#include "play/panel.h"
#include "ui/click_areas.h"

namespace qm {

class MapPicture;

// The whole map in the upper left corner with its name, a dot for everybody on it and two buttons that zoom.
class Minimap final : public Panel {
public:
    explicit Minimap(Play& play) : Panel(play, "MINIMAP") {}

    void toggle();

    Grip grip() const override { return shown_ ? Grip::fixture : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    void draw_name(Canvas& canvas) const;
    void draw_buttons(Canvas& canvas, const Pointer& pointer);

    bool shown_ = true;
    double zoom_ = 1;
    ClickAreas<double> buttons_;                 // by how much each one changes the zoom
    LruCache<std::uint64_t, Image> pictures_{4}; // by the id of the map's picture
};

// A map in miniature, as large as fits into `room`.
Image miniature_of(const MapPicture& map, Size room);

} // namespace qm
