#pragma once

#include <optional>

#include "engine/software/software_canvas.h"
#include "world/draw/ambient_art.h"
#include "world/draw/frame.h"

namespace qm {

// The flames around players who have an aura, and the arcs that crackle over them while they stand. It lives for one
// frame, in which all have the same arc: that is painted once, and cut to each one's outline.
class AuraPainter {
public:
    explicit AuraPainter(const FrameContext& frame) : frame_(frame) {}

    // Draws the aura in front of the figure, whose feet are at `ground` on the screen. Nothing for one who has no aura.
    void draw(const PlayerFigure& figure, const Pose& pose, Point ground);

private:
    void draw_flames(const AmbientArt::AuraFrame& flames, std::size_t number, int side, Point ground) const;
    void draw_arc(const Image& shape, Point feet, int side, Point ground);

    const FrameContext& frame_;
    std::optional<SoftwareCanvas> arc_;
};

} // namespace qm
