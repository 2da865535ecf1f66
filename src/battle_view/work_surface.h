#pragma once

#include <functional>

#include "engine/canvas.h"

namespace qm::battle_view {

// A picture in the making, on which a shape takes the place of what lies under it, opacity and all. No blend of a
// canvas does that, and it is how a panel gets more transparent than its own ground.
class WorkSurface {
public:
    using Shape = std::function<void(Canvas& stencil)>; // draws the shape in white

    explicit WorkSurface(Size size) : pixels_(size) {}

    void stamp(Rgba colour, const Shape& shape);
    // Both ends belong to the line.
    void line(int y, int from_x, int to_x, Rgba colour);
    // A shade is laid over what is there, where a line takes its place.
    void shade(int y, int from_x, int to_x, Rgba colour);
    // Nothing stays outside the shape.
    void cut_to(const Shape& shape);

    Image take() { return Image(std::move(pixels_)); }

private:
    Image stencil_of(const Shape& shape) const;
    std::span<Pixel> run(int y, int from_x, int to_x);

    Pixels pixels_;
};

} // namespace qm::battle_view
