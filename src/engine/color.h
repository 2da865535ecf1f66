#pragma once

#include <cstdint>

#include "base/json.h"

namespace qm {

// A colour with its opacity, as people write it: (255, 0, 0, 128) is half-transparent bright red. An Rgb is opaque.
struct Rgba {
    std::uint8_t r = 0, g = 0, b = 0, a = 255;

    constexpr Rgba() = default;
    constexpr Rgba(int red, int green, int blue, int alpha = 255)
        : r(std::uint8_t(red)), g(std::uint8_t(green)), b(std::uint8_t(blue)), a(std::uint8_t(alpha)) {}
    constexpr Rgba(Rgb colour, int alpha = 255) : r(colour.r), g(colour.g), b(colour.b), a(std::uint8_t(alpha)) {}

    bool operator==(const Rgba&) const = default;
    constexpr Rgb rgb() const { return {r, g, b}; }
};

inline constexpr Rgba WHITE{255, 255, 255}, BLACK{0, 0, 0}, CLEAR{0, 0, 0, 0};

// One pixel as pictures hold it: 0xAARRGGBB with the colour already multiplied by its opacity. So transparent pixels
// have no colour that could bleed out when a picture is scaled or turned, layers can be put together in any grouping,
// and blending costs one multiplication less for each pixel.
using Pixel = std::uint32_t;

constexpr std::uint32_t scale_byte(std::uint32_t value, std::uint32_t by) { return (value * by + 127) / 255; }

constexpr Pixel to_pixel(Rgba c) {
    return std::uint32_t(c.a) << 24 | scale_byte(c.r, c.a) << 16 | scale_byte(c.g, c.a) << 8 | scale_byte(c.b, c.a);
}

constexpr Rgba to_rgba(Pixel pixel) {
    const int a = int(pixel >> 24);
    if (a == 0) return CLEAR;
    const auto plain = [a](std::uint32_t part) {
        const int value = (int(part & 255) * 255 + a / 2) / a;
        return value > 255 ? 255 : value;
    };
    return {plain(pixel >> 16), plain(pixel >> 8), plain(pixel), a};
}

} // namespace qm
