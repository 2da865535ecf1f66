/*
 * Draws the gathering nodes in view in two passes: first each node's shadow and its own picture,
 * then the icons of what is ready to be gathered. The icons wait in a list so that no neighbour's
 * picture or shadow, drawn later, can cover a crown that reaches out of its tile. NodeStates and
 * the falling trees decide whether there is an icon, NodeArt supplies it and tells where it
 * stands, and the wind makes plants lean.
 */
#include "world/draw/nodes.h"

#include <algorithm>
#include <numbers>
#include <vector>

#include "base/numbers.h"
#include "rules/gathering.h"
#include "world/draw/node_art.h"
#include "world/draw/shadows.h"
#include "world/node_states.h"
#include "world/sky/sky.h"
#include "world/work_traces.h"

namespace qm {
namespace {

constexpr double SWAY_SPEED = 1.35;

// What grows, and moves in the wind. Lift and sway are parts of a tile, the sway's limits pixels.
struct Plant {
    std::string_view skill;
    float lift, sway, least_sway, most_sway, gust;
};
constexpr Plant PLANTS[] = {
    {"woodcutting", 0.09f, 0.05f, 0.45f, 2.2f, 0.22f},
    {"foraging", 0, 0.038f, 0.3f, 1.45f, 0.28f},
};

// Null for whatever doesn't grow, which callers take as neither lifted nor swaying.
const Plant* plant_of(const NodeCell& node) {
    const Plant* plant = std::ranges::find(PLANTS, node.skill, &Plant::skill);
    return plant == std::end(PLANTS) ? nullptr : plant;
}

const Image& picture_of(const FrameContext& frame, const NodeCell& node) {
    return frame.scene.map.picture().tile(node.picture, frame.scene.now_ms);
}

Point enlarged(const View& view, Point way) {
    return {int(round_even(way.x * view.zoom())), int(round_even(way.y * view.zoom()))};
}

// The wind's own strength only tells whether there is any; how far a plant leans comes from the
// table. A tree on tiles of 32 pixels gets 1.6, and on tiles of 64 it gets 2.2 instead of 3.2. The
// zoom comes after the limits, so the sway looks alike at any zoom.
PointF lean_of(const FrameContext& frame, Wind wind, Point tile, const NodeCell& node) {
    const Plant* plant = plant_of(node);
    if (!plant || wind.strength <= 0) return {};
    const auto size = float(frame.document().tile_size());
    wind.strength = std::clamp(size * plant->sway, plant->least_sway, plant->most_sway) * float(frame.view.zoom());
    wind.gust = plant->gust;
    // A number from 0 to 1023 that is fixed for each tile and becomes its phase, so neighbours
    // don't sway in step. Tile (1, 0) gets 627, a phase of about 3.85.
    const std::int64_t lot = (std::int64_t(tile.x) * 928'371 + std::int64_t(tile.y) * 364'479) & 1023;
    return wind.sway(double(frame.scene.now_ms) / 1000, double(lot) / 1023 * 2 * std::numbers::pi, SWAY_SPEED);
}

// A crown that is falling doesn't stand as well.
bool shows_icon(const Scene& scene, Tile tile, const NodeCell& node) {
    const auto falls_here = [tile](const WorkTraces::Fall& fall) { return fall.tree.tile == tile; };
    if (node.skill == "woodcutting" && std::ranges::any_of(scene.traces.falls(), falls_here)) return false;
    return scene.nodes.looks_ready({scene.map.id(), tile}, node, scene.sky.season(), scene.now());
}

// Fish swim, and have none. A tree's is that of its crown, as long as it has one.
void draw_node_shadow(const FrameContext& frame, const NodeCell& node, const Image& icon, const Rect& square) {
    const Image& picture = picture_of(frame, node);
    if (!picture || node.skill == "fishing") return;
    const Image& caster = icon && node.skill == "woodcutting" ? icon : picture;
    // The shadow starts at the foot of the node's own picture even when the crown casts it,
    // because that is where the trunk meets the ground.
    const Point ground = square.at() + enlarged(frame.view, frame.node_art.foot(picture));
    draw_ground_shadow(frame.canvas, caster, frame.node_art.foot(caster), ground, frame.view.zoom());
}

} // namespace

// Moves the tile's square so that the icon's foot comes to stand on the foot of the picture, less
// the lift. With feet at (16, 30) and (16, 28) and a picture 32 high, the lift is 3 and the shift
// -1, which a zoom of 2 makes -2. Without a plant or a picture the icon fills the tile itself.
Rect place_of_icon(const FrameContext& frame, Point tile, const NodeCell& node, const Image& icon) {
    const Rect square = frame.view.tile(tile.x, tile.y);
    const Plant* plant = plant_of(node);
    const Image& picture = picture_of(frame, node);
    if (!plant || !picture) return square;
    const Point lift{0, int(round_even(plant->lift * float(picture.height())))};
    const Point shift = enlarged(frame.view, frame.node_art.foot(picture) - frame.node_art.foot(icon) - lift);
    return square.moved(shift.x, shift.y);
}

void draw_nodes(const FrameContext& frame) {
    struct Topping {
        Image icon;
        Rect place;
        PointF lean;
    };
    std::vector<Topping> toppings;
    const Scene& scene = frame.scene;
    const Wind wind = scene.sky.wind();
    for (const auto& [x, y, cell] : frame.document().interactive()) {
        const NodeCell* node = cell.node();
        if (!node || !frame.view.tiles().contains({x, y}) || !practice_of(node->skill)) continue;
        const bool ready = shows_icon(scene, {x, y}, *node);
        // An empty icon also tells the shadow to fall from the node's own picture.
        const Image icon = ready ? frame.node_art.icon(*node, frame.document().tile_size()) : Image();
        const Rect square = frame.view.tile(x, y);
        draw_node_shadow(frame, *node, icon, square);
        frame.canvas.draw(picture_of(frame, *node), square);
        if (!icon) continue;
        toppings.push_back({icon, place_of_icon(frame, {x, y}, *node, icon), lean_of(frame, wind, {x, y}, *node)});
    }
    for (const Topping& topping : toppings) frame.canvas.draw(topping.icon, topping.place, {.lean = topping.lean});
}

} // namespace qm
