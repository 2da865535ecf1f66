// The shape of a class's sky: where each line of its skill tree points, and how it bends.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace qm {

enum class ConstellationMode { cross, halo, spiral, crescent, fan, spear, diamond, ring };

// A ring for whoever has no class, or none that has a shape of its own.
ConstellationMode constellation_mode(std::string_view jobclass);

// Lengths are parts of the unit square. Angles are radians as the screen has them: 0 points right, -pi/2 up.
struct Spoke {
    double angle = 0;
    double root_r = 0;  // from the centre to its innermost stars
    double curve = 0;   // how far it turns over its length
    double spread = 1;  // of the stars that stand side by side
    double stretch = 1; // of its length
};

// One spoke for each section, in their order, and turned away from each other as far as the circle has room.
std::vector<Spoke> spokes_for(ConstellationMode mode, const std::vector<std::string>& sections);

} // namespace qm
