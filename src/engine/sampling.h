// Which pixel of a picture is seen at which place of another size or angle.
#pragma once

#include <vector>

#include "engine/image.h"

namespace qm {

// For each of `to` pixels the one of `from` that lies at its middle.
std::vector<int> nearest_steps(int from, int to);

// A look at rows of pixels, whether they are a finished picture or still open to change. The pixels must outlive it.
class PixelView {
public:
    PixelView(const Image& image) : first_(image.row(0)), step_(image.row_step()), size_(image.size()) {}
    PixelView(const Pixels& pixels) : first_(pixels.row(0)), step_(pixels.size.w), size_(pixels.size) {}

    int width() const { return size_.w; }
    int height() const { return size_.h; }
    Size size() const { return size_; }
    const Pixel* row(int y) const { return first_ + std::ptrdiff_t(y) * step_; }
    int row_step() const { return step_; }
    Pixel at(int x, int y) const { return row(y)[x]; }

private:
    const Pixel* first_;
    int step_;
    Size size_;
};

// Rows of a picture that is scaled and turned about its middle.
class TurnedSampler {
public:
    // The picture's middle comes to lie at `middle`; `size` is its size before it is turned.
    TurnedSampler(const PixelView& image, PointF middle, Size size, float degrees, bool smooth, bool flip_x = false,
                  bool flip_y = false);

    // The pixels from (x, y) to the right; transparent beyond the picture.
    void row(Pixel* out, int x, int y, int count) const;

private:
    Pixel sample(float x, float y) const;
    Pixel pixel(int x, int y) const {
        const bool inside = x >= 0 && y >= 0 && x < image_.width() && y < image_.height();
        if (inside) return image_.at(x, y);
        // Turned edges fade out; straight ones stay firm, or a backdrop would get a dark rim.
        return straight_ ? image_.at(std::clamp(x, 0, image_.width() - 1), std::clamp(y, 0, image_.height() - 1)) : 0;
    }

    PixelView image_;
    PointF middle_;
    float along_x_, along_y_, down_x_, down_y_; // the step in the picture for one step right and one step down
    bool smooth_, straight_;
};

} // namespace qm
