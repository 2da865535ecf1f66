#include "engine/software/frame_scaler.h"

#include <algorithm>
#include <cmath>

#include "engine/pixel_math.h"

namespace qm {

namespace {

// Channel by channel in 16 bits, of which a processor takes more at a time than of whole pixels.
void mix(Pixel* out, const Pixel* first, const Pixel* second, std::uint32_t weight, int count) {
    const auto* a = reinterpret_cast<const std::uint8_t*>(first);
    const auto* b = reinterpret_cast<const std::uint8_t*>(second);
    auto* to = reinterpret_cast<std::uint8_t*>(out);
    const auto of_b = std::uint16_t(weight), of_a = std::uint16_t(256 - weight);
    for (int i = 0; i < count * 4; ++i) to[i] = std::uint8_t(std::uint16_t(a[i] * of_a + b[i] * of_b + 128) >> 8);
}

} // namespace

// As if the frame first grew by the next whole step and then shrank smoothly.
std::vector<FrameScaler::Source> FrameScaler::sources(int from, int to) {
    const int step = std::max(1, (to + from - 1) / from), grown = from * step;
    std::vector<Source> result;
    result.reserve(std::size_t(to));
    for (int i = 0; i < to; ++i) {
        const double middle = (i + 0.5) * grown / to - 0.5, left = std::floor(middle);
        const int first = std::clamp(int(left), 0, grown - 1) / step;
        const int second = std::clamp(int(left) + 1, 0, grown - 1) / step;
        result.push_back({first, second, first == second ? 0 : std::uint32_t(std::lround((middle - left) * 256))});
    }
    return result;
}

void FrameScaler::begin(const Pixels& frame, Size shown) {
    frame_ = &frame;
    for (Widened& widened : widened_) widened.row = -1;
    if (frame.size == from_ && shown == to_) return;
    from_ = frame.size;
    to_ = shown;
    rows_ = sources(from_.h, to_.h);
    columns_.clear();
    seams_.clear();
    for (const Source& source : sources(from_.w, to_.w)) {
        if (source.weight > 0) seams_.push_back({int(columns_.size()), source.second, source.weight});
        columns_.push_back(source.first);
    }
    for (Widened& widened : widened_) widened.pixels.resize(columns_.size());
}

void FrameScaler::row(Pixel* out, int y) {
    const Source source = rows_[std::size_t(y)];
    const Pixel* first = widened(source.first);
    if (source.weight == 0) {
        std::copy_n(first, to_.w, out);
        return;
    }
    mix(out, first, widened(source.second), source.weight, to_.w);
}

const Pixel* FrameScaler::widened(int y) {
    const Pixel* from = frame_->row(y);
    if (from_.w == to_.w) return from;
    Widened& to = widened_[y % 2];
    Pixel* pixels = to.pixels.data();
    if (std::exchange(to.row, y) == y) return pixels;
    for (std::size_t x = 0; x < columns_.size(); ++x) pixels[x] = from[columns_[x]];
    for (const Seam& seam : seams_) pixels[seam.at] = mixed(pixels[seam.at], from[seam.second], seam.weight);
    return pixels;
}

} // namespace qm
