/*
 * Makes night in two layers: a plane of darkness with holes cut for lanterns, townsmen, lamps, lit
 * doorsteps and fireflies, and over it the coloured glows of the map's lamps. The order matters:
 * fit() sets the screen size that the plane is made with, the cuts must be done before the plane
 * darkens the canvas, and glows and fireflies come afterwards so that they aren't darkened. Holes
 * are cut anew in each frame, while glows are baked into square pieces and kept in a cache until
 * the screen's size changes or the cache needs the room. The tint of the daylight goes over
 * everything at the end, by day too.
 */
#include "world/draw/night.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/log.h"
#include "base/numbers.h"
#include "rules/recipes.h"
#include "world/draw/doors.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

constexpr std::uint8_t NIGHT = 215, CAVE = 245; // how dark they are
constexpr int LANTERN_RADIUS = 75, STEADY_RADIUS = 80, DOORLIGHT_RADIUS = 70;
constexpr int BRIGHTEST_LAMP = 200, FIREFLY_ALPHA = 180;
constexpr Rgb FIREFLY_COLOUR{210, 255, 120};

constexpr int PIECE = 128; // pixels of a side
// Up to this strength nobody sees whether a glow is there yet, so dusk begins with one piece in each frame.
constexpr std::uint8_t FAINT = 8;
// Budgets of the two caches, as multiples of the bytes that one screen of pixels takes.
constexpr double SCREENS_OF_TABLES = 3, SCREENS_OF_GLOWS = 2.5;
constexpr Size SMALLEST_SCREEN{1280, 768}; // lamps are no smaller on a smaller one

int on_screen(double radius, const View& view) {
    return int(std::min<double>(RoundLights::LARGEST_RADIUS, std::round(std::floor(radius) * view.zoom())));
}

// Yellow and orange lamps glow warmer than they are painted.
Rgb warmed(Rgb colour) {
    // Only colours with red >= green >= blue go on; bluish and greenish ones stay as painted.
    // (255, 200, 110) becomes (255, 180, 38), where red has met its limit.
    if (colour.r < colour.g || colour.g < colour.b) return colour;
    return {std::uint8_t(std::min(255.0, colour.r * 1.05 + 8)), std::uint8_t(colour.g * 0.85 + 10),
            std::uint8_t(colour.b * 0.35)};
}

// The map's picture is in the upper half, then 16 bits each for the row and the column. The casts
// keep a negative number from spilling into its neighbour's bits: piece (-1, 2) ends in
// 0x0002FFFF. The zoom is not in the key, so pieces of another zoom must be thrown away, as fit()
// does.
std::uint64_t key_of(const FrameContext& frame, Point piece) {
    return frame.scene.map.picture().id() << 32 | std::uint64_t(std::uint16_t(piece.y)) << 16 | std::uint16_t(piece.x);
}

// Pieces are counted in screen pixels from the map's own corner, not from the screen's, so they
// move with the map and stay usable while the camera walks.
Point corner_of(const FrameContext& frame, Point piece) {
    return frame.view.to_screen(PointF{}) + Point{piece.x * PIECE, piece.y * PIECE};
}

void draw_fireflies(const FrameContext& frame) {
    const Size size = frame.view.enlarged({1, 1});
    for (const Fireflies::Firefly& firefly : frame.scene.sky.fireflies().all()) {
        const Point at = frame.view.to_screen(firefly.at);
        frame.canvas.fill({at.x, at.y, size.w, size.h}, Rgba(FIREFLY_COLOUR, firefly.alpha(frame.scene.sky.now_ms())));
    }
}

} // namespace

