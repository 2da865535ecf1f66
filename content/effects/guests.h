// Who or what shows itself while an animation plays: the griffin that lets go of the boulder, the kite under the bolt.
#pragma once

#include <span>
#include <string_view>

#include "templates.h"

namespace effects {

struct Guest {
    std::string_view who;  // a picture
    std::string_view way;  // what it does, by its name in guests.cpp
};

struct Spot {
    int x, feet;  // the middle of the lowest row
    bool turned = false;
};
struct Way {
    std::string_view name;
    int lead;       // frames until the animation begins
    bool in_front;  // of the animation
    enum { COMES, APPEARS, SURFACES } start;  // from beyond the frame, out of light, out of the ground
    std::vector<Spot> spots;                  // one for each frame
};
// Frames a second while somebody shows himself: whoever is hit stays white for the first fifth of a second.
inline constexpr int GUEST_FPS = 14;

const Way& way_named(std::string_view name);

void show(Canvas& frame, int step, const Guest& guest, const Ramp& light);

}  // namespace effects
