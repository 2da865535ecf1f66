/*
 * Paints a night sky once for each combination of class, size and number of nodes, and lets the
 * canvas keep the picture. Bands of colour come first, each row with its share of the nebulae,
 * then the far stars, then two frames over everything. All that looks random comes from a seed
 * hashed from those same arguments.
 */
#include "panels/menu/skills/starfield.h"

#include <fmt/format.h>

#include "base/text.h"
#include "engine/software/software_canvas.h"
#include "rules/constellation.h"
#include "rules/constellation_spokes.h"

namespace qm {
namespace {

struct Palette {
    Rgb top, middle, bottom;
};

struct Nebula {
    Rgba colour;
    Spot centre;
    double radius; // as a part of the shorter side
    int least_radius;
};

// clang-format off
constexpr Palette PALETTES[] = {
    {{12, 24, 52}, {18, 36, 78}, {10, 20, 44}}, // cross
    {{12, 22, 46}, {18, 36, 70}, {11, 18, 40}}, // halo
    {{18, 12, 46}, {28, 20, 78}, {14, 10, 42}}, // spiral
    {{10, 28, 42}, {14, 42, 64}, { 8, 20, 34}}, // crescent
    {{16, 20, 40}, {26, 34, 60}, {12, 16, 32}}, // fan
    {{10, 22, 48}, {16, 34, 76}, { 9, 18, 42}}, // spear
    {{14, 20, 44}, {26, 34, 68}, {11, 16, 38}}, // diamond
    {{ 9, 20, 46}, {12, 28, 64}, { 7, 16, 38}}, // ring
};
constexpr Nebula NEBULAE[] = {
    {{40, 70, 126, 76}, {0.18, 0.25}, 0.52, 18},
    {{30, 56, 106, 70}, {0.80, 0.74}, 0.44, 16},
    {{24, 44,  86, 62}, {0.52, 0.52}, 0.30, 14},
};
// clang-format on

Rgb between(Rgb from, Rgb to, double part) {
    // `part` must lie between 0 and 1, or a channel could leave the range of a byte.
    const auto channel = [part](int a, int b) { return static_cast<std::uint8_t>(a + (b - a) * part); };
    return {channel(from.r, to.r), channel(from.g, to.g), channel(from.b, to.b)};
}

// Nebulae hide each other, and let only the night shine through.
void paint_row(Canvas& canvas, int y, Rgb night) {
    const Size size = canvas.size();
    canvas.fill({0, y, size.w, 1}, night);
    for (const Nebula& nebula : NEBULAE) {
        const int radius = std::max(nebula.least_radius, int(nebula.radius * std::min(size.w, size.h)));
        const int down = y - int(nebula.centre.y * size.h);
        // Rows outside the circle are skipped, which also keeps the root below from a negative
        // number. Inside, the strip is the circle's chord: radius 50 and 30 rows down give half =
        // 40.
        if (std::abs(down) >= radius) continue;
        const int half = int(std::sqrt(radius * radius - down * down));
        canvas.fill({int(nebula.centre.x * size.w) - half, y, 2 * half, 1},
                    between(night, nebula.colour.rgb(), nebula.colour.a / 255.0));
    }
}

void paint_night(Canvas& canvas, const Palette& palette) {
    constexpr int BANDS = 7;
    constexpr double BRIGHTEST = 0.62;
    const int height = canvas.size().h;
    for (int band = 0; band < BANDS; ++band) {
        const double t = double(band) / (BANDS - 1);
        // Bands 0 to 3 go from the top colour towards the middle one, with t at most 0.5; bands 4
        // to 6 go on towards the bottom.
        const Rgb night = t <= BRIGHTEST ? between(palette.top, palette.middle, t / BRIGHTEST)
                                         : between(palette.middle, palette.bottom, (t - BRIGHTEST) / (1 - BRIGHTEST));
        // Dividing after multiplying leaves no gap and no overlap when the height isn't a multiple
        // of 7: a height of 100 gives bands starting at 0, 14, 28, 42, 57, 71 and 85.
        for (int y = band * height / BANDS; y < (band + 1) * height / BANDS; ++y) paint_row(canvas, y, night);
    }
}

void scatter_stars(Canvas& canvas, std::uint32_t seed, int count) {
    // Each call moves the seed on, wrapping at 32 bits, so adding or reordering calls changes the
    // whole sky. The floor of 1 avoids a remainder by zero on a tiny canvas.
    const auto below = [&seed](int end) {
        seed = seed * 1664525u + 1013904223u;
        return static_cast<int>(seed % static_cast<std::uint32_t>(std::max(1, end)));
    };
    for (int i = 0; i < count; ++i) {
        // Tones run from 92 to 201, so the 24 added below still fits into a byte.
        const int x = 4 + below(canvas.size().w - 8), y = 4 + below(canvas.size().h - 8), tone = 92 + below(110);
        canvas.fill({x, y, 1, 1}, {tone / 3, tone / 2, tone});
        if (i % 8 == 0) canvas.fill({x + 1, y, 1, 1}, {tone / 3 + 24, tone / 2 + 24, tone + 24});
    }
}

} // namespace

void draw_starfield(Canvas& canvas, const Rect& place, std::string_view jobclass, int nodes) {
    // Case and outer spaces of the class name don't change the stars. The key below knows the
    // class and the nodes only through this seed.
    const std::uint32_t seed =
        fnv1a(fmt::format("unified:{}:{}:{}:{}", lower(trim(jobclass)), place.w, place.h, nodes));
    const auto paint = [&] {
        SoftwareCanvas field(place.size());
        paint_night(field, PALETTES[static_cast<std::size_t>(constellation_mode(jobclass))]);
        // Three nodes or fewer give 26 stars, ten give 40, and from 26 nodes on there are 72.
        scatter_stars(field, seed, std::clamp(20 + 2 * nodes, 26, 72));
        field.frame(field.area(), {92, 120, 176});
        field.frame(field.area().inset(2), {42, 58, 92});
        return field.take();
    };
    canvas.draw(canvas.kept({"starfield", {static_cast<int>(seed), place.w, place.h}}, paint), place.at());
}

} // namespace qm