void NightPainter::draw(const FrameContext& frame) {
    const Sky& sky = frame.scene.sky;
    // Half a night gives 128, and a full one would give 256, which doesn't fit into a byte, hence
    // the limit. At 0 the whole night is skipped.
    if (const auto strength = std::uint8_t(std::min(255.0, 256 * sky.daylight().night_strength())); strength > 0) {
        fit(frame.canvas.size());
        darkness_.reset(screen_, frame.scene.map.nature().always_dark ? CAVE : NIGHT);
        cut_lanterns(frame);
        cut_townsmen(frame);
        cut_lamps(frame);
        for (const Tile step : lit_steps(frame))
            cut(frame, middle_of(step, {}, frame.document().tile_size()), DOORLIGHT_RADIUS, 255);
        for (const Fireflies::Firefly& firefly : sky.fireflies().all())
            cut(frame, firefly.at, firefly.radius, FIREFLY_ALPHA);
        // The strength is applied once here, to the finished plane, so the cuts above needn't know
        // about dusk.
        frame.canvas.darken(darkness_, {}, strength);
        draw_glows(frame, strength);
        draw_fireflies(frame);
    }
    frame.canvas.fill(frame.canvas.area(), sky.daylight().tint(sky.weather().mode() == Precipitation::none));
}

// Another screen may enlarge a map in another way, so nothing of before fits.
void NightPainter::fit(Size screen) {
    // The exchange stores the new size even as it compares the old one, so the caches are made
    // anew once for each change.
    if (std::exchange(screen_, screen) == screen) return;
    // Each side has its own minimum: a screen of 1920 x 600 counts as 1920 x 768.
    const double bytes =
        double(std::max(screen.w, SMALLEST_SCREEN.w)) * std::max(screen.h, SMALLEST_SCREEN.h) * sizeof(Pixel);
    lights_ = RoundLights(std::size_t(SCREENS_OF_TABLES * bytes));
    glows_ = LruCache<std::uint64_t, Image>(std::size_t(SCREENS_OF_GLOWS * bytes));
}

// Place and radius are in map pixels and are enlarged here, so callers must not apply the zoom
// themselves.
void NightPainter::cut(const FrameContext& frame, PointF place, int radius, int alpha) {
    lights_.cut(darkness_, {frame.view.to_screen(place), on_screen(radius, frame.view), Rgba(0, 0, 0, alpha)});
}

// The number counts the lanterns that are lit, not the figures, and gives each its own tremble.
void NightPainter::cut_lanterns(const FrameContext& frame) {
    const MapDocument& map = frame.document();
    const Flicker& flicker = frame.scene.sky.flicker();
    std::size_t number = 0;
    for (const auto& [id, figure] : frame.scene.crowd.figures()) {
        const Player& player = *figure.player;
        const std::optional<Item>& lantern = player.gear[GearSlot::lantern];
        // Not even a game master sees the light of somebody invisible.
        if (!lantern || (player.look.invis && id != frame.scene.local_id)) continue;
        const LanternLight light = lantern_light(&*lantern);
        const PointF place = middle_of(tile_of(player), figure.walker.offset(map.tile_size()), map.tile_size());
        cut(frame, place + flicker.tremble(number++), int((LANTERN_RADIUS + flicker.breath()) * light.radius),
            int(255 * light.brightness));
    }
}

// Whoever keeps his place has a lantern, and a steady light beside it.
void NightPainter::cut_townsmen(const FrameContext& frame) {
    const MapDocument& map = frame.document();
    const Flicker& flicker = frame.scene.sky.flicker();
    // True in the first 16 ms of each half second, which keeps the log from getting these lines in
    // every frame.
    const bool logs = frame.scene.sky.profile().log_townsmen_lights && frame.scene.now_ms % 500 < 16;
    // Starts behind the highest number a player's lantern can have, so no townsman trembles in
    // step with a player.
    std::size_t number = frame.scene.crowd.figures().size();
    for (const Townsman& townsman : frame.scene.people.all()) {
        const auto& [its_map, tile] = townsman.place;
        if (!townsman.stationary || townsman.hidden || its_map != frame.scene.map.id()) continue;
        const PointF place = middle_of(tile, townsman.offset(map.tile_size()), map.tile_size());
        cut(frame, place + flicker.tremble(number++), LANTERN_RADIUS + flicker.breath(), 255);
        // This one neither trembles nor breathes as much, so the place around him stays lit while
        // the lantern moves.
        cut(frame, place, int(STEADY_RADIUS + flicker.breath() * 0.5), 255);
        if (logs) log_line("[NIGHT][NPC-LIGHT] {} at ({},{}) map={}", townsman.name, tile.x, tile.y, its_map.text());
    }
}

