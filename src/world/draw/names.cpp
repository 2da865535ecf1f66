#include "world/draw/names.h"

#include "base/text.h"
#include "figures/nameplate.h"
#include "rules/gathering.h"
#include "world/draw/actors.h"
#include "world/node_states.h"
#include "world/overheads.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

// They hang from a point above the head that follows the tile and not the figure, so they don't shake while it walks.
Point anchor_over(const View& view, Point corner) {
    constexpr int ABOVE_THE_HEAD = 7; // pixels
    return {corner.x, corner.y - view.tile_size() / 2 - static_cast<int>(ABOVE_THE_HEAD * view.zoom())};
}

struct Name {
    WrittenPlate plate;
    Point anchor;
    bool is_player = false, gives_quests = false;
};

// Half of the trees and rocks are only there to be looked at. Those that give something, and the places where something
// can be made, are named as soon as the local player comes near.
template <class Add>
void name_nodes(const FrameContext& frame, Tile player, const Add& add) {
    constexpr std::int64_t REACH = 3; // tiles, each way
    const Scene& scene = frame.scene;
    // The popup over his head, which tells what his work has brought, would cover these names.
    if (std::ranges::count(scene.overheads.popups(), scene.local_id, &Overheads::Popup::player_id) > 0) return;
    for (const auto& [x, y, cell] : frame.document().interactive()) {
        const NodeCell* node = cell.node();
        if (!node || std::max(std::abs(x - player.x), std::abs(y - player.y)) > REACH) continue;
        const Practice* practice = practice_of(node->skill);
        if (!practice || !scene.nodes.looks_ready({scene.map.id(), {x, y}}, *node, scene.sky.season(), scene.now())) {
            continue;
        }
        const std::string name = practice->gathers() ? yield_of(*node, *practice).item : std::string(practice->name);
        // A node is one tile high, and people are two.
        add({.name = name, .colour = {255, 226, 150}}, Tile{x, y}, PointF{0, float(frame.document().tile_size())});
    }
}

// Of those in one row the first keeps his place, so the order must not change while somebody walks by.
std::vector<Name> names_in(const FrameContext& frame) {
    const int tile_size = frame.document().tile_size();
    const Rect nearby = frame.canvas.area().inset(-4 * frame.view.tile_size());
    std::vector<Name> names;
    const auto add = [&](const Nameplate& plate, Tile tile, PointF offset, bool gives_quests = false) {
        const Point corner = tile_corner(frame, tile, offset);
        if (!nearby.contains(corner)) return;
        names.push_back({WrittenPlate(frame.fonts, plate, frame.view.tile_size()), anchor_over(frame.view, corner),
                         plate.is_player, gives_quests});
    };
    const auto add_player = [&](const PlayerFigure& figure, bool is_local) {
        if (!is_seen(frame.scene, figure)) return;
        const StaffTitle title = figure.godmode ? StaffTitle::game_master : StaffTitle::none;
        add(nameplate_of(*figure.player, is_local, title), tile_of(*figure.player), figure.walker.offset(tile_size));
    };
    if (const PlayerFigure* own = frame.scene.crowd.find(frame.scene.local_id)) add_player(*own, true);
    for (const Townsman& townsman : frame.scene.people.all()) {
        if (!is_seen(frame.scene, townsman) || !role_has_nameplate(townsman.role)) continue;
        add({.name = townsman.name}, townsman.place.tile, townsman.offset(tile_size),
            equal_ignoring_case(townsman.role, "questgiver"));
    }
    for (const auto& [id, figure] : frame.scene.crowd.figures()) {
        if (id != frame.scene.local_id) add_player(figure, false);
    }
    if (const PlayerFigure* own = frame.scene.crowd.find(frame.scene.local_id)) {
        name_nodes(frame, tile_of(*own->player), add);
    }
    return names;
}

} // namespace

void draw_names(const FrameContext& frame) {
    const std::vector<Name> names = names_in(frame);
    constexpr int GAP = 3; // else two neighbours would read as one
    std::vector<Rect> areas;
    for (const Name& name : names) areas.push_back(name.plate.area(name.anchor).inset(-GAP, 0));
    const std::vector<std::optional<int>> raised = keep_apart(areas);
    for (std::size_t i = 0; i < names.size(); ++i) {
        const int up = raised[i].value_or(0);
        // Without room players keep their names, whoever else is there has none.
        if (raised[i] || names[i].is_player) names[i].plate.draw(frame.canvas, names[i].anchor - Point{0, up});
        if (names[i].gives_quests) frame.quest_givers.push_back(areas[i].moved(0, -up));
    }
}

} // namespace qm
