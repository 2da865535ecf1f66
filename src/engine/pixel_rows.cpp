/*
 * Runs the software canvas's loops over rows of pixels: joining blocks, laying on colours,
 * darkness and light, tinting, and sampling along a way. For blocks, joiner turns a blend mode
 * into a function pointer, so that the mode is chosen once and not for each pixel. The arithmetic
 * expects colours already multiplied by their alpha. Counts and steps are in pixels, and the
 * caller keeps them within its buffers. Where pointers are marked __restrict, what is written must
 * not overlap what is read.
 */
#include "engine/pixel_rows.h"

#include <algorithm>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include "engine/pixel_math.h"

// Each loop is compiled twice and the better one picked when the program starts. Address checking starts later than
// that choice, so a checked build takes the common one.
#if defined(__x86_64__) && defined(__linux__) && defined(__GNUC__) && !defined(__clang__) && !defined(QM_SANITIZED)
#define QM_VECTORISED __attribute__((target_clones("avx2", "default")))
#else
#define QM_VECTORISED
#endif

namespace qm::rows {

namespace {

constexpr std::uint32_t channel(Pixel p, int shift) { return p >> shift & 255; }

// Rounded down, and within 16 bits, of which a vector holds twice as many.
constexpr std::uint8_t part_of(std::uint8_t value, std::uint8_t strength) {
    // The 1 added makes a strength of 255 leave the value as it is: 200 * 256 >> 8 is 200. The
    // largest product, 255 * 256 = 65,280, still fits into 16 bits.
    return std::uint8_t(std::uint16_t(value * std::uint16_t(strength + 1)) >> 8);
}

// Light falls only on what is there: weaker by the opacity below and never stronger than it.
constexpr Pixel add_rgb(Pixel below, Pixel above) {
    const std::uint32_t alpha = below >> 24;
    const Pixel light = weaker(above, alpha);
    // Over an alpha of 128, light of 200 is weakened to 100; added to a channel of 100 it would
    // make 200 and is held at 128. A colour above its alpha would break the rule for multiplied
    // colours.
    const auto sum = [&](int shift) { return std::min(alpha, channel(below, shift) + channel(light, shift)) << shift; };
    return alpha << 24 | sum(16) | sum(8) | sum(0);
}

// Here opacity grows as well. The limit of 255 is applied before the shift, or a sum would run
// into the next channel.
constexpr Pixel add_rgba(Pixel below, Pixel above) {
    const auto sum = [&](int shift) { return std::min(255u, channel(below, shift) + channel(above, shift)) << shift; };
    return sum(24) | sum(16) | sum(8) | sum(0);
}

constexpr Pixel max_rgb(Pixel below, Pixel above) {
    const std::uint32_t alpha = below >> 24;
    const Pixel light = weaker(above, alpha);
    // No limit is needed: the light is at most alpha, and so is the colour below.
    const auto lighter = [&](int shift) { return std::max(channel(below, shift), channel(light, shift)) << shift; };
    return alpha << 24 | lighter(16) | lighter(8) | lighter(0);
}

// With the upper alpha set to 255, the multiplication leaves the opacity below unchanged.
constexpr Pixel multiply_rgb(Pixel below, Pixel above) { return multiplied(below, above | 0xFF000000); }

// The mixture of two neighbours in one row and the two below them. No compiler finds that both columns fit into one
// vector, which makes it twice as quick; the result is the same.
inline Pixel between_four(const Pixel* upper, const Pixel* lower, std::uint32_t to_right, std::uint32_t to_bottom) {
#ifdef __SSE2__
    // Loads two neighbouring pixels and widens their eight channels to 16 bits each.
    const auto both = [](const Pixel* two) { return _mm_unpacklo_epi8(_mm_loadu_si64(two), _mm_setzero_si128()); };
    const auto mix = [](__m128i first, __m128i second, std::uint32_t weight) {
        // The difference may be negative and the product may wrap, but the final sum equals first
        // * (256 - weight) + second * weight + 128, at most 65,408, so the wrapping cancels out.
        // From 200 to 100 with a weight of 64 it gives 175.
        const __m128i way = _mm_mullo_epi16(_mm_sub_epi16(second, first), _mm_set1_epi16(short(weight)));
        return _mm_srli_epi16(_mm_add_epi16(_mm_add_epi16(_mm_slli_epi16(first, 8), _mm_set1_epi16(128)), way), 8);
    };
    const __m128i columns = mix(both(upper), both(lower), to_bottom);
    // The lower half holds the left column and the upper half the right one; the shift by 8 bytes
    // brings the right one down to be mixed in.
    const __m128i result = mix(columns, _mm_srli_si128(columns, 8), to_right);
    return Pixel(_mm_cvtsi128_si32(_mm_packus_epi16(result, result)));
#else
    return mixed(mixed(upper[0], lower[0], to_bottom), mixed(upper[1], lower[1], to_bottom), to_right);
#endif
}

// One loop for each kind: only a whole function can be compiled twice.
#define QM_JOIN(name, joined)                                                                                  \
    QM_VECTORISED void name(Pixel* __restrict below, std::ptrdiff_t below_step, const Pixel* __restrict above, \
                            std::ptrdiff_t above_step, int width, int height) {                                \
        for (; height > 0; --height, below += below_step, above += above_step) {                               \
            for (int i = 0; i < width; ++i) below[i] = joined(below[i], above[i]);                             \
        }                                                                                                      \
    }

// The functions made here must keep the signature of Join, because joiner returns them as such.
QM_JOIN(blend_alpha, over)
QM_JOIN(join_add_rgb, add_rgb)
QM_JOIN(join_add_rgba, add_rgba)
QM_JOIN(join_multiply_rgb, multiply_rgb)
QM_JOIN(join_multiply_rgba, multiplied)
QM_JOIN(join_max_rgb, max_rgb)

QM_VECTORISED bool is_opaque(const Pixel* pixels, int count) {
    Pixel all = 0xFF000000;
    // An alpha below 255 clears a bit that stays cleared. Going through the whole row without
    // leaving early lets the loop become vector code.
    for (int i = 0; i < count; ++i) all &= pixels[i];
    return all == 0xFF000000;
}

// The long opaque rows of a backdrop are simply copied. For a sprite's it isn't worth looking.
void join_alpha(Pixel* below, std::ptrdiff_t below_step, const Pixel* above, std::ptrdiff_t above_step, int width,
                int height) {
    constexpr int LONG_ROW = 512;
    // Looking at the first pixel spares most scans of rows that aren't opaque. The first such row
    // ends the copying, and it and the rows after it are blended. Copying gives the same result,
    // as `over` with an alpha of 255 keeps nothing of what is below.
    for (; width >= LONG_ROW && height > 0 && above[0] >> 24 == 255 && is_opaque(above, width); --height) {
        std::copy_n(above, width, below);
        if (height == 1) return;
        below += below_step;
        above += above_step;
    }
    blend_alpha(below, below_step, above, above_step, width, height);
}

} // namespace

Join joiner(Blend blend) {
    switch (blend) {
        // Leads to join_alpha at the end, as would a value outside the enum. Without a default,
        // compilers can warn when a new mode is left out.
        case Blend::alpha:
            break;
        case Blend::add_rgb:
            return join_add_rgb;
        case Blend::add_rgba:
            return join_add_rgba;
        case Blend::multiply_rgb:
            return join_multiply_rgb;
        case Blend::multiply_rgba:
            return join_multiply_rgba;
        case Blend::max_rgb:
            return join_max_rgb;
    }
    return join_alpha;
}

QM_VECTORISED void fill_over(Pixel* below, Pixel colour, int count) {
    for (int i = 0; i < count; ++i) below[i] = over(below[i], colour);
}

QM_VECTORISED void cover(Pixel* __restrict below, Pixel colour, const std::uint8_t* __restrict strength, int count) {
    // At a strength of 0 the colour becomes 0, and `over` then leaves the pixel exactly as it was.
    for (int i = 0; i < count; ++i) below[i] = over(below[i], weaker(colour, strength[i]));
}

QM_VECTORISED void darken(Pixel* __restrict below, const std::uint8_t* __restrict darkness, std::uint8_t strength,
                          int count) {
    // A pixel with alpha alone is black. Darkness 255 at strength 127 gives an alpha of 127, which
    // takes a channel from 200 to 100.
    for (int i = 0; i < count; ++i) below[i] = over(below[i], Pixel(part_of(darkness[i], strength)) << 24);
}

QM_VECTORISED void lighten(std::uint8_t* __restrict darkness, const std::uint8_t* __restrict light,
                           std::uint8_t strength, int count) {
    for (int i = 0; i < count; ++i) {
        const std::uint8_t taken = part_of(light[i], strength), dark = darkness[i];
        // Takes away no more than is there, since an unsigned byte would wrap: 50 less 80 gives 0,
        // not 226.
        darkness[i] = std::uint8_t(dark - (taken < dark ? taken : dark));
    }
}

QM_VECTORISED void shine(Pixel* __restrict below, Pixel colour, const std::uint8_t* __restrict light,
                         std::uint8_t strength, int count) {
    // The weight ends at 255 of 256 parts, so even the strongest light keeps a trace of the pixel
    // below: 0 lit with 255 becomes 254.
    for (int i = 0; i < count; ++i) below[i] = mixed(below[i], colour, part_of(light[i], strength));
}

QM_VECTORISED void modulate(Pixel* __restrict out, const Pixel* __restrict in, Pixel colour, int count) {
    for (int i = 0; i < count; ++i) out[i] = multiplied(in[i], colour);
}

QM_VECTORISED void shape(Pixel* __restrict out, const Pixel* __restrict in, Pixel colour, int count) {
    for (int i = 0; i < count; ++i) out[i] = weaker(colour, in[i] >> 24);
}

QM_VECTORISED void follow(Pixel* __restrict out, const Pixel* __restrict picture, int row_step, Way way, int count) {
    for (int i = 0; i < count; ++i) {
        // Computing each place from i, not from the one before, keeps the steps independent for
        // vector code. From x = 98,304, which is 1.5, with a step of 32,768 the columns are 1, 2,
        // 2, 3.
        out[i] = picture[((way.y + i * way.step_y) >> 16) * row_step + ((way.x + i * way.step_x) >> 16)];
    }
}

void follow_smoothly(Pixel* out, const Pixel* picture, int row_step, Way way, int count) {
    for (int i = 0; i < count; ++i, way.x += way.step_x, way.y += way.step_y) {
        // The right neighbour and the row below are read even when their weight is 0, so the way
        // has to stay one pixel short of the last column and row.
        const Pixel* upper = picture + std::ptrdiff_t(way.y >> 16) * row_step + (way.x >> 16);
        out[i] =
            between_four(upper, upper + row_step, std::uint32_t(way.x >> 8 & 255), std::uint32_t(way.y >> 8 & 255));
    }
}

} // namespace qm::rows
