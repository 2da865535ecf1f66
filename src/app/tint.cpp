/*
 * Converts a tint between its JSON forms, the overlay of a character and the label shown to the
 * player. No tint is null in JSON, and coerce_color_overlay reads null back as none.
 */
#include "app/tint.h"

#include <fmt/format.h>

#include <cmath>

namespace qm {
namespace {

// The codes 1 to 7.
constexpr Rgb CHARACTER_TINT_LEGACY[] = {{220, 80, 80},  {80, 200, 120}, {90, 140, 255}, {180, 90, 220},
                                         {240, 170, 70}, {70, 200, 200}, {240, 120, 170}};

} // namespace

Tint coerce_color_overlay(const json::value& value) {
    std::optional<Rgb> colour = as_rgb(value);
    std::optional<std::int64_t> alpha = CHARACTER_TINT_DEFAULT_ALPHA;
    // A fourth element that is no number empties the alpha, and the whole tint is then dropped
    // instead of taking the default strength.
    if (colour && value.get_array().size() > 3) alpha = as_int(value.get_array()[3]);
    if (const std::int64_t* code = value.if_int64(); code && *code >= 1 && *code <= std::ssize(CHARACTER_TINT_LEGACY)) {
        // Codes count from 1: code 3 takes index 2, which is {90, 140, 255}, at the default alpha
        // of 220.
        colour = CHARACTER_TINT_LEGACY[*code - 1];
    }
    if (!colour || !alpha || *alpha <= 0) return std::nullopt;
    return Appearance::Overlay{colour->r, colour->g, colour->b, std::min<std::int64_t>(*alpha, 255)};
}

json::value tint_to_json(const Tint& tint) {
    return tint ? json::value{tint->r, tint->g, tint->b, tint->a} : json::value();
}

std::string hex_label(const Appearance::Overlay& tint) {
    return fmt::format("#{:02X}{:02X}{:02X}", tint.r, tint.g, tint.b);
}

int strength_in_percent(const Appearance::Overlay& tint) {
    // Rounded to the nearest: 128 gives 50.2 and so 50.
    return static_cast<int>(std::lround(static_cast<double>(tint.a) * 100 / 255));
}

std::string format_tint_label(const Tint& tint) {
    if (!tint) return "Default";
    return tint->a < 255 ? fmt::format("{} ({}%)", hex_label(*tint), strength_in_percent(*tint)) : hex_label(*tint);
}

} // namespace qm
