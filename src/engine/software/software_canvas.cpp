#include "engine/software/software_canvas.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/pixel_rows.h"
#include "engine/sampling.h"

namespace qm {

namespace {

// What happens to a row of a picture before it is joined with what lies below.
class Colouring {
public:
    explicit Colouring(const DrawOptions& options)
        : colour_(to_pixel(Rgba(options.tint, options.alpha))), silhouette_(options.silhouette) {}

    bool changes() const { return silhouette_ || colour_ != 0xFFFFFFFF; }
    // The coloured row, or the row itself when there is nothing to do.
    const Pixel* apply(const Pixel* row, int count, std::vector<Pixel>& room) const {
        if (!changes()) return row;
        room.resize(std::size_t(count));
        (silhouette_ ? rows::shape : rows::modulate)(room.data(), row, colour_, count);
        return room.data();
    }

private:
    Pixel colour_;
    bool silhouette_;
};

bool needs_sampling(Size picture, const Rect& target, const DrawOptions& options) {
    return options.angle != 0 || (options.smooth && target.size() != picture);
}

// Where the filled part of a picture comes to lie when it is scaled and mirrored. A pixel too much does no harm.
Rect scaled_box(const Rect& filled, Size from, Size to, const DrawOptions& options) {
    if (from == to && !options.flip_x) return filled;
    const auto scale = [](int place, int old_side, int side) { return int(std::int64_t(place) * side / old_side); };
    const int left = scale(filled.x, from.w, to.w), right = std::min(to.w, scale(filled.right(), from.w, to.w) + 1);
    return {options.flip_x ? to.w - right : left, 0, right - left, to.h};
}

} // namespace

SoftwareCanvas::SoftwareCanvas(Size size) : Canvas(size), pixels_(size) {}

SoftwareCanvas::SoftwareCanvas(const Image& start) : SoftwareCanvas(start.size()) {
    for (int y = 0; y < start.height(); ++y) std::copy_n(start.row(y), start.width(), pixels_.row(y));
}

void SoftwareCanvas::clear(Rgba colour) { std::fill(pixels_.data.begin(), pixels_.data.end(), to_pixel(colour)); }

Image SoftwareCanvas::read() { return Image(pixels_); }

Image SoftwareCanvas::take() {
    Image result(std::move(pixels_));
    pixels_ = Pixels(size());
    return result;
}

void SoftwareCanvas::reset(Size size) {
    if (std::int64_t(size.w) * size.h > std::int64_t(pixels_.data.capacity())) {
        pixels_ = Pixels(size);
    } else {
        pixels_.size = size;
        pixels_.data.assign(std::size_t(size.w) * std::size_t(size.h), 0);
    }
    set_size(size);
}

void SoftwareCanvas::put_image(const Image& image, const Rect& target, const DrawOptions& options) {
    if (needs_sampling(image.size(), target, options)) {
        put_turned(image, target, options);
    } else {
        put_rows(image, image.visible(), target, options);
    }
}

void SoftwareCanvas::put_layer(const Pixels& layer, const Rect& target, const DrawOptions& options) {
    if (needs_sampling(layer.size, target, options)) {
        put_turned(layer, target, options);
    } else {
        put_rows(layer, {0, 0, layer.size.w, layer.size.h}, target, options);
    }
}

void SoftwareCanvas::put_darkness(const Plane& darkness, Point at, std::uint8_t strength) {
    const Rect shown = Rect(at.x, at.y, darkness.size.w, darkness.size.h).cut(clip());
    for (int y = shown.y; y < shown.bottom(); ++y) {
        rows::darken(pixels_.row(y) + shown.x, darkness.row(y - at.y) + (shown.x - at.x), strength, shown.w);
    }
}

void SoftwareCanvas::put_rows(const PixelView& image, const Rect& filled, const Rect& target,
                              const DrawOptions& options) {
    const bool as_it_is = target.size() == image.size() && !options.flip_x;
    const bool leans = !(options.lean == PointF{});
    const Colouring colouring(options);
    const auto join = rows::joiner(options.blend);

    // Empty margins are skipped, except where emptiness darkens or cuts out.
    const bool margins_matter = options.blend == Blend::multiply_rgb || options.blend == Blend::multiply_rgba;
    const Rect source = margins_matter ? Rect{0, 0, image.width(), image.height()} : filled;
    const Rect box = scaled_box(source, image.size(), target.size(), options);

    if (as_it_is && !leans && !options.flip_y && !colouring.changes()) {
        // Most sprites go this way, all their rows in one call.
        const Rect shown = box.moved(target.x, target.y).cut(clip());
        if (shown.empty()) return;
        join(pixels_.row(shown.y) + shown.x, pixels_.size.w, image.row(shown.y - target.y) + (shown.x - target.x),
             image.row_step(), shown.w, shown.h);
        return;
    }

    std::vector<int> columns;
    if (!as_it_is) {
        columns = nearest_steps(image.width(), target.w);
        if (options.flip_x) std::reverse(columns.begin(), columns.end());
    }

    const float top = float(target.y) + options.lean.y, height = float(target.bottom()) - top;
    if (height <= 0) return;
    const int first = std::max(clip().y, int(std::floor(std::min(top, float(target.y)))));
    const int end = std::min(clip().bottom(), target.bottom());
    int last_line = -1;
    const Pixel* ready = nullptr; // that line, as it is joined: an enlarged picture repeats it
    for (int y = first; y < end; ++y) {
        const float down = (float(y) + 0.5f - top) / height; // from 0 at the top edge to 1 at the bottom
        if (down < 0) continue;
        int line = target.h == image.height() && !leans ? y - target.y : int(down * float(image.height()));
        line = std::min(line, image.height() - 1);
        if (options.flip_y) line = image.height() - 1 - line;
        if (line < source.y || line >= source.bottom()) continue;

        const int shift = leans ? int(std::lround(options.lean.x * (1 - down))) : 0;
        const int left = std::max(clip().x, target.x + shift + box.x);
        const int right = std::min(clip().right(), target.x + shift + box.right());
        const int count = right - left;
        if (count <= 0) continue;

        const int skipped = left - target.x - shift;
        if (line != std::exchange(last_line, line) || leans) {
            const Pixel* from = image.row(line);
            if (!as_it_is) {
                row_.resize(std::size_t(count));
                const int* column = columns.data() + skipped;
                for (int i = 0; i < count; ++i) row_[std::size_t(i)] = from[column[i]];
            }
            ready = colouring.apply(as_it_is ? from + skipped : row_.data(), count, coloured_);
        }
        join(pixels_.row(y) + left, 0, ready, 0, count, 1);
    }
}

void SoftwareCanvas::put_turned(const PixelView& image, const Rect& target, const DrawOptions& options) {
    const PointF middle{float(target.x) + float(target.w) / 2, float(target.y) + float(target.h) / 2};
    const TurnedSampler sampler(image, middle, target.size(), options.angle, options.smooth, options.flip_x,
                                options.flip_y);
    const int reach = int(std::hypot(target.w, target.h) / 2) + 2;
    const Rect around{int(middle.x) - reach, int(middle.y) - reach, 2 * reach, 2 * reach};
    const Rect touched = (options.angle == 0 ? target : around).cut(clip());
    const Colouring colouring(options);
    const auto join = rows::joiner(options.blend);
    row_.resize(std::size_t(touched.w));
    for (int y = touched.y; y < touched.bottom(); ++y) {
        sampler.row(row_.data(), touched.x, y, touched.w);
        join(pixels_.row(y) + touched.x, 0, colouring.apply(row_.data(), touched.w, coloured_), 0, touched.w, 1);
    }
}

void SoftwareCanvas::put_rect(const Rect& rect, Rgba colour, Blend blend) {
    const Pixel pixel = to_pixel(colour);
    if (blend != Blend::alpha) {
        row_.assign(std::size_t(rect.w), pixel);
        rows::joiner(blend)(pixels_.row(rect.y) + rect.x, pixels_.size.w, row_.data(), 0, rect.w, rect.h);
        return;
    }
    for (int y = rect.y; y < rect.bottom(); ++y) {
        Pixel* below = pixels_.row(y) + rect.x;
        if (colour.a == 255) {
            std::fill_n(below, rect.w, pixel);
        } else {
            rows::fill_over(below, pixel, rect.w);
        }
    }
}

template <class AddPieces>
void SoftwareCanvas::put_shape(std::span<const PointF> points, Rgba colour, AddPieces add_pieces) {
    float left = 1e6f, top = 1e6f, right = -1e6f, bottom = -1e6f;
    for (const PointF& p : points) {
        left = std::min(left, p.x), right = std::max(right, p.x);
        top = std::min(top, p.y), bottom = std::max(bottom, p.y);
    }
    const auto whole = [](float value) { return int(std::clamp(value, -1e6f, 1e6f)); };
    const Rect box{whole(std::floor(left)), whole(std::floor(top)), whole(std::ceil(right)) - whole(std::floor(left)),
                   whole(std::ceil(bottom)) - whole(std::floor(top))};
    const Rect touched = box.cut(clip());
    if (touched.empty()) return;

    coverage_.begin(touched);
    add_pieces();
    const Pixel pixel = to_pixel(colour);
    coverage_.emit(
        [&](int x, int y, std::span<const std::uint8_t> strengths) {
            rows::cover(pixels_.row(y) + x, pixel, strengths.data(), int(strengths.size()));
        },
        [&](int x, int y, int count) {
            put_rect({x, y, count, 1}, colour, Blend::alpha);
        });
}

void SoftwareCanvas::put_polygon(std::span<const PointF> points, Rgba colour) {
    put_shape(points, colour, [&] { coverage_.add_polygon(points); });
}

void SoftwareCanvas::put_band(std::span<const PointF> edges, Rgba colour) {
    put_shape(edges, colour, [&] {
        for (std::size_t i = 0; i + 3 < edges.size(); i += 2) {
            const PointF piece[] = {edges[i], edges[i + 1], edges[i + 3], edges[i + 2]};
            coverage_.add_polygon(piece);
        }
    });
}

} // namespace qm
