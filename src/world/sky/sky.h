#pragma once

#include <optional>
#include <vector>

#include "world/map_state.h"
#include "world/sky/arc_bursts.h"
#include "world/sky/clouds.h"
#include "world/sky/daylight.h"
#include "world/sky/fireflies.h"
#include "world/sky/flicker.h"
#include "world/sky/lightning.h"
#include "world/sky/live_wind.h"
#include "world/sky/map_spots.h"
#include "world/sky/weather.h"

namespace qm {

class Camera;
class WorldSounds;

// All that goes on above and around the people of a map: the hour, the weather, the wind, and what they bring.
//
// It is a front for its parts, which move in `update` and draw nothing. Their chance comes from the one `Random` that
// is handed in, so a test can play the same storm twice.
class Sky {
public:
    // `clouds` are the sizes of their pictures.
    Sky(const SkyProfile& profile, std::vector<Size> clouds, Random random);

    void set_clock(const ClockReading& clock) { daylight_.set(clock); }
    void hear(const ClockReading& told) { daylight_.hear(told); }
    void hear(const WeatherReport& report) { report_ = report; }
    // Once a frame, after the camera has moved.
    void update(Tick now, const MapState& map, const Camera& camera, Size screen, WorldSounds& sounds);

    const SkyProfile& profile() const { return profile_; }
    double now_ms() const { return now_ms_.value_or(0); } // of the last update, as the parts count time
    const std::string& season() const { return report_.season; }

    const Daylight& daylight() const { return daylight_; }
    const Flicker& flicker() const { return flicker_; }
    const WeatherSystem& weather() const { return weather_; }
    const Lightning& lightning() const { return lightning_; }
    const Clouds& clouds() const { return clouds_; }
    const Fireflies& fireflies() const { return fireflies_; }
    const ArcBursts& arcs() const { return arcs_; }
    const MapSpots& spots() const { return spots_; }
    // How dull rain makes the day, from 0 to 1. It comes and goes within seconds.
    double gloom() const { return gloom_.value_or(0); }

    // The wind as it blows.
    const Wind& live_wind() const { return wind_.wind(); }
    // The wind for plants to sway in, as much as the settings want them to.
    Wind wind() const;

private:
    void notice(const MapState& map);
    Precipitation falling() const;
    void update_weather(const SkyStep& step, const MapState& map, Size screen, WorldSounds& sounds);

    const SkyProfile profile_;
    const Wind foliage_ = Wind::from_settings();
    Random random_;
    WeatherReport report_{.mode = "none"};
    std::optional<double> now_ms_;
    MapId map_;
    std::uint64_t picture_ = 0; // of that map; it has another one in winter

    Daylight daylight_;
    Flicker flicker_;
    WeatherSystem weather_;
    LiveWind wind_;
    Lightning lightning_;
    Clouds clouds_;
    Fireflies fireflies_;
    ArcBursts arcs_;
    MapSpots spots_;
    std::optional<double> gloom_; // none yet on a map that is new: there it is as it should be at once
};

} // namespace qm
