#pragma once

#include <vector>

#include "engine/image.h"

namespace qm {

// The finished frame in the size in which the window shows it, a row at a time. The picture is as sharp as a graphics
// card's (gl/gl_display.cpp): a pixel keeps its full colour, and only where two of them meet within one of the window's
// does that one show both.
class FrameScaler {
public:
    // Takes the frame that the next rows show. It must outlive them.
    void begin(const Pixels& frame, Size shown);
    // One row of the window. Quickest from the top down.
    void row(Pixel* out, int y);

private:
    // Where a row or column of the window comes from: `weight` of 256 parts are of `second`.
    struct Source {
        int first = 0, second = 0;
        std::uint32_t weight = 0;
    };
    struct Seam {
        int at = 0, second = 0;
        std::uint32_t weight = 0;
    };
    // One of the frame's rows, as wide as the window. It lasts until the one after the next is asked for.
    struct Widened {
        int row = -1;
        std::vector<Pixel> pixels;
    };

    static std::vector<Source> sources(int from, int to);
    const Pixel* widened(int y);

    const Pixels* frame_ = nullptr;
    Size from_, to_;
    std::vector<Source> rows_;
    std::vector<int> columns_;
    std::vector<Seam> seams_; // the window's columns that show two of the frame's
    Widened widened_[2];
};

} // namespace qm
