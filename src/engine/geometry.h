// Places on the screen. Rectangles hold their left and top edge and end before their right and bottom one.
#pragma once

#include <algorithm>

namespace qm {

struct Point {
    int x = 0, y = 0;
    bool operator==(const Point&) const = default;
    constexpr Point operator+(Point other) const { return {x + other.x, y + other.y}; }
    constexpr Point operator-(Point other) const { return {x - other.x, y - other.y}; }
};

struct Size {
    int w = 0, h = 0;
    bool operator==(const Size&) const = default;
    constexpr bool empty() const { return w <= 0 || h <= 0; }
};

struct Rect {
    int x = 0, y = 0, w = 0, h = 0;

    constexpr Rect() = default;
    constexpr Rect(int left, int top, int width, int height) : x(left), y(top), w(width), h(height) {}
    bool operator==(const Rect&) const = default;

    constexpr int right() const { return x + w; }
    constexpr int bottom() const { return y + h; }
    constexpr bool empty() const { return w <= 0 || h <= 0; }
    constexpr Point at() const { return {x, y}; }
    constexpr Size size() const { return {w, h}; }
    constexpr Point centre() const { return {x + w / 2, y + h / 2}; }
    constexpr bool contains(Point p) const { return p.x >= x && p.x < right() && p.y >= y && p.y < bottom(); }

    constexpr Rect moved(int dx, int dy) const { return {x + dx, y + dy, w, h}; }
    constexpr Rect inset(int by) const { return inset(by, by); }
    constexpr Rect inset(int dx, int dy) const { return {x + dx, y + dy, w - 2 * dx, h - 2 * dy}; }
    // What both rectangles share; empty (no width, no height) when they don't touch.
    constexpr Rect cut(const Rect& other) const {
        const int left = std::max(x, other.x), top = std::max(y, other.y);
        const int width = std::min(right(), other.right()) - left, height = std::min(bottom(), other.bottom()) - top;
        return width > 0 && height > 0 ? Rect{left, top, width, height} : Rect{left, top, 0, 0};
    }
    // The smallest rectangle around both; an empty one counts for nothing.
    constexpr Rect joined(const Rect& other) const {
        if (empty()) return other;
        if (other.empty()) return *this;
        const int left = std::min(x, other.x), top = std::min(y, other.y);
        return {left, top, std::max(right(), other.right()) - left, std::max(bottom(), other.bottom()) - top};
    }
};

constexpr Rect centred(Size size, Point centre) {
    return {centre.x - size.w / 2, centre.y - size.h / 2, size.w, size.h};
}

// A place between pixels: (0, 0) is the outer corner of the first pixel and (0.5, 0.5) its middle.
struct PointF {
    float x = 0, y = 0;
    bool operator==(const PointF&) const = default;
    constexpr PointF operator+(PointF other) const { return {x + other.x, y + other.y}; }
    constexpr PointF operator-(PointF other) const { return {x - other.x, y - other.y}; }
    constexpr PointF operator*(float by) const { return {x * by, y * by}; }
};

} // namespace qm