void NightPainter::cut_lamps(const FrameContext& frame) {
    const MapDocument& map = frame.document();
    const double breath = frame.scene.sky.flicker().breath() * 0.5;
    for (const auto& [x, y, lamp] : map.lights()) {
        // A lamp's radius is given in tiles. The breath may be added freely, as the bounds keep
        // even a tiny lamp at 8 map pixels.
        const double radius =
            bound<double>(double(lamp.radius) * map.tile_size() + breath, 8, RoundLights::LARGEST_RADIUS);
        cut(frame, middle_of({x, y}, {}, map.tile_size()), int(radius), std::min<int>(BRIGHTEST_LAMP, lamp.intensity));
    }
}

void NightPainter::draw_glows(const FrameContext& frame, std::uint8_t strength) {
    const Point origin = corner_of(frame, {});
    // Must round down and not towards zero: with the origin at 100 the first column is -1, which
    // still shows at the left edge. With the origin at -300 and a width of 1280 the columns are 2
    // to 12.
    const Point first{floor_div(-origin.x, PIECE), floor_div(-origin.y, PIECE)};
    const Point last{floor_div(screen_.w - 1 - origin.x, PIECE), floor_div(screen_.h - 1 - origin.y, PIECE)};
    const Rect seen{first.x, first.y, last.x - first.x + 1, last.y - first.y + 1};
    bool has_baked = false;
    for (int y = seen.y; y < seen.bottom(); ++y) {
        for (int x = seen.x; x < seen.right(); ++x) {
            const Image* glows = known_glows(frame, {x, y});
            // In faint dusk one missing piece is baked and the others wait for later frames. Once
            // the night is stronger a gap would show, so whatever is missing is baked at once.
            if (!glows && has_baked && strength <= FAINT) continue;
            has_baked = has_baked || !glows;
            frame.canvas.draw(glows ? *glows : bake_glows(frame, {x, y}), corner_of(frame, {x, y}),
                              {.alpha = strength});
        }
    }
    // Work ahead waits for a frame in which no visible piece had to be baked, so the two costs
    // don't add up.
    if (!has_baked) bake_ahead(frame, seen);
}

const Image* NightPainter::known_glows(const FrameContext& frame, Point piece) {
    return glows_.find(key_of(frame, piece));
}

// Lamps are placed relative to the piece's corner, which takes the camera out of the result. A
// glow that crosses a border is laid into each piece it touches, and a piece without any is kept
// as an empty picture, so its lamps aren't searched again.
const Image& NightPainter::bake_glows(const FrameContext& frame, Point piece) {
    const MapDocument& map = frame.document();
    const Point corner = corner_of(frame, piece);
    Pixels pixels;
    for (const auto& [x, y, lamp] : map.lights()) {
        const RoundLight glow{frame.view.to_screen(middle_of({x, y}, {}, map.tile_size())) - corner,
                              on_screen(std::max(8.0, double(lamp.radius) * map.tile_size() * 1.1), frame.view),
                              Rgba(warmed(lamp.color), bound(lamp.intensity / 2, 35, 140))};
        // Without the first test a lamp of intensity 0 would still glow, because the bound above
        // lifts it to 35.
        if (lamp.intensity == 0 || glow.area().cut({0, 0, PIECE, PIECE}).empty()) continue;
        if (pixels.size.empty()) pixels = Pixels({PIECE, PIECE});
        lights_.lay_over(pixels, glow);
    }
    // Reckoned before the call, since the pixels are moved away within it.
    const std::size_t bytes = (pixels.data.size() + PIECE) * sizeof(Pixel); // an empty one is not quite free
    return glows_.put(key_of(frame, piece), pixels.size.empty() ? Image() : Image(std::move(pixels)), bytes);
}

// One in each frame of those around the view, so that walking never needs a whole row of them at once.
void NightPainter::bake_ahead(const FrameContext& frame, const Rect& seen) {
    // One piece wider on each side than what is seen; the return below ends the search after the
    // first that was missing.
    const Rect around = seen.inset(-1);
    for (int y = around.y; y < around.bottom(); ++y) {
        for (int x = around.x; x < around.right(); ++x) {
            if (seen.contains({x, y}) || known_glows(frame, {x, y})) continue;
            bake_glows(frame, {x, y});
            return;
        }
    }
}

} // namespace qm
