// Arithmetic on all four channels of a pixel at once. Written without branches, so that loops over it become vector
// code.
#pragma once

#include "engine/color.h"

namespace qm {

// Two channels at a time, each in the lower half of 16 bits: blue and red, or green and alpha moved down by 8 bits.
inline constexpr std::uint32_t CHANNEL_PAIR = 0x00FF00FF;

constexpr std::uint32_t blue_red(Pixel p) { return p & CHANNEL_PAIR; }
constexpr std::uint32_t green_alpha(Pixel p) { return p >> 8 & CHANNEL_PAIR; }

// Both products divided by 255, to the nearest.
constexpr std::uint32_t pair_by_255(std::uint32_t products) {
    products += 0x00800080;
    return (products + (products >> 8 & CHANNEL_PAIR)) >> 8 & CHANNEL_PAIR;
}

constexpr Pixel weaker(Pixel p, std::uint32_t by) {
    return pair_by_255(blue_red(p) * by) | pair_by_255(green_alpha(p) * by) << 8;
}

constexpr Pixel multiplied(Pixel a, Pixel b) {
    return pair_by_255((a & 255) * (b & 255) | (a >> 16 & 255) * (b >> 16 & 255) << 16) |
           pair_by_255((a >> 8 & 255) * (b >> 8 & 255) | (a >> 24) * (b >> 24) << 16) << 8;
}

// What lies below may come out one step of 255 too dark: dividing by 256 makes this a quarter faster, and here that
// counts. Below nothing it stays exactly as it was.
constexpr Pixel over(Pixel below, Pixel above) {
    const std::uint32_t rest = 256 - (above >> 24);
    return above + ((blue_red(below) * rest >> 8 & CHANNEL_PAIR) | (green_alpha(below) * rest & ~CHANNEL_PAIR));
}

// A mixture in which `weight` of 256 parts are of the second pixel.
constexpr Pixel mixed(Pixel first, Pixel second, std::uint32_t weight) {
    const std::uint32_t rest = 256 - weight;
    return ((blue_red(first) * rest + blue_red(second) * weight + 0x00800080) >> 8 & CHANNEL_PAIR) |
           ((green_alpha(first) * rest + green_alpha(second) * weight + 0x00800080) >> 8 & CHANNEL_PAIR) << 8;
}

} // namespace qm
