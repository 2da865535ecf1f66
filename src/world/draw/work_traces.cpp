/*
 * Draws what work leaves behind for a moment: trees that tip over and fade, and sparks that fly
 * from a tile. Both are worked out afresh from the age of the trace at the scene's present time,
 * so nothing is stored between frames except the picture of the glow, which the canvas keeps.
 */
#include "world/draw/work_traces.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/software/software_canvas.h"
#include "rules/gathering.h"
#include "world/draw/node_art.h"
#include "world/draw/nodes.h"
#include "world/sky/sky.h"
#include "world/work_traces.h"

namespace qm {
namespace {

constexpr double SLIDE = 0.25;   // of a tile
constexpr float TAIL = 0.08f;    // seconds that a spark's tail lags behind
constexpr double AT_NIGHT = 1.6; // times as bright

// The canvas turns a picture about its middle: this is where that has to be for the foot to stay in its place.
Rect turned_about_foot(const Rect& upright, double degrees) {
    const double angle = degrees * std::numbers::pi / 180, arm = upright.h / 2.0;
    // A picture 40 high has an arm of 20: turned by 90 degrees, its middle moves 20 to the left
    // and 20 down. At 0 degrees it stays where it is.
    return upright.moved(int(std::lround(-std::sin(angle) * arm)), int(std::lround((1 - std::cos(angle)) * arm)));
}

void draw_fall(const FrameContext& frame, const WorkTraces::Fall& fall) {
    const FallingTree& tree = fall.tree;
    const Point tile{int(tree.tile.x), int(tree.tile.y)};
    if (!frame.view.tiles().contains(tile)) return;
    const InteractiveCell* cell = frame.document().interactive().at(tile.x, tile.y);
    const NodeCell* node = cell ? cell->node() : nullptr;
    // The node may be gone from the map by now; then the icon stored with the tree serves, and
    // further down the plain tile takes the place of the icon's own rectangle.
    const Image crown = frame.node_art.crown(node ? icon_row_of(*node) : tree.icon, frame.document().tile_size());
    if (!crown) return;

    // Up to 1 the tree is falling, beyond that it lies and fades. So `down` stops at 1 while
    // progress runs on, and the opacity reaches 0 at 1 + FADING.
    const double progress = std::max(0.0, fall.progress(frame.scene.now())), down = std::min(1.0, progress);
    // On a tile of 32 the slide ends at 8 pixels, times the tree's vx and vy.
    const double slide = down * SLIDE * frame.view.tile_size(), angle = tree.angle * down;
    const double opacity = std::clamp(1 - (progress - 1) / WorkTraces::Fall::FADING, 0.0, 1.0);
    const Rect upright = node ? place_of_icon(frame, tile, *node, crown) : frame.view.tile(tile.x, tile.y);
    frame.canvas.draw(crown, turned_about_foot(upright.moved(int(tree.vx * slide), int(tree.vy * slide)), angle),
                      {.alpha = std::uint8_t(255 * opacity), .angle = float(angle)});
}

void draw_glow(Canvas& canvas, PointF middle, int side, Rgb colour, double opacity) {
    // The key holds the side alone, because the colour comes in as a tint when drawing; anything
    // else that changed the disc itself would have to join the key.
    const Image glow = canvas.kept({"spark's glow", {side}}, [side] {
        SoftwareCanvas disc({side, side});
        disc.fill_ellipse(disc.area(), {255, 230, 160, 200});
        return disc.take();
    });
    canvas.draw(glow, centred({side, side}, {int(middle.x) + 1, int(middle.y) + 1}).at(),
                {.alpha = std::uint8_t(std::min(255.0, opacity)), .blend = Blend::add_rgb, .tint = colour});
}

void draw_spark(const FrameContext& frame, PointF origin, const WorkTraces::Spark& spark,
                std::chrono::duration<float> age, double brightness) {
    const double fade = 1 - age / spark.lives;
    if (fade <= 0) return;
    const PointF speed = spark.speed * float(frame.view.zoom());
    // The speed is constant, so the path is straight. In the first 0.08 seconds the tail reaches
    // back past the origin.
    const PointF head = origin + speed * age.count(), tail = head - speed * TAIL;
    const Rgba colour(255, int(200 + 55 * fade), int(100 + 90 * fade));
    frame.canvas.line(tail, head, colour);
    frame.canvas.fill_circle(head, 2, colour);
    // The head keeps at least a fifth of its glow until the spark goes out, while the tail fades
    // once more: half-way through at night they get 120 and 44.
    const double glow = std::max(0.2, fade) * brightness;
    draw_glow(frame.canvas, head, 6, colour.rgb(), 150 * glow);
    draw_glow(frame.canvas, tail, 4, colour.rgb(), 110 * glow * fade);
}

} // namespace

void draw_falling_trees(const FrameContext& frame) {
    for (const WorkTraces::Fall& fall : frame.scene.traces.falls()) draw_fall(frame, fall);
}

void draw_sparks(const FrameContext& frame) {
    const double hour = frame.scene.sky.daylight().time_of_day();
    // The night lies at both ends of the range, hence the "or".
    const double brightness = hour < 0.28 || hour > 0.72 ? AT_NIGHT : 1;
    for (const WorkTraces::Burst& burst : frame.scene.traces.bursts()) {
        const Point middle = frame.view.tile(int(burst.tile.x), int(burst.tile.y)).centre();
        // A burst born after the frame's present time counts as new; a negative age would push the
        // fade above 1 and the colours above 255.
        const Tick::duration age = std::max(frame.scene.now() - burst.born, Tick::duration(0));
        for (const WorkTraces::Spark& spark : burst.sparks) {
            draw_spark(frame, {float(middle.x), float(middle.y)}, spark, age, brightness);
        }
    }
}

} // namespace qm
