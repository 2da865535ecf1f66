#pragma once

#include "engine/canvas.h"
#include "engine/software/coverage.h"

namespace qm {

class PixelView;

// Draws into memory: the screen of machines without OpenGL, and every picture that the game puts together itself.
//
//     SoftwareCanvas badge({32, 32});
//     badge.fill_circle({16, 16}, 15, gold);
//     const Image picture = badge.take();
class SoftwareCanvas final : public Canvas {
public:
    explicit SoftwareCanvas(Size size); // all transparent
    explicit SoftwareCanvas(const Image& start);

    void clear(Rgba colour = BLACK) override;
    Image read() override;
    // The finished picture, without a copy. The canvas is transparent again.
    Image take();
    // Makes the canvas transparent and of another size, in the memory that it had.
    void reset(Size size);
    const Pixels& pixels() const { return pixels_; }

private:
    void put_image(const Image& image, const Rect& target, const DrawOptions& options) override;
    void put_layer(const Pixels& layer, const Rect& target, const DrawOptions& options) override;
    void put_darkness(const Plane& darkness, Point at, std::uint8_t strength) override;
    void put_rect(const Rect& rect, Rgba colour, Blend blend) override;
    void put_polygon(std::span<const PointF> points, Rgba colour) override;
    void put_band(std::span<const PointF> edges, Rgba colour) override;

    // Outside of `filled` the picture is known to be transparent.
    void put_rows(const PixelView& image, const Rect& filled, const Rect& target, const DrawOptions& options);
    void put_turned(const PixelView& image, const Rect& target, const DrawOptions& options);
    template <class AddPieces>
    void put_shape(std::span<const PointF> points, Rgba colour, AddPieces add_pieces);

    Pixels pixels_;
    Coverage coverage_;
    std::vector<Pixel> row_, coloured_; // one row on its way, when it can't be taken from the picture as it is
};

} // namespace qm
