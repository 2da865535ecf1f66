#pragma once

namespace qm::battle_view {

// What the world around a fight has to say about its picture.
struct Circumstances {
    double time_of_day = 0.5; // from midnight to midnight
    bool winter = false;
    bool tints = true;  // for members who have no option of their own
    bool shakes = true; // the beaten do, while they fade
};

} // namespace qm::battle_view
