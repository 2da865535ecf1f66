#include "battle_view/work_surface.h"

#include <algorithm>

#include "engine/pixel_math.h"
#include "engine/software/software_canvas.h"

namespace qm::battle_view {

Image WorkSurface::stencil_of(const Shape& shape) const {
    SoftwareCanvas stencil(pixels_.size);
    shape(stencil);
    return stencil.take();
}

std::span<Pixel> WorkSurface::run(int y, int from_x, int to_x) {
    const Rect inside = Rect(from_x, y, to_x - from_x + 1, 1).cut({0, 0, pixels_.size.w, pixels_.size.h});
    if (inside.empty()) return {};
    return {pixels_.row(y) + inside.x, std::size_t(inside.w)};
}

void WorkSurface::stamp(Rgba colour, const Shape& shape) {
    const Image stencil = stencil_of(shape);
    const Pixel ink = to_pixel(colour), *covered = stencil.row(0);
    for (Pixel& pixel : pixels_.data) {
        if (const std::uint32_t by = *covered++ >> 24) pixel = mixed(pixel, ink, by + by / 128);
    }
}

void WorkSurface::line(int y, int from_x, int to_x, Rgba colour) {
    std::ranges::fill(run(y, from_x, to_x), to_pixel(colour));
}

void WorkSurface::shade(int y, int from_x, int to_x, Rgba colour) {
    const Pixel ink = to_pixel(colour);
    for (Pixel& pixel : run(y, from_x, to_x)) pixel = over(pixel, ink);
}

void WorkSurface::cut_to(const Shape& shape) {
    const Image stencil = stencil_of(shape);
    const Pixel* covered = stencil.row(0);
    for (Pixel& pixel : pixels_.data) pixel = weaker(pixel, *covered++ >> 24);
}

} // namespace qm::battle_view
