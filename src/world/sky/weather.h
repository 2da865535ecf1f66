#pragma once

#include <cstdint>
#include <numbers>
#include <vector>

#include "engine/wind.h"
#include "world/map_shelf.h"
#include "world/sky/sky_profile.h"
#include "world/sky/sky_step.h"

namespace qm {

// Rain and snow around the view: what falls, the mounds that snow leaves, and the splashes of the rain. Which weather
// it is, it is told. Places are pixels of the map, and all lists have their oldest first.
//
// When frames come slower than 60 a second, there is less of everything.
class WeatherSystem {
public:
    struct Particle {
        PointF at, speed; // pixels a second
        double life_ms;
        std::uint32_t traits; // random bits: how it sways, how fast it falls, which flake it is

        double phase() const { return (traits & 1023) * 2 * std::numbers::pi / 1024; }
    };
    struct Mound {
        PointF at;
        int size;
        double born_ms, ends_ms;
        PictureLayer layer;
        bool hidden; // under a tree or a fence
    };
    struct Splash {
        PointF at;
        int size;
        double born_ms, ends_ms;
    };
    static constexpr int LARGEST_MOUND = 10, LARGEST_SPLASH = 9;

    WeatherSystem(const SkyProfile& profile, Random& random);

    // Another weather begins with nothing.
    void set_mode(Precipitation mode);
    void clear();
    void update(const SkyStep& step, const MapPicture& map, const Wind& wind);

    Precipitation mode() const { return mode_; }
    const std::vector<Particle>& particles() const { return particles_; }
    const std::vector<Mound>& mounds() const { return mounds_; }
    const std::vector<Splash>& splashes() const { return splashes_; }

    // How many mounds and splashes are drawn at most. Of the rain, one drop in `rain_stride`.
    std::size_t mounds_drawn() const { return limits_.drawn; }
    std::size_t splashes_drawn() const { return scaled(limits_.drawn, 200); }
    std::uint32_t rain_stride() const { return effort_ <= 2.0 / 3 ? 2 : 1; }

private:
    struct Limits {
        double drops_a_second, flakes_a_second;
        std::size_t particles, mounds, splashes, drawn;
        double mound_ms, splash_ms;
        double second_splash; // its chance
    };
    static const Limits FULL, FAST, PHONE;
    static const Limits& limits_of(const SkyProfile& profile);

    std::size_t scaled(std::size_t limit, std::size_t least) const;
    void pace(double passed_ms);
    PointF drift(const SkyStep& step, const Wind& wind) const;
    void spawn(const SkyStep& step, PointF drift);
    void steer(Particle& particle, const SkyStep& step, PointF drift) const;
    bool fall(Particle& particle, const SkyStep& step, const MapPicture& map);
    void land(PointF at, const SkyStep& step, const MapPicture& map);
    bool pile_up(PointF at, const SkyStep& step, const MapPicture& map);
    void splash(PointF at, const SkyStep& step, const MapPicture& map);

    const Limits& limits_;
    const double quality_, gust_phase_;
    Precipitation mode_ = Precipitation::none;
    std::vector<Particle> particles_;
    std::vector<Mound> mounds_;
    std::vector<Splash> splashes_;
    double unborn_ = 0; // the part of a particle that the last step owes
    double frame_ms_ = 16, effort_ = 1;
};

} // namespace qm
