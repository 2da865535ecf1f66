#include "engine/canvas.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "engine/font.h"
#include "engine/software/software_canvas.h"

namespace qm {

namespace {

constexpr float RIGHT_ANGLE = std::numbers::pi_v<float> / 2;

PointF on_circle(float angle) { return {std::cos(angle), -std::sin(angle)}; }

// As many straight pieces for a full turn as keep within a twentieth of a pixel of the true curve.
int pieces_of_turn(float radius) {
    if (radius < 0.5f) return 8;
    const float half_piece = std::acos(1 - 0.05f / radius);
    return std::clamp(int(std::ceil(std::numbers::pi_v<float> / half_piece)), 8, 256);
}

bool is_whole(float value) { return value == std::floor(value) && std::abs(value) < 1e6f; }

// Calls `add(centre, radius, direction)` along the outline of a rounded rectangle, clockwise from the upper left.
template <class Add>
void walk_round_rect(const Rect& rect, Corners corners, Add add) {
    const float most = float(std::min(rect.w, rect.h)) / 2;
    const auto left = float(rect.x), top = float(rect.y), right = float(rect.right()), bottom = float(rect.bottom());
    const auto corner = [&](float radius, float x, float y, float to_right, float down, float angle) {
        radius = std::clamp(radius, 0.0f, most);
        const PointF centre{x + to_right * radius, y + down * radius};
        const int pieces = radius > 0 ? (pieces_of_turn(radius) + 3) / 4 : 1;
        for (int i = 0; i <= pieces; ++i) {
            add(centre, radius, on_circle(angle - RIGHT_ANGLE * float(i) / float(pieces)));
        }
    };
    corner(corners.top_left, left, top, 1, 1, 2 * RIGHT_ANGLE);
    corner(corners.top_right, right, top, -1, 1, RIGHT_ANGLE);
    corner(corners.bottom_right, right, bottom, -1, -1, 0);
    corner(corners.bottom_left, left, bottom, 1, -1, -RIGHT_ANGLE);
}

// The band of an ellipse's outline between two angles, in radians.
std::vector<PointF> ellipse_band(PointF centre, PointF radii, float width, float from, float to) {
    const float turn = std::abs(to - from) / (4 * RIGHT_ANGLE);
    const int pieces = std::max(1, int(std::ceil(turn * float(pieces_of_turn(std::max(radii.x, radii.y))))));
    const PointF inner{std::max(0.0f, radii.x - width), std::max(0.0f, radii.y - width)};
    std::vector<PointF> band;
    band.reserve(std::size_t(pieces + 1) * 2);
    for (int i = 0; i <= pieces; ++i) {
        const PointF d = on_circle(from + (to - from) * float(i) / float(pieces));
        band.push_back({centre.x + d.x * radii.x, centre.y + d.y * radii.y});
        band.push_back({centre.x + d.x * inner.x, centre.y + d.y * inner.y});
    }
    return band;
}

PointF middle(const Rect& rect) { return {float(rect.x) + float(rect.w) / 2, float(rect.y) + float(rect.h) / 2}; }

PointF unit(PointF along) {
    const float length = std::hypot(along.x, along.y);
    return length > 0 ? along * (1 / length) : PointF{};
}

// Both edges of a line of this width. At a turn they meet on the line that halves the angle; where that point would lie
// far out, the corner is cut.
std::vector<PointF> line_band(std::span<const PointF> named, float width, bool closed) {
    std::vector<PointF> points;
    for (const PointF& p : named) {
        const PointF place{p.x + 0.5f, p.y + 0.5f};
        if (points.empty() || !(points.back() == place)) points.push_back(place);
    }
    if (closed && points.size() > 1 && points.front() == points.back()) points.pop_back();
    const std::size_t count = points.size();
    if (count == 0) return {};
    if (count == 1) points.push_back(points.front());
    closed = closed && count > 2;
    if (!closed) {
        // Out to the far side of the first and last pixel.
        PointF begin = unit(points[0] - points[1]), end = unit(points.back() - points[points.size() - 2]);
        if (count == 1) begin = {-1, 0}, end = {1, 0};
        points.front() = points.front() + begin * 0.5f;
        points.back() = points.back() + end * 0.5f;
    }

    const std::size_t last = points.size() - 1;
    std::vector<PointF> band;
    band.reserve((points.size() + 1) * 2);
    for (std::size_t i = 0; i <= last; ++i) {
        const PointF before = i > 0 ? points[i - 1] : closed ? points[last] : points[0];
        const PointF after = i < last ? points[i + 1] : closed ? points[0] : points[last];
        PointF in = unit(points[i] - before), out = unit(after - points[i]);
        if (in == PointF{}) in = out;
        if (out == PointF{}) out = in;
        const PointF across{-(in.y + out.y) / 2, (in.x + out.x) / 2};
        const float squared = std::max(0.25f, across.x * across.x + across.y * across.y);
        const PointF side = across * (width / 2 / squared);
        band.push_back(points[i] - side);
        band.push_back(points[i] + side);
    }
    if (closed) band.insert(band.end(), {band[0], band[1]});
    return band;
}

void draw_emoji(Canvas& canvas, const Font& font, std::string_view text, Point at, std::uint8_t alpha) {
    for (const auto& [x, picture] : font.emoji_in(text)) canvas.draw(picture, {at.x + x, at.y}, {.alpha = alpha});
}

} // namespace

Canvas::Canvas(Size size) : size_(size), clip_(area()) {}

Canvas::~Canvas() = default;

void Canvas::set_size(Size size) {
    size_ = size;
    set_clip(area());
}

void Canvas::set_clip(const Rect& clip) {
    clip_ = clip.cut(area());
    clip_changed();
}

std::size_t Canvas::KeyHash::operator()(const PictureKey& key) const {
    std::size_t hash = std::hash<std::string_view>()(key.what);
    for (const int number : key.numbers) hash = hash * 1000003 + std::size_t(number);
    return hash;
}

Image Canvas::kept(const PictureKey& key, const std::function<Image()>& make) {
    if (const Image* known = kept_.find(key)) return *known;
    Image image = make();
    const std::size_t weight = std::size_t(image.width()) * std::size_t(image.height());
    return kept_.put(key, std::move(image), weight);
}

void Canvas::draw(const Image& image, Point at, const DrawOptions& options) {
    draw(image, {at.x, at.y, image.width(), image.height()}, options);
}

void Canvas::draw(const Image& image, const Rect& target, const DrawOptions& options) {
    if (image && would_show(target, options)) put_image(image, target, options);
}

void Canvas::draw_layer(Size size, const Rect& target, const DrawOptions& options,
                        const std::function<void(Canvas&)>& paint) {
    if (size.empty() || !would_show(target, options)) return;
    if (!layer_) layer_ = std::make_unique<SoftwareCanvas>(Size{});
    layer_->reset(size);
    paint(*layer_);
    put_layer(layer_->pixels(), target, options);
}

void Canvas::draw_layer(const Pixels& layer, const Rect& target, const DrawOptions& options) {
    if (!layer.size.empty() && would_show(target, options)) put_layer(layer, target, options);
}

void Canvas::darken(const Plane& darkness, Point at, std::uint8_t strength) {
    const Rect place{at.x, at.y, darkness.size.w, darkness.size.h};
    if (would_show(place, {.alpha = strength})) put_darkness(darkness, at, strength);
}

bool Canvas::would_show(const Rect& target, const DrawOptions& options) const {
    if (target.empty() || clip_.empty() || options.alpha == 0) return false;
    Rect touched = target;
    if (options.angle != 0) {
        const int reach = int(std::hypot(target.w, target.h) / 2) + 2;
        touched = {target.centre().x - reach, target.centre().y - reach, 2 * reach, 2 * reach};
    }
    if (!(options.lean == PointF{})) {
        touched = touched.inset(-int(std::abs(options.lean.x)) - 1, -int(std::abs(options.lean.y)) - 1);
    }
    return !touched.cut(clip_).empty();
}

void Canvas::fill(const Rect& rect, Rgba colour, Blend blend) {
    const Rect visible = rect.cut(clip_);
    if (!visible.empty() && (colour.a > 0 || blend != Blend::alpha)) put_rect(visible, colour, blend);
}

void Canvas::fill_round(const Rect& rect, Rgba colour, Corners corners) {
    if (rect.cut(clip_).empty() || colour.a == 0) return;
    std::vector<PointF> outline;
    walk_round_rect(rect, corners,
                    [&](PointF centre, float radius, PointF d) { outline.push_back(centre + d * radius); });
    put_polygon(outline, colour);
}

void Canvas::fill_ellipse(const Rect& rect, Rgba colour) {
    if (rect.cut(clip_).empty() || colour.a == 0) return;
    const PointF centre = middle(rect), radii{float(rect.w) / 2, float(rect.h) / 2};
    const int pieces = pieces_of_turn(std::max(radii.x, radii.y));
    std::vector<PointF> outline;
    for (int i = 0; i < pieces; ++i) {
        const PointF d = on_circle(4 * RIGHT_ANGLE * float(i) / float(pieces));
        outline.push_back({centre.x + d.x * radii.x, centre.y + d.y * radii.y});
    }
    put_polygon(outline, colour);
}

void Canvas::fill_circle(PointF centre, float radius, Rgba colour) {
    if (!(radius > 0) || colour.a == 0) return;
    const int pieces = pieces_of_turn(radius);
    std::vector<PointF> outline;
    for (int i = 0; i < pieces; ++i) {
        outline.push_back(centre + on_circle(4 * RIGHT_ANGLE * float(i) / float(pieces)) * radius);
    }
    put_polygon(outline, colour);
}

void Canvas::fill_polygon(std::span<const PointF> points, Rgba colour) {
    if (points.size() > 2 && colour.a > 0 && !clip_.empty()) put_polygon(points, colour);
}

void Canvas::frame(const Rect& rect, Rgba colour, float width, Corners corners) {
    if (rect.cut(clip_).empty() || colour.a == 0 || !(width > 0)) return;
    if (width * 2 >= float(std::min(rect.w, rect.h))) return fill_round(rect, colour, corners);
    const bool square =
        corners.top_left <= 0 && corners.top_right <= 0 && corners.bottom_right <= 0 && corners.bottom_left <= 0;
    if (square && is_whole(width)) {
        const int w = int(width);
        fill({rect.x, rect.y, rect.w, w}, colour);
        fill({rect.x, rect.bottom() - w, rect.w, w}, colour);
        fill({rect.x, rect.y + w, w, rect.h - 2 * w}, colour);
        fill({rect.right() - w, rect.y + w, w, rect.h - 2 * w}, colour);
        return;
    }
    std::vector<PointF> band;
    walk_round_rect(rect, corners, [&](PointF centre, float radius, PointF d) {
        band.push_back(centre + d * radius);
        if (radius > width) {
            band.push_back(centre + d * (radius - width));
        } else {
            // The inner edge has a plain corner, as far in as the line is wide.
            const float in = width - radius;
            const PointF m = middle(rect);
            band.push_back({centre.x + (centre.x < m.x ? in : -in), centre.y + (centre.y < m.y ? in : -in)});
        }
    });
    band.insert(band.end(), {band[0], band[1]});
    put_band(band, colour);
}

void Canvas::ellipse(const Rect& rect, Rgba colour, float width) {
    if (rect.cut(clip_).empty() || colour.a == 0 || !(width > 0)) return;
    put_band(ellipse_band(middle(rect), {float(rect.w) / 2, float(rect.h) / 2}, width, 0, 4 * RIGHT_ANGLE), colour);
}

void Canvas::circle(PointF centre, float radius, Rgba colour, float width) {
    if (!(radius > 0) || !(width > 0) || colour.a == 0 || clip_.empty()) return;
    put_band(ellipse_band(centre, {radius, radius}, width, 0, 4 * RIGHT_ANGLE), colour);
}

void Canvas::arc(const Rect& rect, float from, float to, Rgba colour, float width) {
    if (rect.cut(clip_).empty() || colour.a == 0 || !(width > 0)) return;
    const float degree = RIGHT_ANGLE / 90;
    put_band(ellipse_band(middle(rect), {float(rect.w) / 2, float(rect.h) / 2}, width, from * degree, to * degree),
             colour);
}

void Canvas::line(PointF from, PointF to, Rgba colour, float width) {
    const bool level = from.y == to.y, upright = from.x == to.x;
    const bool whole = is_whole(from.x) && is_whole(from.y) && is_whole(to.x) && is_whole(to.y) && is_whole(width);
    if ((level || upright) && whole && width > 0) {
        const int w = int(width), x = int(std::min(from.x, to.x)), y = int(std::min(from.y, to.y));
        const int length = int(std::abs(to.x - from.x) + std::abs(to.y - from.y)) + 1;
        fill(level ? Rect{x, y - (w - 1) / 2, length, w} : Rect{x - (w - 1) / 2, y, w, length}, colour);
        return;
    }
    const PointF ends[] = {from, to};
    lines(ends, colour, width);
}

void Canvas::lines(std::span<const PointF> points, Rgba colour, float width, bool closed) {
    if (points.empty() || colour.a == 0 || !(width > 0) || clip_.empty()) return;
    put_band(line_band(points, width, closed), colour);
}

void Canvas::put_text(std::string_view text, const Image& picture, Point at, const DrawOptions& options) {
    draw(picture, at, options);
    const Rect place = Rect(at.x, at.y, picture.width(), picture.height()).cut(clip_);
    if (watcher_ && !place.empty()) watcher_(text, place);
}

void Canvas::text(const Font& font, std::string_view text, Point at, Rgba colour, Align align) {
    const Image picture = font.picture(text);
    if (align == Align::centre) at.x -= picture.width() / 2;
    if (align == Align::right) at.x -= picture.width();
    put_text(text, picture, at, {.alpha = colour.a, .tint = colour.rgb()});
    draw_emoji(*this, font, text, at, colour.a);
}

void Canvas::text_in(const Font& font, std::string_view text, const Rect& rect, Rgba colour) {
    this->text(font, text, centred(font.picture(text).size(), rect.centre()).at(), colour);
}

void Canvas::outlined_text(const Font& font, std::string_view text, Point at, Rgba colour, Align align, int edge,
                           Rgb edge_colour) {
    const Image picture = font.outlined_picture(text, colour.rgb(), edge_colour, edge);
    const int letters = picture.width() - 2 * edge;
    if (align == Align::centre) at.x -= letters / 2;
    if (align == Align::right) at.x -= letters;
    put_text(text, picture, {at.x - edge, at.y - edge}, {.alpha = colour.a});
    draw_emoji(*this, font, text, at, colour.a);
}

} // namespace qm
