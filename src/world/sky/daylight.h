#pragma once

#include <optional>

#include "engine/color.h"
#include "net/picture/world_mirror.h"
#include "world/map_lists.h"

namespace qm {

// The hour of the game's day, and how dark it makes the map.
//
// It follows the server's clock without a leap that one could see: it catches up by two minutes at most with each word
// of the server, and never goes back.
class Daylight {
public:
    // Takes this hour as it is.
    void set(const ClockReading& clock) { clock_ = clock; }
    void hear(const ClockReading& told);
    void update(Tick now, const MapNature& map);

    // From 0 at midnight through 0.5 at noon.
    double time_of_day() const { return time_of_day_; }
    // Between dusk and dawn, whatever the map.
    bool is_night() const { return time_of_day_ < 0.2 || time_of_day_ > 0.8; }
    // How strong the darkness is, from 0 to 1; it follows the hour softly. Says nothing on a map where it is always
    // day.
    double night_strength() const { return strength_; }
    // The colour that lies over everything while the light changes; transparent by day and in full night.
    Rgba tint(bool clear_sky) const;

private:
    std::optional<ClockReading> clock_;
    double time_of_day_ = 0, strength_ = 0;
    std::optional<Tick> strength_at_;
};

} // namespace qm
