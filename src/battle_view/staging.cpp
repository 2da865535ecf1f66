#include "battle_view/staging.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/numbers.h"
#include "battle_view/work_surface.h"
#include "engine/image_edit.h"

namespace qm::battle_view {
namespace {

using std::numbers::pi;

constexpr std::int64_t BREATH_MS = 2300;
constexpr double BOB = 2, SQUASH = 0.012;
constexpr int DARKEST_SHADOW = 220;

// A shadow has a darker rim around a lighter middle.
Image make_shadow(Size size) {
    struct Ring {
        double left, top, width, height, strength;
    };
    constexpr Ring RINGS[] = {{0, 0, 1, 1, 0.32}, {0.12, 0.14, 0.76, 0.72, 0.26}, {0.24, 0.28, 0.52, 0.44, 0.2}};
    WorkSurface shadow(size);
    for (const Ring& ring : RINGS) {
        const Rect box{int(size.w * ring.left), int(size.h * ring.top), int(size.w * ring.width),
                       int(size.h * ring.height)};
        shadow.stamp({0, 0, 0, int(255 * ring.strength)}, [&](Canvas& stencil) { stencil.fill_ellipse(box, WHITE); });
    }
    return shadow.take();
}

} // namespace

std::int64_t seed_of(std::string_view id, int first_weight) {
    std::int64_t seed = 0, weight = first_weight;
    for (const char letter : id) seed += weight++ * static_cast<unsigned char>(letter);
    return seed;
}

Breath breath_of(std::string_view id, double depth, std::int64_t ms) {
    const std::int64_t seed = seed_of(id, 1);
    const double phase = double(ms + seed % 997) / double(BREATH_MS + seed % 360) * 2 * pi;
    const double nearness = std::max(0.55, 1 - bound(depth, 0.0, 1.0) * 0.45);
    const double bob = BOB * nearness, stretch = SQUASH * nearness * std::cos(phase);
    return {
        .offset = {int(round_even(std::sin(phase * 0.5 + 1.17) * bob * 0.28)), int(round_even(std::sin(phase) * bob))},
        .wide = 1 - stretch * 0.72,
        .high = 1 + stretch};
}

// A picture stands on its lowest solid row, unless only something faint reaches down.
Footing footing_of(const Image& picture) {
    if (!picture) return {};
    const Rect box = picture.visible();
    if (box.empty()) return {.width = 1};
    const auto on = [&](int left, int right, int bottom) {
        const double width = picture.width();
        return Footing{(left + right) / 2.0 / width, double(bottom) / picture.height(), (right - left) / width};
    };
    const SolidMask solid(picture);
    const int highest = box.bottom() - std::max(2, int(box.h * 0.2));
    for (int y = box.bottom() - 1; y >= highest; --y) {
        int left = box.x, right = box.right();
        while (left < right && !solid.at(left, y)) ++left;
        while (left < right && !solid.at(right - 1, y)) --right;
        if (left < right) return on(left, right, y + 1);
    }
    return on(box.x, box.right(), box.bottom());
}

double shadow_strength(double time_of_day) {
    constexpr double DUSK = 0.8, DAWN = 0.2, FULL_LIGHT = 0.33;
    const double hour = time_of_day - std::floor(time_of_day);
    double light = FULL_LIGHT;
    if (hour < DAWN || hour > DUSK) {
        const double into_night = (hour > DUSK ? hour - DUSK : hour + 1 - DUSK) / (1 - DUSK + DAWN);
        light = std::min(FULL_LIGHT, 0.2 + 0.45 * std::sin(pi * into_night));
    }
    return int(130 * (0.55 + 0.45 * light)) / 160.0;
}

void draw_shadow(Canvas& canvas, Point feet, int foot_width, double strength) {
    const int width = std::min(foot_width, canvas.size().w);
    const Size size{std::max(6, int(width * 0.95)), std::max(2, int(width * 0.28))};
    const Image shadow = canvas.kept({"foot shadow", {size.w, size.h}}, [size] { return make_shadow(size); });
    canvas.draw(shadow, centred(size, feet), {.alpha = std::uint8_t(DARKEST_SHADOW * strength)});
}

} // namespace qm::battle_view
