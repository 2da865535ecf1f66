#include "world/draw/frame.h"

#include <vector>

#include "base/log.h"
#include "base/text.h"
#include "figures/nameplate.h"
#include "world/draw/actors.h"
#include "world/draw/ambient.h"
#include "world/draw/ambient_art.h"
#include "world/draw/bubbles.h"
#include "world/draw/monsters.h"
#include "world/draw/night.h"
#include "world/draw/node_art.h"
#include "world/draw/nodes.h"
#include "world/draw/popups.h"
#include "world/draw/quest_markers.h"
#include "world/draw/signs.h"
#include "world/draw/tiles.h"
#include "world/draw/weather.h"
#include "world/draw/work_traces.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

bool always(const Scene&) { return true; }
bool has_upright_below(const Scene& scene) { return has_upright_tiles(scene.map.document(), below_layers()); }
bool has_upright_above(const Scene& scene) { return has_upright_tiles(scene.map.document(), above_layers()); }
bool rains(const Scene& scene) { return scene.sky.weather().mode() == Precipitation::rain; }
bool stoves_burn(const Scene& scene) { return scene.sky.season() != "summer"; }
bool flashes(const Scene& scene) { return scene.sky.lightning().strike().has_value(); }
bool has_clouds(const Scene& scene) { return !scene.map.nature().dry; }
bool has_nights(const Scene& scene) { return !scene.map.nature().always_day; }
bool has_overheads(const Scene& scene) { return scene.overheads != nullptr; }
bool has_bubbles(const Scene& scene) { return scene.overheads && !scene.overheads->bubbles().empty(); }
bool has_quest_sign(const Scene& scene) { return scene.quest_sign != QuestSign::none; }
bool has_bosses(const Scene& scene) { return scene.encounters && scene.map.document().bosses().size() > 0; }

// Names hang from a point above the head that follows the tile and not the figure, so they don't shake while it walks.
Point name_anchor(const FrameContext& frame, Point corner) {
    constexpr int ABOVE_THE_HEAD = 7; // pixels
    const View& view = frame.view;
    return {corner.x, corner.y - view.tile_size() / 2 - static_cast<int>(ABOVE_THE_HEAD * view.zoom())};
}

struct Name {
    WrittenPlate plate;
    Point anchor;
    bool gives_quests = false;
};

} // namespace

// clang-format off
const WorldFrame::Stage WorldFrame::STAGES[] = {
    {"[MAP][DRAW][WARN]",                always,            &WorldFrame::draw_floor}, // ground, shadows, lower objects
    {"[MAP][DRAW][WARN]",                has_upright_below, &WorldFrame::draw_lower_objects}, // with trees and the like
    {"[PUDDLE][DRAW][WARN]",             rains,             &WorldFrame::plain<draw_puddles>},
    {"[WEATHER][DRAW][ACCUM][WARN]",     always,            &WorldFrame::plain<draw_fallen>}, // of snow and rain
    {"[DOOR][DRAW][WARN]",               always,            &WorldFrame::draw_doors},
    {"[PROF][DRAW][WARN]",               always,            &WorldFrame::plain<draw_nodes>},
    {"[BOSS][DRAW][WARN]",               has_bosses,        &WorldFrame::draw_bosses},
    {"[PLAYER][DRAW][ERR]",              always,            &WorldFrame::draw_actors}, // with monsters, familiars, auras
    {"[MAP][DRAW][WARN]",                always,            &WorldFrame::draw_roofs},
    {"[MAP][DRAW][WARN]",                has_upright_above, &WorldFrame::draw_upper_objects},
    {"[PROF][WOOD][DRAW][WARN]",         always,            &WorldFrame::plain<draw_falling_trees>},
    {"[SMOKE][DRAW][WARN]",              stoves_burn,       &WorldFrame::plain<draw_smoke>},
    {"[WEATHER][DRAW][PRECIP][WARN]",    always,            &WorldFrame::plain<draw_falling>},
    {"[WEATHER][LIGHTNING][DRAW][WARN]", flashes,           &WorldFrame::plain<draw_lightning>},
    {"[PROF][POPUP][WARN]",              has_overheads,     &WorldFrame::draw_words}, // and "LEVEL UP"
    {"[FX][DRAW][WARN]",                 always,            &WorldFrame::plain<draw_status_signs>},
    {"[LABELS][ERR]",                    always,            &WorldFrame::draw_names},
    {"[CLOUD][DRAW][WARN]",              has_clouds,        &WorldFrame::plain<draw_clouds>},
    {"[NIGHT][DRAW][WARN]",              has_nights,        &WorldFrame::draw_night}, // what follows is not darkened
    {"[CHAT][BUBBLE][WARN]",             has_bubbles,       &WorldFrame::draw_speech},
    {"[PROF][SPARK][DRAW][WARN]",        always,            &WorldFrame::plain<draw_sparks>},
    {"[QUEST][MARKER][DRAW][ERR]",       has_quest_sign,    &WorldFrame::draw_markers},
};
// clang-format on

