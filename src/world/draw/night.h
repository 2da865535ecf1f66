#pragma once

#include "world/draw/frame.h"
#include "world/draw/round_lights.h"

namespace qm {

// The darkness, the lights in it, and the colours of dawn and dusk.
//
// Darkness is one byte a pixel, from which every lantern and lamp is subtracted in each frame. Lights grow with the
// night's strength as the darkness does, so all is reckoned for the full night and only laid on more weakly at dusk.
// The coloured glows of a map's lamps never move: they are put together once, in pieces, as the tiles are.
class NightPainter {
public:
    void draw(const FrameContext& frame);

    // The memory that the night keeps.
    std::size_t bytes() const { return darkness_.data.size() + lights_.bytes() + glows_.weight(); }

private:
    void fit(Size screen);
    void cut_lanterns(const FrameContext& frame);
    void cut_townsmen(const FrameContext& frame);
    void cut_lamps(const FrameContext& frame);
    void cut(const FrameContext& frame, PointF place, int radius, int alpha);

    void draw_glows(const FrameContext& frame, std::uint8_t strength);
    const Image* known_glows(const FrameContext& frame, Point piece);
    const Image& bake_glows(const FrameContext& frame, Point piece);
    void bake_ahead(const FrameContext& frame, const Rect& seen);

    Size screen_;
    Plane darkness_;
    RoundLights lights_{0};
    LruCache<std::uint64_t, Image> glows_{0}; // by map and piece; no picture where no lamp shines
};

} // namespace qm
