#include "engine/sampling.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/pixel_math.h"
#include "engine/pixel_rows.h"

namespace qm {

namespace {

// Of the places `start + i * step`, keeps those that lie on a side of this length or close to it.
void narrow_to_picture(int& begin, int& end, float start, float step, int length) {
    if (step == 0) return;
    const double enters = (-2.0 - start) / step, leaves = (length + 2.0 - start) / step;
    begin = int(std::clamp<double>(std::min(enters, leaves), begin, end));
    end = int(std::clamp<double>(std::max(enters, leaves) + 1, begin, end));
}

} // namespace

std::vector<int> nearest_steps(int from, int to) {
    std::vector<int> result(std::size_t(to), 0);
    for (int i = 0; i < to; ++i)
        result[std::size_t(i)] = int((2 * std::int64_t(i) + 1) * from / (2 * std::int64_t(to)));
    return result;
}

TurnedSampler::TurnedSampler(const PixelView& image, PointF middle, Size size, float degrees, bool smooth, bool flip_x,
                             bool flip_y)
    : image_(image), middle_(middle), smooth_(smooth), straight_(degrees == 0) {
    const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
    const double wide = double(image.width()) / (flip_x ? -size.w : size.w);
    const double high = double(image.height()) / (flip_y ? -size.h : size.h);
    along_x_ = float(c * wide);
    along_y_ = float(s * high);
    down_x_ = float(-s * wide);
    down_y_ = float(c * high);
}

Pixel TurnedSampler::sample(float x, float y) const {
    if (!smooth_) return pixel(int(std::floor(x)), int(std::floor(y)));
    const int left = int(std::floor(x)), top = int(std::floor(y));
    const auto to_right = std::uint32_t((x - float(left)) * 256), to_bottom = std::uint32_t((y - float(top)) * 256);
    const auto column = [&](int at) { return mixed(pixel(at, top), pixel(at, top + 1), to_bottom); };
    return mixed(column(left), column(left + 1), to_right);
}

void TurnedSampler::row(Pixel* out, int x, int y, int count) const {
    const float from_x = float(x) + 0.5f - middle_.x, from_y = float(y) + 0.5f - middle_.y;
    // A mixture is made of the pixels whose middles are nearest.
    const float back = smooth_ ? 0.5f : 0;
    const float start_x = float(image_.width()) / 2 + from_x * along_x_ + from_y * down_x_ - back;
    const float start_y = float(image_.height()) / 2 + from_x * along_y_ + from_y * down_y_ - back;
    const auto x_at = [&](int i) { return start_x + float(i) * along_x_; };
    const auto y_at = [&](int i) { return start_y + float(i) * along_y_; };

    // Most places lie well within the picture and need no look at its edges.
    const int rim = smooth_ ? 2 : 1;
    const auto is_inside = [&](int i) {
        return x_at(i) >= 1 && y_at(i) >= 1 && x_at(i) < float(image_.width() - rim) &&
               y_at(i) < float(image_.height() - rim);
    };
    int begin = 0, end = count;
    // And the corners that a turned picture leaves free need no look at all.
    if (!straight_) {
        narrow_to_picture(begin, end, start_x, along_x_, image_.width());
        narrow_to_picture(begin, end, start_y, along_y_, image_.height());
        std::fill(out, out + begin, 0);
        std::fill(out + end, out + count, 0);
    }
    for (; begin < end && !is_inside(begin); ++begin) out[begin] = sample(x_at(begin), y_at(begin));
    for (; begin < end && !is_inside(end - 1); --end) out[end - 1] = sample(x_at(end - 1), y_at(end - 1));
    if (begin == end) return;
    const auto parts = [](float value) { return int(std::lround(value * 65536)); };
    const rows::Way way{parts(x_at(begin)), parts(y_at(begin)), parts(along_x_), parts(along_y_)};
    (smooth_ ? rows::follow_smoothly : rows::follow)(out + begin, image_.row(0), image_.row_step(), way, end - begin);
}

} // namespace qm
