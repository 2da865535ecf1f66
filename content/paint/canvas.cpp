#include "canvas.h"

#include <zlib.h>

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <string>

namespace paint {

void Canvas::rect(int x, int y, int w, int h, Colour colour) {
    for (int row = std::max(y, 0); row < std::min(y + h, height_); ++row)
        for (int column = std::max(x, 0); column < std::min(x + w, width_); ++column) pixels_[index(column, row)] = colour;
}

void Canvas::line(Point from, Point to, Colour colour, int thickness) {
    const int dx = std::abs(to.x - from.x), dy = -std::abs(to.y - from.y);
    const int step_x = from.x < to.x ? 1 : -1, step_y = from.y < to.y ? 1 : -1;
    for (int error = dx + dy;;) {
        rect(from.x - (thickness - 1) / 2, from.y - (thickness - 1) / 2, thickness, thickness, colour);
        if (from == to) return;
        const int doubled = 2 * error;
        if (doubled >= dy) error += dy, from.x += step_x;
        if (doubled <= dx) error += dx, from.y += step_y;
    }
}

void Canvas::ellipse(int left, int top, int w, int h, Colour colour) {
    // Pixel centres are compared with the curve in doubled coordinates, which keeps even widths symmetric.
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            const long long across = 2LL * x + 1 - w, down = 2LL * y + 1 - h;
            if (across * across * h * h + down * down * w * w <= 1LL * w * w * h * h) set(left + x, top + y, colour);
        }
}

void Canvas::polygon(const std::vector<Point>& corners, Colour colour) {
    if (corners.empty()) return;
    const auto [low, high] = std::minmax_element(corners.begin(), corners.end(), [](Point a, Point b) { return a.y < b.y; });
    for (int y = low->y; y <= high->y; ++y) {
        std::vector<int> crossings;
        for (std::size_t i = 0; i < corners.size(); ++i) {
            Point a = corners[i], b = corners[(i + 1) % corners.size()];
            if (a.y > b.y) std::swap(a, b);
            if (y < a.y || y >= b.y) continue;
            crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
        }
        std::sort(crossings.begin(), crossings.end());
        for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) rect(crossings[i], y, crossings[i + 1] - crossings[i] + 1, 1, colour);
    }
    for (std::size_t i = 0; i < corners.size(); ++i) line(corners[i], corners[(i + 1) % corners.size()], colour);
}

void Canvas::sketch(int x, int y, const std::vector<std::string_view>& rows, const std::function<Colour(char)>& ink) {
    for (std::size_t row = 0; row < rows.size(); ++row)
        for (std::size_t column = 0; column < rows[row].size(); ++column)
            if (const char letter = rows[row][column]; letter != ' ' && letter != '.')
                set(x + static_cast<int>(column), y + static_cast<int>(row), ink(letter));
}

void Canvas::draw(const Canvas& other, int x, int y, bool mirrored) {
    for (int row = 0; row < other.height_; ++row)
        for (int column = 0; column < other.width_; ++column) {
            const Colour top = other.get(mirrored ? other.width_ - 1 - column : column, row);
            if (top.a == 0 || !inside(x + column, y + row)) continue;
            Colour& below = pixels_[index(x + column, y + row)];
            if (top.a == 255 || below.a == 0) {
                below = top;
                continue;
            }
            const int alpha = top.a + below.a * (255 - top.a) / 255;
            const auto mix = [&](int over, int under) {
                return static_cast<std::uint8_t>((over * top.a + under * below.a * (255 - top.a) / 255) / alpha);
            };
            below = {mix(top.r, below.r), mix(top.g, below.g), mix(top.b, below.b), static_cast<std::uint8_t>(alpha)};
        }
}

void Canvas::outline(Colour colour) {
    const Canvas before = *this;
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            if (before.get(x, y).a == 0 &&
                (before.get(x - 1, y).a || before.get(x + 1, y).a || before.get(x, y - 1).a || before.get(x, y + 1).a))
                set(x, y, colour);
}

void Canvas::replace(Colour from, Colour to) { std::replace(pixels_.begin(), pixels_.end(), from, to); }

void Canvas::recolour(const Ramp& from, const Ramp& to) {
    for (Colour& pixel : pixels_)
        if (const auto step = std::find(from.begin(), from.end(), pixel); step != from.end()) pixel = to[step - from.begin()];
}

