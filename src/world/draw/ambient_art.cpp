#include "world/draw/ambient_art.h"

#include <algorithm>
#include <cmath>

#include "base/assets.h"
#include "base/log.h"
#include "base/text.h"
#include "engine/image_edit.h"
#include "engine/load_image.h"
#include "engine/software/software_canvas.h"
#include "world/sky/weather.h"

namespace qm {
namespace {

constexpr std::string_view AURA_STYLES[] = {"yellow", "red", "blue", "white"};
constexpr int AURA_SIDE = 64, AURA_FRAMES = 4;
constexpr int LEANS = 16; // of a streak of rain to each side, from upright to level

struct FlakeStyle {
    int diameter, core_alpha, glow_alpha;
};
constexpr FlakeStyle FLAKES[] = {{3, 230, 110}, {3, 245, 140}, {4, 220, 100},
                                 {4, 240, 130}, {5, 225, 95},  {5, 245, 125}};

Image paint_flake(const FlakeStyle& style) {
    const int side = style.diameter + 4, radius = style.diameter / 2;
    const PointF middle{float(side / 2), float(side / 2)};
    SoftwareCanvas flake({side, side});
    flake.fill_circle(middle, float(radius + 1), {230, 242, 255, style.glow_alpha});
    flake.fill_circle(middle, float(radius), {248, 252, 255, style.core_alpha});
    if (radius >= 2) flake.fill_circle(middle - PointF{1, 1}, 1, {255, 255, 255, std::min(255, style.core_alpha + 20)});
    return flake.take();
}

Image paint_mound(int size) {
    SoftwareCanvas mound({size + 4, size + 4});
    const Rect body{2, 2, size, size};
    mound.fill_ellipse(body.inset(-1), {228, 238, 250, 185});
    mound.fill_ellipse(body, {246, 250, 255});
    if (size >= 4) mound.fill_ellipse({2 + size / 4, 2 + size / 5, size / 3, size / 3}, WHITE);
    return mound.take();
}

Image paint_splash(int size) {
    SoftwareCanvas splash({size, size});
    splash.fill_ellipse({0, 0, size, size}, {180, 220, 255});
    return splash.take();
}

// `lean` is how far it goes to the right for each pixel of its length. A quarter of its length lies behind its place.
// Its pixels are whole ones: with smooth edges one wouldn't see so thin a line.
Image paint_streak(float lean) {
    constexpr int LENGTH = 9;
    SoftwareCanvas streak({2 * LENGTH, 2 * LENGTH});
    for (int step = 0; step < LENGTH; ++step) {
        const PointF at = PointF{lean, std::sqrt(1 - lean * lean)} * (float(step) - LENGTH / 4.0f);
        streak.fill({LENGTH + int(std::lround(at.x)), LENGTH + int(std::lround(at.y)), 1, 1}, {200, 220, 255});
    }
    return streak.take();
}

} // namespace

AmbientArt::AmbientArt(const Assets& assets, EffectSheets& effects) : assets_(assets), effects_(effects) {
    for (const FlakeStyle& style : FLAKES) flakes_.push_back(paint_flake(style));
    for (int size = 0; size <= WeatherSystem::LARGEST_MOUND; ++size) mounds_.push_back(paint_mound(std::max(2, size)));
    for (int size = 0; size <= WeatherSystem::LARGEST_SPLASH; ++size)
        splashes_.push_back(paint_splash(std::max(2, size)));
    for (int lean = -LEANS; lean <= LEANS; ++lean) streaks_.push_back(paint_streak(float(lean) / LEANS));
}

const std::vector<Image>& AmbientArt::clouds() { return numbered("tiles/clouds/cloud", 7); }

const std::vector<Image>& AmbientArt::smoke(bool winter, int side, int tile_size) {
    if (const auto known = smoke_.find({winter, side}); known != smoke_.end()) return known->second;
    // A plume grows from half a tile, so all of these are needed within seconds.
    for (int each = std::min(side, tile_size / 2); each <= std::max(side, tile_size); ++each) {
        const auto [sized, is_new] = smoke_.try_emplace({winter, each});
        if (!is_new) continue;
        for (const Image& picture : numbered(winter ? "tiles/smoke/smoke_winter" : "tiles/smoke/smoke", 4)) {
            sized->second.push_back(scaled(picture, {each, each}, Scaling::smooth));
        }
    }
    return smoke_.at({winter, side});
}

const std::vector<AmbientArt::AuraFrame>& AmbientArt::aura(std::string_view style) {
    const auto known = std::ranges::find(AURA_STYLES, lower(trim(style)));
    style = known == std::end(AURA_STYLES) ? AURA_STYLES[0] : *known;
    const auto [entry, is_new] = auras_.try_emplace(style);
    if (!is_new) return entry->second;

    Image sheet = read(fmt::format("tiles/player/aura_{}.png", style));
    if (!sheet) sheet = read("tiles/player/aura_yellow.png");
    if (!sheet) sheet = read("tiles/player/aura.png");
    if (sheet.width() < AURA_FRAMES * AURA_SIDE || sheet.height() < AURA_SIDE) return entry->second;
    // The second row is the one for the front of a figure.
    const int y = sheet.height() >= 2 * AURA_SIDE ? AURA_SIDE : 0;
    for (int i = 0; i < AURA_FRAMES; ++i) {
        const Image frame = sheet.part({i * AURA_SIDE, y, AURA_SIDE, AURA_SIDE});
        const Rect seen = frame.visible(13);
        entry->second.push_back({frame, (seen.empty() ? AURA_SIDE : seen.bottom()) - 1});
    }
    return entry->second;
}

const EffectSheetPtr& AmbientArt::sign(std::string_view status) {
    const auto known = signs_.find(status);
    return (known != signs_.end() ? known : signs_.emplace(status, effects_.get(status)).first)->second;
}

const Image& AmbientArt::streak(PointF speed) const {
    const float length = std::sqrt(speed.x * speed.x + speed.y * speed.y);
    return streaks_[std::size_t(LEANS + (length > 0.0001f ? std::lround(speed.x / length * LEANS) : 0))];
}

// No picture when it is missing or damaged.
Image AmbientArt::read(const std::string& path) {
    const auto [file, is_new] = files_.try_emplace(path);
    if (is_new && assets_.exists(path)) {
        guarded(fmt::format("[SKY][LOAD][WARN] {}:", path), [&] { file->second = load_image(assets_, path); });
    }
    return file->second;
}

const std::vector<Image>& AmbientArt::numbered(const std::string& stem, int count) {
    const auto [series, is_new] = series_.try_emplace(stem);
    for (int number = 1; is_new && number <= count; ++number) {
        if (Image picture = read(fmt::format("{}{}.png", stem, number))) series->second.push_back(std::move(picture));
    }
    return series->second;
}

} // namespace qm
