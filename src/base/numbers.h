// Arithmetic where C++'s own would round or divide differently from the game's rules.
#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>

namespace qm {

// To the nearest whole number, exact halves to the even neighbour.
inline std::int64_t round_even(double value) { return std::llrint(value); }

template <std::integral T>
constexpr T floor_div(T a, T b) {
    const T quotient = a / b;
    return (a % b != 0 && (a < 0) != (b < 0)) ? quotient - 1 : quotient;
}

// The remainder takes the sign of b, so that a position left of the map still finds its cell.
template <std::integral T>
constexpr T floor_mod(T a, T b) {
    return a - floor_div(a, b) * b;
}

// A clamp that is defined when high lies below low: then low wins.
template <class T>
constexpr T bound(T value, T low, T high) {
    if (value > high) value = high;
    return value < low ? low : value;
}

} // namespace qm
