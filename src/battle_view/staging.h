// What makes a picture stand on the ground and live: its feet, its shadow and its breath.
#pragma once

#include <cstdint>
#include <string_view>

#include "battle_view/layout.h"
#include "engine/canvas.h"

namespace qm::battle_view {

// A number of somebody's own, so that no two move in step. Each kind of motion counts the letters from another place.
std::int64_t seed_of(std::string_view id, int first_weight);

Breath breath_of(std::string_view id, double depth, std::int64_t ms);

// Where a picture touches the ground, in parts of its width and height.
struct Footing {
    double x = 0.5, y = 0.7, width = 0.6;
};
// Finds the footing by looking at every pixel: keep the answer.
Footing footing_of(const Image& picture);

// How dark shadows are, from 0 to 1: a little lighter at both ends of the night. The `time_of_day` is 0.5 at noon.
double shadow_strength(double time_of_day);
void draw_shadow(Canvas& canvas, Point feet, int foot_width, double strength);

} // namespace qm::battle_view
