// New pictures from old ones. Each call takes time and memory: keep the result, under the id of the picture it was
// made from. For what changes every frame, see what Canvas::draw can do on its own.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image.h"

namespace qm {

// nearest: pixel art stays sharp. smooth: a side that grows mixes neighbours, on one that shrinks each pixel becomes
// the average of all that it covers.
enum class Scaling { nearest, smooth };

// A picture of another size, each side at least one pixel; no picture stays none.
Image scaled(const Image& image, Size size, Scaling scaling = Scaling::nearest);
// Half as large: each pixel is the average of four, many times quicker than `scaled` does it. An odd side loses its
// last pixel.
Image halved(const Image& image);
Image flipped(const Image& image, bool left_right, bool up_down = false);

// What lies under the mask's visible pixels, weaker where those are weaker. Beyond the mask nothing stays.
Image masked(const Image& image, const Image& mask, Point mask_at = {});
// The image on a transparent picture of another size, for instance to make frames equal.
Image placed(const Image& image, Size size, Point at);

// The solid pixels of a picture: those with an alpha above 127.
class SolidMask {
public:
    explicit SolidMask(const Image& image);

    Size size() const { return size_; }
    bool at(int x, int y) const {
        return x >= 0 && y >= 0 && x < size_.w && y < size_.h && solid_[std::size_t(y) * std::size_t(size_.w) + x];
    }
    int count() const { return count_; }

private:
    Size size_;
    int count_ = 0;
    std::vector<std::uint8_t> solid_;
};

} // namespace qm
