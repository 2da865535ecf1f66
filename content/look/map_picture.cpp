#include "look/map_picture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

namespace look {
namespace {

using paint::Canvas;
using paint::Colour;
using qm::PictureLayer;

// Where a light lies and how far it reaches, in pixels of the picture.
struct Light {
    int x, y, radius, alpha;
    Colour glow{};
    int glow_alpha = 0;
};

double strength(const Light& light, double radius, int x, int y) {
    const double away = std::hypot(x + 0.5 - light.x, y + 0.5 - light.y) / radius;
    return away >= 1 ? 0 : std::pow(1 - away, 2.2);
}

template <class Act>
void within(const Canvas& picture, const Light& light, double radius, Act act) {
    const int reach = static_cast<int>(radius);
    for (int y = std::max(0, light.y - reach); y < std::min(picture.height(), light.y + reach); ++y)
        for (int x = std::max(0, light.x - reach); x < std::min(picture.width(), light.x + reach); ++x)
            if (const double here = strength(light, radius, x, y); here > 0) act(x, y, here);
}

std::vector<Light> lights_of(const qm::MapDocument& map, const std::vector<Person>& people) {
    std::vector<Light> lights;
    for (const auto& [x, y, cell] : map.lights()) {
        int r = cell.color.r, g = cell.color.g, b = cell.color.b;
        if (r >= g && g >= b)
            b = b * 35 / 100, g = std::min(255, g * 85 / 100 + 10), r = std::min(255, r * 105 / 100 + 8);
        const auto byte = [](int value) { return static_cast<std::uint8_t>(value); };
        lights.push_back({x * TILE + TILE / 2,
                          y * TILE + TILE / 2,
                          cell.radius * TILE,
                          std::min<int>(200, cell.intensity),
                          {byte(r), byte(g), byte(b), 255},
                          std::clamp(cell.intensity / 2, 35, 140)});
    }
    for (const Person& person : people)
        for (const int radius : {37, 40})
            lights.push_back({person.x * TILE + TILE / 2, person.y * TILE + TILE / 2, radius, 255});
    return lights;
}

void darken(Canvas& picture, const std::vector<Light>& lights, int darkness) {
    std::vector<int> dark(picture.pixels().size(), darkness);
    for (const Light& light : lights)
        within(picture, light, light.radius, [&](int x, int y, double here) {
            int& left = dark[static_cast<std::size_t>(y) * static_cast<std::size_t>(picture.width()) +
                             static_cast<std::size_t>(x)];
            left = std::max(0, left - static_cast<int>(light.alpha * here));
        });
    const auto blend = [&](int x, int y, Colour over, int alpha) {
        const Colour under = picture.get(x, y);
        const auto mix = [&](int a, int b) { return static_cast<std::uint8_t>((a * alpha + b * (255 - alpha)) / 255); };
        picture.set(x, y, {mix(over.r, under.r), mix(over.g, under.g), mix(over.b, under.b), 255});
    };
    for (int y = 0, at = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x, ++at) blend(x, y, {0, 0, 0, 255}, dark[static_cast<std::size_t>(at)]);
    for (const Light& light : lights)
        if (light.glow_alpha)
            within(picture, light, light.radius * 1.1, [&](int x, int y, double here) {
                blend(x, y, light.glow, static_cast<int>(light.glow_alpha * here));
            });
}

} // namespace

Canvas Tilesets::cell(std::string_view tileset, std::int64_t index) {
    auto sheet = sheets_.find(tileset);
    if (sheet == sheets_.end()) {
        const std::string* file = data_.find("tiles/" + std::string(tileset));
        if (!file) throw std::runtime_error("there is no tileset " + std::string(tileset));
        sheet = sheets_.emplace(tileset, paint::read_png(*file)).first;
    }
    const int columns = sheet->second.width() / TILE, at = static_cast<int>(index);
    return sheet->second.part(at % columns * TILE, at / columns * TILE, TILE, TILE);
}

Canvas map_picture(const qm::MapDocument& map, Tilesets& tilesets, const std::vector<Person>& people, Sky sky) {
    Canvas picture(map.width() * TILE, map.height() * TILE, paint::INK);
    const auto each = [&](auto act) {
        for (int y = 0; y < map.height(); ++y)
            for (int x = 0; x < map.width(); ++x) act(x, y);
    };
    const auto draw = [&](const qm::TileRef& tile, int x, int y) {
        if (tile) picture.draw(tilesets.cell(map.tileset_of(tile), map.frame(tile, 0)), x * TILE, y * TILE);
    };
    // Moving cells come after the resting ones of their group.
    const auto group = [&](std::initializer_list<PictureLayer> layers) {
        for (const bool moving : {false, true})
            for (const PictureLayer layer : layers)
                each([&](int x, int y) {
                    if (const qm::TileRef tile = map.tile(layer, x, y); (tile.animation != 0) == moving)
                        draw(tile, x, y);
                });
    };
    group({PictureLayer::ground});
    each([&](int x, int y) {
        if (const int shade = map.shadow(x, y))
            picture.draw(Canvas(TILE, TILE, {0, 0, 0, static_cast<std::uint8_t>(shade)}), x * TILE, y * TILE);
    });
    group({PictureLayer::object1, PictureLayer::object2, PictureLayer::object3, PictureLayer::object4});
    for (const auto& [x, y, cell] : map.interactive()) {
        draw(cell.own, x, y);
        if (const qm::DoorCell* door = cell.door()) draw(door->closed, x, y);
        if (const qm::NodeCell* node = cell.node()) draw(node->picture, x, y);
    }
    for (const Person& person : people)
        picture.draw(person.picture, person.x * TILE + (TILE - person.picture.width()) / 2,
                     (person.y + 1) * TILE - person.picture.height());
    group({PictureLayer::object5, PictureLayer::object6, PictureLayer::object7, PictureLayer::object8});
    if (sky != Sky::DAY) darken(picture, lights_of(map, people), sky == Sky::CAVE ? 245 : 215);
    return picture;
}

} // namespace look
