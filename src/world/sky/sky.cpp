/*
 * Moves the parts of the sky on by one frame and settles what they need from one another. `update`
 * measures the time that has passed, lets `notice` react to a new map or picture, and then hands
 * the same `SkyStep` to the parts. The order matters: weather is settled before the fireflies,
 * which come out only while nothing falls, and the wind turns before the flakes that it carries.
 */
#include "world/sky/sky.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/numbers.h"
#include "world/camera.h"
#include "world/world_sounds.h"

namespace qm {
namespace {

constexpr double LONGEST_STEP_MS = 120;
constexpr auto RAIN_FADES = 400ms;
constexpr double GLOOM_GATHERS_MS = 4000;

// The part of the map that the screen shows.
Rect seen_of(Size map, const Camera& camera, Size screen, double zoom) {
    const Size size{bound(int(screen.w / zoom), 1, map.w), bound(int(screen.h / zoom), 1, map.h)};
    return centred(size, {int(camera.x()), int(camera.y())});
}

void log_fallback(const MapState& map, const std::string& season) {
    if (map.nature().dry)
        return log_line("[MOBILE][WEATHER][FALLBACK] map '{}' excluded -> mode=none", map.id().text());
    log_line("[MOBILE][WEATHER][FALLBACK] season={} mode={}", season, season == "winter" ? "snow" : "rain");
}

} // namespace

// `weather_` and `wind_` draw from `random_` while they are built, so it must stay declared before
// them.
Sky::Sky(const SkyProfile& profile, std::vector<Size> clouds, Random random)
    : profile_(profile),
      random_(random),
      weather_(profile, random_),
      wind_(random_),
      clouds_(std::move(clouds), profile.phone ? 8 : 36),
      fireflies_(profile.phone ? 4 : 10) {}

void Sky::update(Tick now, const MapState& map, const Camera& camera, Size screen, WorldSounds& sounds) {
    const double ms = Milliseconds(now.time_since_epoch()).count();
    // The first update passes 0 ms, and after a long pause 120 ms are the most that count.
    const double passed = bound(ms - now_ms_.value_or(ms), 0.0, LONGEST_STEP_MS);
    // Must stand before `now_ms_` is filled: that it is still empty marks the first update.
    if (!now_ms_ && profile_.phone && report_.mode == "none") log_fallback(map, season());
    now_ms_ = ms;
    notice(map);

    const MapDocument& document = map.document();
    const MapNature& nature = map.nature();
    const Size size{document.width() * document.tile_size(), document.height() * document.tile_size()};
    const SkyStep step{ms, passed, seen_of(size, camera, screen, zoom_for(document, screen)), size, random_};
    daylight_.update(now, nature);
    flicker_.update(step);
    arcs_.update(step);
    update_weather(step, map, screen, sounds);
    if (profile_.light_effects) return;

    if (!nature.dry) clouds_.update(step, live_wind().direction, wind_.cloud_pace(step.seconds()));
    const bool is_their_time = !nature.always_day && (nature.always_dark || (nature.fireflies && daylight_.is_night()));
    fireflies_.update(step, is_their_time && weather_.mode() == Precipitation::none,
                      nature.always_dark ? &document : nullptr);
}

Wind Sky::wind() const {
    // The settings act as a ratio to the default wind: twice its strength doubles the strength
    // that blows.
    constexpr Wind USUAL;
    Wind wind = live_wind();
    wind.strength *= foliage_.strength / USUAL.strength;
    wind.gust *= foliage_.gust / USUAL.gust;
    return wind;
}

void Sky::notice(const MapState& map) {
    if (map.picture().id() == picture_) return;
    picture_ = map.picture().id();
    spots_ = MapSpots(map.document(), map.id().text());
    // A new picture of the same map needs new spots but keeps its snow, fireflies and gloom.
    if (std::exchange(map_, map.id()) == map.id()) return;
    weather_.clear();
    fireflies_.clear();
    gloom_.reset();
}

// A mode other than "rain", "snow" and "none" lets nothing fall, on phones too.
Precipitation Sky::falling() const {
    if (report_.mode == "rain") return Precipitation::rain;
    if (report_.mode == "snow") return Precipitation::snow;
    if (report_.mode != "none" || !profile_.phone) return Precipitation::none;
    return season() == "winter" ? Precipitation::snow : Precipitation::rain;
}

void Sky::update_weather(const SkyStep& step, const MapState& map, Size screen, WorldSounds& sounds) {
    const bool outdoors = !map.nature().dry;
    // Comes first, because `rains` and `storm` below are read from the mode set here.
    weather_.set_mode(outdoors ? falling() : Precipitation::none);
    const bool rains = weather_.mode() == Precipitation::rain, storm = rains && report_.thunder;
    outdoors ? wind_.update(step, weather_, storm, map.id().text()) : wind_.calm();
    weather_.update(step, map.picture(), live_wind());
    // On phones it also rains from a clear sky, which stays bright.
    const double gathered = step.passed_ms / GLOOM_GATHERS_MS, wanted = rains && report_.mode == "rain" ? 1 : 0;
    // Moves by `gathered` at most: a step of 40 ms takes it from 0.5 to 0.51. With no value yet it
    // starts at `wanted`.
    gloom_ = std::clamp(wanted, gloom_.value_or(wanted) - gathered, gloom_.value_or(wanted) + gathered);

    rains ? sounds.play_ambient("rain") : sounds.stop_ambient(RAIN_FADES);
    // Called without a storm as well, since a thunder may still be due.
    if (const auto thunder = lightning_.update(step, storm, screen)) sounds.play(*thunder);
}

} // namespace qm
