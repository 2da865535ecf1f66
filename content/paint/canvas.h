// A small picture to draw on, made for pixel art: whole numbers, no smoothing, every call clipped to the edges.
// Art is drawn at half size and written doubled, so that one drawn pixel covers 2 x 2 pixels of the screen.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "output/place.h"
#include "paint/palette.h"

namespace paint {

struct Point {
    int x = 0, y = 0;
    friend constexpr Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr bool operator==(Point, Point) = default;
};

class Canvas {
public:
    Canvas(int width, int height, Colour fill = CLEAR)
        : width_(width), height_(height), pixels_(static_cast<std::size_t>(width) * height, fill) {}

    int width() const { return width_; }
    int height() const { return height_; }
    bool inside(int x, int y) const { return x >= 0 && y >= 0 && x < width_ && y < height_; }

    Colour get(int x, int y) const { return inside(x, y) ? pixels_[index(x, y)] : CLEAR; }
    void set(int x, int y, Colour colour) {
        if (inside(x, y)) pixels_[index(x, y)] = colour;
    }

    void fill(Colour colour) { pixels_.assign(pixels_.size(), colour); }
    void rect(int x, int y, int w, int h, Colour colour);
    void line(Point from, Point to, Colour colour, int thickness = 1);
    void ellipse(int left, int top, int w, int h, Colour colour);  // fills the box w x h, even sizes included
    void polygon(const std::vector<Point>& corners, Colour colour);

    // Draws a picture out of text: each letter stands for a colour, a blank or '.' leaves the pixel as it is.
    void sketch(int x, int y, const std::vector<std::string_view>& rows, const std::function<Colour(char)>& ink);

    // Copies the other canvas's visible pixels; half-transparent ones are mixed in.
    void draw(const Canvas& other, int x, int y, bool mirrored = false);

    // A one-pixel line around everything painted, on the pixels that are still empty.
    void outline(Colour colour);
    void replace(Colour from, Colour to);
    void recolour(const Ramp& from, const Ramp& to);

    Canvas part(int x, int y, int w, int h) const;
    Canvas mirrored() const;
    Canvas scaled(int factor) const;

    const std::vector<Colour>& pixels() const { return pixels_; }

private:
    std::size_t index(int x, int y) const { return static_cast<std::size_t>(y) * width_ + x; }

    int width_, height_;
    std::vector<Colour> pixels_;
};

// A picture as a PNG file: the same bytes for the same picture, on every machine.
std::string png(const Canvas& picture);
// Reads a picture that png() wrote.
Canvas read_png(std::string_view bytes);
void write_png(const output::Place& file, const Canvas& picture);

// Chance that is the same on every machine and in every run: seed it with the name of what is being drawn.
class Dice {
public:
    explicit Dice(std::string_view name);
    int below(int end);                         // 0 .. end-1
    int between(int low, int high) { return low + below(high - low + 1); }
    bool chance(int percent) { return below(100) < percent; }

private:
    std::uint64_t state_;
};

}  // namespace paint
