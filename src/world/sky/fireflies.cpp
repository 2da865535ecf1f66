/*
 * Lets points of light come out in small groups around the view, moves them over the map and drops
 * them when their time is over or they have strayed. `update` goes through births, then movement,
 * then removal, so a newborn already moves in its first step. Brightness is not kept anywhere:
 * `alpha` works it out from the time of birth when asked.
 */
#include "world/sky/fireflies.h"

#include <algorithm>
#include <numbers>

namespace qm {
namespace {

constexpr int FAINTEST = 110, BRIGHTEST = 220;
constexpr int MARGIN = 64; // around the view, in which they come out, and around the map, in which they stay

Fireflies::Firefly new_firefly(const SkyStep& step) {
    const Rect around = step.view.inset(-MARGIN);
    return {.at = {float(step.whole(std::max(0, around.x), std::min(step.map.w - 1, around.right()))),
                   float(step.whole(std::max(0, around.y), std::min(step.map.h - 1, around.bottom())))},
            .speed = {step.real(-0.18, 0.22), step.real(-0.08, 0.1)},
            .born_ms = step.now_ms,
            .life_ms = double(step.whole(6'000, 14'000)),
            .radius = step.whole(13, 17),
            .middle_alpha = step.whole(FAINTEST, BRIGHTEST),
            .twinkle = step.real(2, 4),
            .phase = step.real(0, 2 * std::numbers::pi)};
}

// Without a cave nothing is rock; with one, whatever lies outside it is, so a firefly turns back
// at its border too.
bool is_rock(const MapDocument* cave, PointF place) {
    if (!cave) return false;
    const int x = int(place.x) / cave->tile_size(), y = int(place.y) / cave->tile_size();
    return !cave->contains(x, y) || cave->collision(x, y);
}

} // namespace

// The sine swings by up to 50 around `middle_alpha`, and the clamp flattens its peaks: a middle of
// 200 would reach 250 and stays at 220.
int Fireflies::Firefly::alpha(double now_ms) const {
    return std::clamp(middle_alpha + int(50 * std::sin(phase + (now_ms - born_ms) / 1000 * twinkle)), FAINTEST,
                      BRIGHTEST);
}

void Fireflies::update(const SkyStep& step, bool more, const MapDocument* cave) {
    if (more && fireflies_.size() < most_ && step.now_ms >= next_ms_) {
        for (int count = step.whole(1, 3); count > 0 && fireflies_.size() < most_; --count) {
            // A place in the rock is not tried again, so a group can turn out smaller than
            // `count`, or empty.
            if (const Firefly firefly = new_firefly(step); !is_rock(cave, firefly.at)) fireflies_.push_back(firefly);
        }
        next_ms_ = step.now_ms + step.whole(300, 800);
    }
    for (Firefly& firefly : fireflies_) {
        // Speeds are for 16 ms, so 0.18 moves a firefly by 0.36 pixels in a step of 32 ms.
        const PointF next = firefly.at + firefly.speed * float(step.passed_ms / 16);
        if (is_rock(cave, next)) {
            firefly.speed = firefly.speed * -1;
        } else {
            firefly.at = next;
        }
        for (int beat = step.beats(); beat > 0; --beat) {
            firefly.speed = {std::clamp(firefly.speed.x + step.real(-0.01, 0.01), -0.18f, 0.18f),
                             std::clamp(firefly.speed.y + step.real(-0.01, 0.01), -0.12f, 0.12f)};
        }
    }
    const Rect home = Rect(0, 0, step.map.w, step.map.h).inset(-MARGIN);
    std::erase_if(fireflies_, [&](const Firefly& firefly) {
        return step.now_ms - firefly.born_ms > firefly.life_ms ||
               !home.contains({int(firefly.at.x), int(firefly.at.y)});
    });
}

} // namespace qm