WorldFrame::WorldFrame(Fonts& fonts, const Assets& assets, EffectSheets& effects)
    : fonts_(fonts),
      art_(std::make_unique<AmbientArt>(assets, effects)),
      node_art_(std::make_unique<NodeArt>(assets)),
      night_(std::make_unique<NightPainter>()) {}

WorldFrame::~WorldFrame() = default;

void WorldFrame::draw(Canvas& canvas, const Scene& scene) {
    if (!scene.map.loaded()) {
        canvas.clear();
        return;
    }
    const View view(scene.map.document(), scene.camera, canvas.size());
    const MapDocument& map = scene.map.document();
    const int ts = map.tile_size();
    const Rect whole = view.to_screen(Rect{0, 0, map.width() * ts, map.height() * ts});
    if (whole.cut(canvas.area()) != canvas.area()) canvas.clear();

    const FrameContext frame{canvas, scene, view, *art_, *node_art_};
    for (const Stage& stage : STAGES) {
        guarded(stage.tag, [&] {
            if (stage.when(scene)) (this->*stage.draw)(frame);
        });
    }
}

void WorldFrame::draw_floor(const FrameContext& frame) {
    chunks_.draw(frame.canvas, frame.scene.map.picture(), frame.view, TileGroup::floor, frame.scene.now_ms);
}

void WorldFrame::draw_lower_objects(const FrameContext& frame) {
    draw_upright_tiles(frame.canvas, frame.scene.map.picture(), frame.view, below_layers(), frame.scene.now_ms,
                       frame.scene.sky.live_wind());
}

void WorldFrame::draw_doors(const FrameContext& frame) {
    const MapId& map = frame.scene.map.id();
    for (const auto& [x, y, cell] : frame.document().interactive()) {
        const DoorCell* door = cell.door();
        if (!door || !frame.view.tiles().contains({x, y})) continue;
        if (frame.scene.doors.is_open(map, frame.document(), {x, y}) != false) continue;
        frame.canvas.draw(frame.scene.map.picture().tile(door->closed, frame.scene.now_ms), frame.view.tile(x, y));
    }
}

void WorldFrame::draw_bosses(const FrameContext& frame) { draw_standing_bosses(frame, fonts_); }

void WorldFrame::draw_actors(const FrameContext& frame) { draw_everybody(frame); }

void WorldFrame::draw_roofs(const FrameContext& frame) {
    chunks_.draw(frame.canvas, frame.scene.map.picture(), frame.view, TileGroup::roof, frame.scene.now_ms);
}

void WorldFrame::draw_upper_objects(const FrameContext& frame) {
    draw_upright_tiles(frame.canvas, frame.scene.map.picture(), frame.view, above_layers(), frame.scene.now_ms,
                       frame.scene.sky.live_wind());
}

void WorldFrame::draw_night(const FrameContext& frame) { night_->draw(frame); }

void WorldFrame::draw_words(const FrameContext& frame) { draw_popups(frame, fonts_); }

void WorldFrame::draw_speech(const FrameContext& frame) { draw_bubbles(frame, fonts_); }

void WorldFrame::draw_markers(const FrameContext& frame) { draw_quest_markers(frame, fonts_, quest_givers_); }

void WorldFrame::draw_names(const FrameContext& frame) {
    quest_givers_.clear();
    const int tile_size = frame.document().tile_size();
    const Rect nearby = frame.canvas.area().inset(-4 * frame.view.tile_size());
    std::vector<Name> names;
    const auto add = [&](const Nameplate& plate, Tile tile, PointF offset, bool gives_quests = false) {
        const Point corner = tile_corner(frame, tile, offset);
        if (!nearby.contains(corner)) return;
        names.push_back(
            {WrittenPlate(fonts_, plate, frame.view.tile_size()), name_anchor(frame, corner), gives_quests});
    };
    const auto add_player = [&](const PlayerFigure& figure, bool is_local) {
        if (!is_seen(frame.scene, figure)) return;
        const StaffTitle title = figure.godmode ? StaffTitle::game_master : StaffTitle::none;
        add(nameplate_of(*figure.player, is_local, title), tile_of(*figure.player), figure.walker.offset(tile_size));
    };
    // Of those in one row the first keeps his place, so the order must not change while somebody walks by.
    if (const PlayerFigure* own = frame.scene.crowd.find(frame.scene.local_id)) add_player(*own, true);
    for (const Townsman& townsman : frame.scene.people.all()) {
        if (!is_seen(frame.scene, townsman) || !role_has_nameplate(townsman.role)) continue;
        add({.name = townsman.name}, townsman.place.tile, townsman.offset(tile_size),
            equal_ignoring_case(townsman.role, "questgiver"));
    }
    for (const auto& [id, figure] : frame.scene.crowd.figures()) {
        if (id != frame.scene.local_id) add_player(figure, false);
    }
    std::vector<Rect> areas;
    for (const Name& name : names) areas.push_back(name.plate.area(name.anchor));
    const std::vector<int> raised = keep_apart(areas);
    for (std::size_t i = 0; i < names.size(); ++i) {
        names[i].plate.draw(frame.canvas, names[i].anchor - Point{0, raised[i]});
        if (names[i].gives_quests) quest_givers_.push_back(areas[i].moved(0, -raised[i]));
    }
}

} // namespace qm
