/*
 * Paints the stages of the weather from the state that the sky holds, without changing it: tints
 * over the whole canvas, puddles, what has fallen, what is falling, and lightning. Places are in
 * pixels of the map and reach the screen through the view. Ages are measured on the sky's own
 * clock, not the scene's.
 */
#include "world/draw/weather.h"

#include <algorithm>
#include <cmath>

#include "world/draw/ambient_art.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

constexpr Rgba WET_GROUND{20, 28, 54, 50}, GREY_LIGHT{56, 70, 98, 54};

// The night is dark enough by itself.
void dim(const FrameContext& frame, Rgba colour) {
    const Sky& sky = frame.scene.sky;
    // With a gloom of 0.8 and a night strength of 0.5 the share is 0.4, so an opacity of 50
    // becomes 20.
    const double share = sky.gloom() * (1 - sky.daylight().night_strength());
    frame.canvas.fill(frame.canvas.area(), Rgba(colour.rgb(), int(colour.a * share)));
}

// Says whether it is on the screen.
bool draw_speck(const FrameContext& frame, const Image& picture, PointF place, int alpha = 255) {
    const Rect target = centred(frame.view.enlarged(picture.size()), frame.view.to_screen(place));
    if (target.cut(frame.canvas.area()).empty()) return false;
    frame.canvas.draw(picture, target, {.alpha = std::uint8_t(alpha)});
    return true;
}

// How much of its time is over, from 0 to 1.
double age_of(double begins_ms, double ends_ms, const Sky& sky) {
    // The span is at least 1 ms, so something that ends as it begins doesn't divide by zero.
    return std::clamp((sky.now_ms() - begins_ms) / std::max(1.0, ends_ms - begins_ms), 0.0, 1.0);
}

// A flake rocks from side to side as it falls.
float rocking(const WeatherSystem::Particle& flake, double seconds) {
    // Separate bits of the traits set the pace, 0.45 to 1.2 radians a second, and the width, 0.4
    // to 1.75 pixels of the map to either side.
    const double speed = 0.45 + (flake.traits >> 10 & 255) / 255.0 * 0.75,
                 width = 0.4 + (flake.traits >> 18 & 3) * 0.45;
    return float(std::sin(seconds * speed + flake.phase()) * width);
}

} // namespace

void draw_wet_ground(const FrameContext& frame) { dim(frame, WET_GROUND); }
void draw_gloom(const FrameContext& frame) { dim(frame, GREY_LIGHT); }

void draw_puddles(const FrameContext& frame) {
    for (const auto& [tile, picture] : frame.scene.sky.spots().puddles) {
        if (!frame.view.tiles().contains(tile)) continue;
        // Time 0 instead of the present keeps the picture still.
        frame.canvas.draw(frame.scene.map.picture().tile(picture, 0), frame.view.tile(tile.x, tile.y));
    }
}

void draw_fallen(const FrameContext& frame) {
    const Sky& sky = frame.scene.sky;
    std::size_t room = sky.weather().mounds_drawn();
    for (const WeatherSystem::Mound& mound : sky.weather().mounds()) {
        if (mound.hidden) continue;
        // A mound of size 4 goes from 270, cut to 255 below, down to 90 at its end: it is still
        // visible when its time is over.
        const int alpha = int(250 - 180 * age_of(mound.born_ms, mound.ends_ms, sky)) + std::min(36, mound.size * 5);
        // Only what was on the screen uses up room, since && skips the countdown otherwise. The
        // order of the two operands matters.
        if (draw_speck(frame, frame.art.mound(mound.size), mound.at, std::min(255, alpha)) && --room == 0) break;
    }
    room = sky.weather().splashes_drawn();
    for (const WeatherSystem::Splash& splash : sky.weather().splashes()) {
        const double age = age_of(splash.born_ms, splash.ends_ms, sky);
        // A splash of size 10 shrinks to 7 while it fades out entirely.
        const Image& picture = frame.art.splash(int(splash.size * (1 - 0.3 * age)));
        if (draw_speck(frame, picture, splash.at, int(200 * (1 - age))) && --room == 0) break;
    }
}

void draw_falling(const FrameContext& frame) {
    const WeatherSystem& weather = frame.scene.sky.weather();
    const double seconds = frame.scene.sky.now_ms() / 1000;
    for (const WeatherSystem::Particle& particle : weather.particles()) {
        if (weather.mode() == Precipitation::snow) {
            draw_speck(frame, frame.art.flake(particle.traits), particle.at + PointF{rocking(particle, seconds), 0});
        } else if (particle.traits % weather.rain_stride() == 0) {
            draw_speck(frame, frame.art.streak(particle.speed), particle.at);
        }
    }
}

void draw_lightning(const FrameContext& frame) {
    // To be called only while there is a strike, as it is dereferenced at once.
    const Lightning::Strike& strike = *frame.scene.sky.lightning().strike();
    const double left = 1 - age_of(strike.begins_ms, strike.ends_ms, frame.scene.sky);
    frame.canvas.fill(frame.canvas.area(), {225, 242, 255, int(strike.alpha * left)});
    // The broad bluish line goes first, so that the narrow white one lies on it as its core.
    frame.canvas.lines(strike.bolt, {175, 220, 255, int(220 * left)}, 12);
    frame.canvas.lines(strike.bolt, {255, 255, 255, int(255 * left)}, 4);
}

} // namespace qm
