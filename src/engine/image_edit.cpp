/*
 * Makes changed copies of images: resized, halved, mirrored, masked or pasted onto another size,
 * and a table of which pixels are solid. The functions write a fresh Pixels buffer row by row and
 * move it into an Image, so the source stays as it was; where nothing would change they return the
 * image they were given. Smooth scaling first works out with shares which source pixels feed a
 * target pixel, then adds them up in Sum, columns first and lines second.
 */
#include "engine/image_edit.h"

#include <algorithm>
#include <cmath>

#include "engine/pixel_math.h"
#include "engine/sampling.h"

namespace qm {

namespace {

// What goes into one pixel of a side that is scaled: some neighbours, with weights that make 65,536 together.
struct Share {
    int first;
    std::vector<std::uint32_t> weights;
};

// Shrinking weighs source pixels by the length they cover: from 3 to 2 the step is 1.5, so the
// first share is pixels 0 and 1 with 43,691 and 21,845. Growing mixes the two pixels around the
// target's centre: from 2 to 4, pixel 1 lies at 0.25 and takes 49,152 and 16,384.
std::vector<Share> shares(int from, int to) {
    constexpr double ALL = 65536;
    std::vector<Share> result;
    result.reserve(std::size_t(to));
    const double step = double(from) / to;
    for (int i = 0; i < to; ++i) {
        Share share;
        if (from > to) {
            const double begin = i * step, end = std::min<double>(from, begin + step);
            share.first = int(begin);
            for (int k = share.first; k < from && k < end; ++k) {
                const double covered = std::min<double>(end, k + 1) - std::max<double>(begin, k);
                share.weights.push_back(std::uint32_t(std::lround(covered / step * ALL)));
            }
        } else {
            const double middle = std::clamp((i + 0.5) * step - 0.5, 0.0, double(from - 1));
            // Stops one short of the last pixel, so that first + 1 stays inside. The last pixel
            // itself then comes out as weights 0 and 65,536; a side of one pixel gets a single
            // weight.
            share.first = std::min(int(middle), std::max(0, from - 2));
            const auto second = std::uint32_t(std::lround((middle - share.first) * ALL));
            share.weights = {std::uint32_t(ALL) - second};
            if (from > 1) share.weights.push_back(second);
        }
        // Rounding must not make an even colour lighter or darker.
        std::uint32_t sum = 0;
        // Three thirds round to 21,845 each and make 65,535, so the largest weight takes the
        // missing 1. If the sum is too large, the unsigned difference wraps and the addition wraps
        // it back.
        for (const std::uint32_t weight : share.weights) sum += weight;
        *std::max_element(share.weights.begin(), share.weights.end()) += std::uint32_t(ALL) - sum;
        result.push_back(std::move(share));
    }
    return result;
}

struct Sum {
    // Starting at half of 65,536 makes the final shift round to the nearest. With weights that
    // make 65,536 a channel reaches at most 255 * 65,536 + 32,768, which fits and comes out as
    // 255.
    std::uint32_t a = 32768, r = 32768, g = 32768, b = 32768;
    void add(Pixel p, std::uint32_t weight) {
        a += (p >> 24) * weight;
        r += (p >> 16 & 255) * weight;
        g += (p >> 8 & 255) * weight;
        b += (p & 255) * weight;
    }
    Pixel pixel() const { return a >> 16 << 24 | r >> 16 << 16 | g >> 16 << 8 | b >> 16; }
};

Pixels scale_smooth(const Image& image, Size size) {
    const auto columns = shares(image.width(), size.w), lines = shares(image.height(), size.h);
    // The picture in between has the new width but still the old height, since the second pass
    // needs the old lines.
    Pixels narrow({size.w, image.height()}), result(size);
    for (int y = 0; y < image.height(); ++y) {
        const Pixel* from = image.row(y);
        Pixel* to = narrow.row(y);
        for (int x = 0; x < size.w; ++x) {
            const Share& share = columns[std::size_t(x)];
            Sum sum;
            for (std::size_t k = 0; k < share.weights.size(); ++k)
                sum.add(from[share.first + int(k)], share.weights[k]);
            to[x] = sum.pixel();
        }
    }
    std::vector<Sum> sums;
    for (int y = 0; y < size.h; ++y) {
        const Share& share = lines[std::size_t(y)];
        sums.assign(std::size_t(size.w), {});
        for (std::size_t k = 0; k < share.weights.size(); ++k) {
            const Pixel* from = narrow.row(share.first + int(k));
            // Adding whole rows reads memory in order instead of jumping down a column for each
            // pixel.
            for (int x = 0; x < size.w; ++x) sums[std::size_t(x)].add(from[x], share.weights[k]);
        }
        std::transform(sums.begin(), sums.end(), result.row(y), [](const Sum& sum) { return sum.pixel(); });
    }
    return result;
}

constexpr Pixel average(Pixel a, Pixel b, Pixel c, Pixel d) {
    const auto of_pairs = [=](auto pair) {
        // Four channels make at most 1,020, and 2 more for rounding still fits into 16 bits, so
        // nothing spills into the other channel. The mask drops the bits that the shift moves down
        // from the upper one.
        return (pair(a) + pair(b) + pair(c) + pair(d) + 0x00020002) >> 2 & CHANNEL_PAIR;
    };
    return of_pairs(blue_red) | of_pairs(green_alpha) << 8;
}

} // namespace

Image scaled(const Image& image, Size size, Scaling scaling) {
    if (!image) return {};
    size = {std::max(1, size.w), std::max(1, size.h)};
    if (size == image.size()) return image;
    if (scaling == Scaling::smooth) return Image(scale_smooth(image, size));

    Pixels result(size);
    const std::vector<int> columns = nearest_steps(image.width(), size.w),
                           lines = nearest_steps(image.height(), size.h);
    for (int y = 0; y < size.h; ++y) {
        const Pixel* from = image.row(lines[std::size_t(y)]);
        std::transform(columns.begin(), columns.end(), result.row(y), [from](int x) { return from[x]; });
    }
    return Image(std::move(result));
}

Image halved(const Image& image) {
    // An image of 8 by 1 comes back unchanged, so a loop that halves until both sides are small
    // would not end.
    if (image.width() < 2 || image.height() < 2) return image;
    Pixels result({image.width() / 2, image.height() / 2});
    const int width = result.size.w;
    for (int y = 0; y < result.size.h; ++y) {
        const Pixel *upper = image.row(2 * y), *lower = image.row(2 * y + 1);
        Pixel* to = result.row(y);
        for (int x = 0; x < width; ++x) to[x] = average(upper[2 * x], upper[2 * x + 1], lower[2 * x], lower[2 * x + 1]);
    }
    return Image(std::move(result));
}

Image flipped(const Image& image, bool left_right, bool up_down) {
    if (!image || (!left_right && !up_down)) return image;
    Pixels result(image.size());
    for (int y = 0; y < image.height(); ++y) {
        const Pixel* from = image.row(up_down ? image.height() - 1 - y : y);
        if (left_right) {
            std::reverse_copy(from, from + image.width(), result.row(y));
        } else {
            std::copy_n(from, image.width(), result.row(y));
        }
    }
    return Image(std::move(result));
}

Image masked(const Image& image, const Image& mask, Point mask_at) {
    if (!image) return {};
    Pixels result(image.size());
    const Rect shared =
        Rect{mask_at.x, mask_at.y, mask.width(), mask.height()}.cut({0, 0, image.width(), image.height()});
    for (int y = shared.y; y < shared.bottom(); ++y) {
        for (int x = shared.x; x < shared.right(); ++x) {
            // Alpha and colours are weakened together: at a mask alpha of 128 a channel of 200
            // becomes 100. Pixels outside the shared part aren't written and stay transparent.
            result.row(y)[x] = weaker(image.at(x, y), mask.at(x - mask_at.x, y - mask_at.y) >> 24);
        }
    }
    return Image(std::move(result));
}

Image placed(const Image& image, Size size, Point at) {
    Pixels result(size);
    const Rect shared = Rect{at.x, at.y, image.width(), image.height()}.cut({0, 0, size.w, size.h});
    for (int y = shared.y; y < shared.bottom(); ++y) {
        // With at.x = -2 the shared part begins at 0 and the copy at the image's column 2, so what
        // sticks out is cut off.
        std::copy_n(image.row(y - at.y) + (shared.x - at.x), shared.w, result.row(y) + shared.x);
    }
    return Image(std::move(result));
}

SolidMask::SolidMask(const Image& image)
    : size_(image.size()), solid_(std::size_t(image.width()) * std::size_t(image.height())) {
    auto solid = solid_.begin();
    // The order has to be row by row, as at() looks a pixel up at y * width + x.
    for (int y = 0; y < size_.h; ++y) {
        for (int x = 0; x < size_.w; ++x) {
            *solid = image.at(x, y) >> 24 > 127;
            count_ += *solid++;
        }
    }
}

} // namespace qm