Canvas Canvas::part(int x, int y, int w, int h) const {
    Canvas cut(w, h);
    for (int row = 0; row < h; ++row)
        for (int column = 0; column < w; ++column) cut.set(column, row, get(x + column, y + row));
    return cut;
}

Canvas Canvas::mirrored() const {
    Canvas turned(width_, height_);
    turned.draw(*this, 0, 0, true);
    return turned;
}

Canvas Canvas::scaled(int factor) const {
    Canvas large(width_ * factor, height_ * factor);
    for (int y = 0; y < large.height_; ++y)
        for (int x = 0; x < large.width_; ++x) large.set(x, y, get(x / factor, y / factor));
    return large;
}

std::string png(const Canvas& picture) {
    std::string out("\x89PNG\r\n\x1a\n", 8);
    const auto number = [](std::uint32_t value) {
        return std::string{static_cast<char>(value >> 24), static_cast<char>(value >> 16), static_cast<char>(value >> 8),
                           static_cast<char>(value)};
    };
    const auto chunk = [&](std::string_view kind, std::string_view body) {
        const std::string content = std::string(kind).append(body);
        out += number(static_cast<std::uint32_t>(body.size())) + content;
        out += number(static_cast<std::uint32_t>(crc32(0, reinterpret_cast<const Bytef*>(content.data()), static_cast<uInt>(content.size()))));
    };
    chunk("IHDR", number(picture.width()) + number(picture.height()) + std::string("\x08\x06\0\0\0", 5));

    std::string rows;
    for (int y = 0; y < picture.height(); ++y) {
        rows += '\0';
        for (int x = 0; x < picture.width(); ++x) {
            const Colour c = picture.get(x, y);
            rows.append({static_cast<char>(c.r), static_cast<char>(c.g), static_cast<char>(c.b), static_cast<char>(c.a)});
        }
    }
    uLongf size = compressBound(static_cast<uLong>(rows.size()));
    std::string packed(size, '\0');
    if (compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(rows.data()),
                  static_cast<uLong>(rows.size()), 9) != Z_OK)
        throw std::runtime_error("a picture cannot be compressed");
    chunk("IDAT", std::string_view(packed).substr(0, size));
    chunk("IEND", "");
    return out;
}

Canvas read_png(std::string_view bytes) {
    const auto number = [&](std::size_t at) {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < 4; ++i) value = value << 8 | static_cast<unsigned char>(bytes.at(at + i));
        return value;
    };
    constexpr std::size_t WIDTH = 16, HEIGHT = 20, DATA = 41;  // where they stand in every file of png()
    const int width = static_cast<int>(number(WIDTH)), height = static_cast<int>(number(HEIGHT));
    std::string rows(static_cast<std::size_t>(width * 4 + 1) * static_cast<std::size_t>(height), '\0');
    uLongf size = static_cast<uLongf>(rows.size());
    if (uncompress(reinterpret_cast<Bytef*>(rows.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()) + DATA,
                   number(DATA - 8)) != Z_OK ||
        size != rows.size())
        throw std::runtime_error("not one of the painters' pictures");
    Canvas picture(width, height);
    for (int y = 0, at = 0; y < height; ++y) {
        ++at;  // how the row is filtered: never
        for (int x = 0; x < width; ++x, at += 4) {
            const auto part = [&](int i) { return static_cast<std::uint8_t>(rows[static_cast<std::size_t>(at + i)]); };
            picture.set(x, y, {part(0), part(1), part(2), part(3)});
        }
    }
    return picture;
}

void write_png(const output::Place& file, const Canvas& picture) { file.write(png(picture)); }

Dice::Dice(std::string_view name) : state_(0xcbf29ce484222325ULL) {
    for (const char letter : name) state_ = (state_ ^ static_cast<unsigned char>(letter)) * 0x100000001b3ULL;
}

int Dice::below(int end) {
    std::uint64_t mixed = state_ += 0x9e3779b97f4a7c15ULL;
    mixed = (mixed ^ (mixed >> 30)) * 0xbf58476d1ce4e5b9ULL;
    mixed = (mixed ^ (mixed >> 27)) * 0x94d049bb133111ebULL;
    return static_cast<int>((mixed ^ (mixed >> 31)) % static_cast<std::uint64_t>(end));
}

}  // namespace paint
