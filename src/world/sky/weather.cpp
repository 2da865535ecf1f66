/*
 * Makes rain or snow around the view, lets the wind carry it, and turns what lands into splashes
 * or mounds that vanish after their time. Each `update` measures the frame rate, works out the
 * drift, spawns, steers and moves the particles, and last clears away what has ended. `effort_`,
 * set by `pace`, thins out spawning, landings and limits on a slow machine. A particle does not
 * know whether it is rain or snow: the functions ask `mode_`, which is why a change of mode
 * empties all three lists.
 */
#include "world/sky/weather.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/numbers.h"

namespace qm {
namespace {

// How far beyond the view rain and snow begin.
constexpr int BESIDE = 80, ABOVE = 120, BELOW = 50;

struct Landing {
    PictureLayer layer;
    bool hidden;
};

bool covers(const MapPicture& map, PictureLayer layer, PointF at) {
    // Rounding down keeps places left of or above the map apart from the first tile: with tiles of
    // 32, x = -1 is column -1, pixel 31.
    const int tile = map.document().tile_size(), x = int(std::floor(at.x)), y = int(std::floor(at.y));
    const Image& picture = map.tile(map.document().tile(layer, floor_div(x, tile), floor_div(y, tile)), 0);
    if (!picture) return false;
    return picture.at(std::min(floor_mod(x, tile), picture.width() - 1),
                      std::min(floor_mod(y, tile), picture.height() - 1)) >>
           24 > 0;
}

// Snow and rain stay on roofs and on the ground. They fall through everything else, which then hides them.
std::optional<Landing> landing_at(const MapPicture& map, PointF at) {
    bool hidden = false;
    // Goes from the highest layer down; the test comes before the decrement, so layer 0 is still
    // looked at and the unsigned number does not wrap inside the loop.
    for (std::size_t number = PICTURE_LAYERS; number-- > 0;) {
        const auto layer = static_cast<PictureLayer>(number);
        if (!covers(map, layer, at)) continue;
        if (layer == PictureLayer::object5 || layer == PictureLayer::ground) return Landing{layer, hidden};
        hidden = true;
    }
    return std::nullopt;
}

bool is_shown(const MapPicture& map, PointF at) {
    const auto landing = landing_at(map, at);
    return landing && !landing->hidden;
}

float lowest_landing(const SkyStep& step, const MapPicture& map) {
    return float(step.map.h - std::max(4, map.document().tile_size() / 2));
}

PointF held_within(PointF at, float right, float bottom) {
    return {bound(at.x, 0.0f, right), bound(at.y, 0.0f, bottom)};
}

bool is_near(const Rect& view, PointF at) {
    return at.x >= float(view.x - BESIDE) && at.x <= float(view.right() + BESIDE) && at.y >= float(view.y - ABOVE) &&
           at.y <= float(view.bottom() + BELOW);
}

template <class Thing>
void keep_newest(std::vector<Thing>& things, std::size_t count) {
    if (things.size() > count) things.erase(things.begin(), things.end() - std::ptrdiff_t(count));
}

} // namespace

// clang-format off
//                                              drops flakes particles mounds splashes drawn  mound  splash second
const WeatherSystem::Limits WeatherSystem::FULL{180,  100,   260,      2200,  2000,    1200,  45000, 1200,  0.35};
const WeatherSystem::Limits WeatherSystem::FAST{120,  70,    180,      1300,  1200,    600,   22000, 900,   0.15};
const WeatherSystem::Limits WeatherSystem::PHONE{120, 70,    120,      1300,  1200,    420,   22000, 900,   0.15};
// clang-format on

const WeatherSystem::Limits& WeatherSystem::limits_of(const SkyProfile& profile) {
    // `phone` is asked first, so a phone that draws with OpenGL still gets `PHONE`.
    return profile.phone ? PHONE : profile.opengl ? FAST : FULL;
}

WeatherSystem::WeatherSystem(const SkyProfile& profile, Random& random)
    : limits_(limits_of(profile)),
      quality_(profile.weather_quality),
      gust_phase_(random.real(0, 2 * std::numbers::pi)) {}

void WeatherSystem::set_mode(Precipitation mode) {
    if (std::exchange(mode_, mode) != mode) clear();
}

void WeatherSystem::clear() {
    particles_.clear();
    mounds_.clear();
    splashes_.clear();
    unborn_ = 0;
}

void WeatherSystem::update(const SkyStep& step, const MapPicture& map, const Wind& wind) {
    if (mode_ == Precipitation::none) return;
    pace(step.passed_ms);
    const PointF blown = drift(step, wind);
    spawn(step, blown);
    // Moves the survivors to the front in place and in their old order, which `keep_newest` relies
    // on. Landing adds to mounds and splashes but not to `particles_`, so the references stay
    // valid.
    std::size_t falling = 0;
    for (Particle& particle : particles_) {
        steer(particle, step, blown);
        if (fall(particle, step, map)) particles_[falling++] = particle;
    }
    particles_.resize(falling);
    // `spawn` fills up to the full limit; a drop in effort is caught here. A limit of 260 and an
    // effort of 0.25 give 65, raised to 80.
    keep_newest(particles_, scaled(limits_.particles, 80));

    const auto is_over = [&step](const auto& thing) { return thing.ends_ms <= step.now_ms; };
    std::erase_if(mounds_, is_over);
    std::erase_if(splashes_, is_over);
}

std::size_t WeatherSystem::scaled(std::size_t limit, std::size_t least) const {
    return std::max(least, std::size_t(double(limit) * effort_));
}

void WeatherSystem::pace(double passed_ms) {
    if (passed_ms <= 0) return;
    frame_ms_ = frame_ms_ * 0.9 + passed_ms * 0.1;
    // At 33.34 ms a frame and quality 1 the effort is 0.5. Quality above 1 can make up for slow
    // frames, but not lift the effort past 1.
    effort_ = std::clamp(std::min(1.0, 16.67 / frame_ms_) * quality_, 0.25, 1.0);
}

// How fast the wind carries what falls, in pixels a second.
PointF WeatherSystem::drift(const SkyStep& step, const Wind& wind) const {
    const double wave = 0.5 + 0.5 * std::sin(1.35 * step.seconds() + gust_phase_);
    const auto gust = float(0.85 + 0.35 * wind.gust * (1 + wave));
    const PointF pull = mode_ == Precipitation::rain ? PointF{42 + 85 * wind.strength, 20 + 30 * wind.strength}
                                                     : PointF{54 + 110 * wind.strength, 16 + 24 * wind.strength};
    return PointF{wind.direction.x * pull.x, wind.direction.y * pull.y} * gust;
}

void WeatherSystem::spawn(const SkyStep& step, PointF drift) {
    const bool rain = mode_ == Precipitation::rain;
    const Rect& view = step.view;
    const double rate = (rain ? limits_.drops_a_second : limits_.flakes_a_second) * effort_;
    // Keeps the fraction for the next step: 180 drops a second in 20 ms on a view 800 wide make
    // 3.6, so 3 are born and 0.6 waits.
    unborn_ += rate * step.passed_ms / 1000 * std::clamp(view.w / 800.0, 0.6, 1.4);
    for (; unborn_ >= 1; --unborn_) {
        // Uses up the birth without making a particle, so a full list leaves no backlog that would
        // burst out later.
        if (particles_.size() >= limits_.particles) continue;
        const PointF at{step.real(std::max(0, view.x - BESIDE), std::min(step.map.w, view.right() + BESIDE)),
                        step.real(std::max(0, view.y) - ABOVE, std::min(step.map.h, view.bottom()) + BELOW)};
        const PointF speed = rain ? PointF{step.real(-14, 14) + 0.38f * drift.x, step.real(380, 520) + 0.22f * drift.y}
                                  : PointF{step.real(-24, 24) + 0.62f * drift.x, step.real(140, 200) + 0.18f * drift.y};
        const int life = rain ? step.whole(900, 1400) : step.whole(10'000, 16'000);
        particles_.push_back({at, speed, double(life), std::uint32_t(step.whole(0, (1 << 30) - 1))});
    }
}

void WeatherSystem::steer(Particle& particle, const SkyStep& step, PointF drift) const {
    const bool rain = mode_ == Precipitation::rain;
    PointF wanted;
    if (rain) {
        wanted.x = drift.x + 5 * float(std::sin(step.now_ms * 0.005 + 1.9 * particle.phase()));
        // Six bits of `traits` give each drop its own pace, from 395 for 0 to 527 for 63 before
        // the wind is added; the lower bound keeps an upward wind from holding it in the air.
        wanted.y = std::max(180.0f, 395 + float(particle.traits >> 5 & 63) / 63 * 132 + 0.4f * drift.y);
    } else {
        wanted.x = drift.x + 18 * float(std::sin(step.now_ms * 0.0022 + particle.phase()));
        wanted.y = std::max(70.0f, 140 + float(particle.traits >> 6 & 127) / 127 * 72 + 0.55f * drift.y);
    }
    const auto seconds = float(step.passed_ms / 1000);
    // Closes a share of the gap: 10% for rain in 20 ms. The cap of 1 stops a long step from
    // shooting past `wanted`.
    particle.speed = particle.speed + (wanted - particle.speed) * std::min(1.0f, seconds * (rain ? 5 : 2.2f));
}

// Says whether it is still in the air.
bool WeatherSystem::fall(Particle& particle, const SkyStep& step, const MapPicture& map) {
    const bool rain = mode_ == Precipitation::rain;
    const auto width = float(step.map.w), height = float(step.map.h);
    PointF& at = particle.at;
    at = at + particle.speed * float(step.passed_ms / 1000);
    particle.life_ms -= step.passed_ms;
    // A flake lives much longer than it is seen, and would take the place of one that could be.
    if (!rain && !is_near(step.view, at)) return false;

    const bool over_the_map = at.y >= 0 && at.y <= lowest_landing(step, map);
    // Marks a landing on the way, about 0.3 times a second at full effort, and the particle falls
    // on. So splashes and mounds also appear along its path, not just where its life ends.
    if (over_the_map && step.random.chance(0.3 * step.passed_ms / 1000 * effort_)) land(at, step, map);
    // Rain turns back at the sides with a fifth of its speed, so the test of `aside` below takes
    // out snow alone.
    if (rain && (at.x < 0 || at.x > width)) {
        particle.speed.x = std::abs(particle.speed.x) * (at.x < 0 ? 0.2f : -0.2f);
        at.x = bound(at.x, 0.0f, width);
    }
    at.y = std::max(0.0f, at.y);
    const auto aside = float(std::max(64, 2 * map.document().tile_size()));
    if (at.x < -aside || at.x > width + aside) return false;
    if (particle.life_ms > 0 && at.y <= height + 4) return true;

    // Each drop that ends goes on to `land`; of the flakes that end in the lowest 15% of the map
    // about half do.
    if (rain || at.y < 0.85f * height || step.random.chance(0.5)) land({at.x, std::min(at.y, height)}, step, map);
    return false;
}

void WeatherSystem::land(PointF at, const SkyStep& step, const MapPicture& map) {
    if (mode_ == Precipitation::rain) return splash(at, step, map);
    const int tile = map.document().tile_size();
    const float edge = std::max(4.0f, float(tile) * 0.45f), width = float(step.map.w),
                lowest = lowest_landing(step, map);
    if (at.x <= edge || at.x >= width - edge || at.y > lowest) return;
    if (!pile_up(at, step, map) || !step.random.chance(0.12)) return;
    const int nearby = std::max(1, tile / 6);
    pile_up(held_within(at + PointF{step.real(-nearby, nearby), step.real(-0.2 * nearby, nearby)}, width, lowest), step,
            map);
}

// A flake joins the nearest mound, or begins one. False where nothing holds it.
bool WeatherSystem::pile_up(PointF at, const SkyStep& step, const MapPicture& map) {
    const auto landing = landing_at(map, at);
    if (!landing) return false;
    // Halving makes room in one go rather than for each flake. It must come before the search,
    // since `nearest` points into `mounds_` and erasing would move its elements.
    if (const std::size_t most = scaled(limits_.mounds, 200); mounds_.size() >= most) keep_newest(mounds_, most / 2);

    const int tile = map.document().tile_size();
    const float reach = std::max(2.0f, float(tile) / 4);
    Mound* nearest = nullptr;
    // Compares squares, so no root is needed. `least` shrinks with each match, which leaves the
    // nearest one; with tiles of 32 the reach is 8 pixels.
    float least = reach * reach;
    for (Mound& mound : mounds_) {
        const PointF way = mound.at - at;
        const float squared = way.x * way.x + way.y * way.y;
        if (mound.layer != landing->layer || squared > least) continue;
        nearest = &mound;
        least = squared;
    }
    const double ends_ms = step.now_ms + limits_.mound_ms * step.random.real(0.9, 1.25);
    if (!nearest) {
        mounds_.push_back({at, step.whole(2, 4), step.now_ms, ends_ms, landing->layer, landing->hidden});
        return true;
    }
    // Pulls the mound 22% of the way to the flake, from 100 to 101.76 for one at 108. It may slide
    // under something or out again, so `hidden` is looked up anew.
    nearest->at = nearest->at * 0.78f + at * 0.22f;
    nearest->hidden = !is_shown(map, nearest->at);
    if (step.random.chance(0.72)) nearest->size = std::min(nearest->size + 1, bound(tile / 2 + 3, 4, LARGEST_MOUND));
    nearest->ends_ms = std::max(nearest->ends_ms, ends_ms);
    return true;
}

void WeatherSystem::splash(PointF at, const SkyStep& step, const MapPicture& map) {
    if (!landing_at(map, at)) return;
    if (const std::size_t most = scaled(limits_.splashes, 300); splashes_.size() >= most)
        keep_newest(splashes_, most / 2);
    const auto add = [&](PointF place, int size) {
        // Unlike a mound, a splash that would be hidden is not kept at all.
        if (is_shown(map, place)) splashes_.push_back({place, size, step.now_ms, step.now_ms + limits_.splash_ms});
    };
    add(at, step.whole(5, LARGEST_SPLASH));
    if (!step.random.chance(limits_.second_splash)) return;
    const int nearby = std::max(1, map.document().tile_size() / 8);
    const PointF beside = at + PointF{step.real(-nearby, nearby), step.real(-nearby, nearby)};
    add(held_within(beside, float(step.map.w), float(step.map.h)), step.whole(3, 6));
}

} // namespace qm
