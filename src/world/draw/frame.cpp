#include "world/draw/frame.h"

#include <span>

#include "base/log.h"
#include "world/draw/actors.h"
#include "world/draw/ambient.h"
#include "world/draw/ambient_art.h"
#include "world/draw/bubbles.h"
#include "world/draw/doors.h"
#include "world/draw/monsters.h"
#include "world/draw/names.h"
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
bool is_gloomy(const Scene& scene) { return scene.sky.gloom() > 0; }
bool rains(const Scene& scene) { return scene.sky.weather().mode() == Precipitation::rain; }
bool stoves_burn(const Scene& scene) { return scene.sky.season() != "summer"; }
bool flashes(const Scene& scene) { return scene.sky.lightning().strike().has_value(); }
bool has_clouds(const Scene& scene) { return !scene.map.nature().dry; }
bool has_nights(const Scene& scene) { return !scene.map.nature().always_day; }
bool has_quest_sign(const Scene& scene) { return scene.quest_sign != QuestSign::none; }
bool has_bosses(const Scene& scene) { return scene.encounters && scene.map.document().bosses().size() > 0; }

void draw_floor(const FrameContext& frame) {
    frame.chunks.draw(frame.canvas, frame.scene.map.picture(), frame.view, TileGroup::floor, frame.scene.now_ms);
}

void draw_roofs(const FrameContext& frame) {
    frame.chunks.draw(frame.canvas, frame.scene.map.picture(), frame.view, TileGroup::roof, frame.scene.now_ms);
}

void draw_upright(const FrameContext& frame, std::span<const PictureLayer> layers) {
    draw_upright_tiles(frame.canvas, frame.scene.map.picture(), frame.view, layers, frame.scene.now_ms,
                       frame.scene.sky.live_wind());
}
void draw_lower_objects(const FrameContext& frame) { draw_upright(frame, below_layers()); }
void draw_upper_objects(const FrameContext& frame) { draw_upright(frame, above_layers()); }

void draw_night(const FrameContext& frame) { frame.night.draw(frame); }

struct DrawingStage {
    std::string_view tag; // of the log, should it fail
    bool (*when)(const Scene& scene);
    void (*draw)(const FrameContext& frame);
};
// One frame, from back to front.
// clang-format off
constexpr DrawingStage STAGES[] = {
    {"[MAP][DRAW][WARN]",                always,            draw_floor},         // ground, shadows, lower objects
    {"[MAP][DRAW][WARN]",                has_upright_below, draw_lower_objects}, // with trees and the like
    {"[PUDDLE][DRAW][WARN]",             is_gloomy,         draw_wet_ground},
    {"[PUDDLE][DRAW][WARN]",             rains,             draw_puddles},
    {"[WEATHER][DRAW][ACCUM][WARN]",     always,            draw_fallen},        // of snow and rain
    {"[DOOR][DRAW][WARN]",               always,            draw_doors},
    {"[PROF][DRAW][WARN]",               always,            draw_nodes},
    {"[BOSS][DRAW][WARN]",               has_bosses,        draw_bosses},
    {"[PLAYER][DRAW][ERR]",              always,            draw_those_beneath}, // with monsters, familiars, auras
    {"[MAP][DRAW][WARN]",                always,            draw_roofs},
    {"[MAP][DRAW][WARN]",                has_upright_above, draw_upper_objects},
    {"[PLAYER][DRAW][ERR]",              always,            draw_those_before},
    {"[PROF][WOOD][DRAW][WARN]",         always,            draw_falling_trees},
    {"[SMOKE][DRAW][WARN]",              stoves_burn,       draw_smoke},
    {"[WEATHER][DRAW][PRECIP][WARN]",    is_gloomy,         draw_gloom},         // what follows stays bright
    {"[WEATHER][DRAW][PRECIP][WARN]",    always,            draw_falling},
    {"[WEATHER][LIGHTNING][DRAW][WARN]", flashes,           draw_lightning},
    {"[FX][DRAW][WARN]",                 always,            draw_status_signs},
    {"[CLOUD][DRAW][WARN]",              has_clouds,        draw_clouds},
    {"[NIGHT][DRAW][WARN]",              has_nights,        draw_night},         // what follows is not darkened
    {"[LABELS][ERR]",                    always,            draw_names},
    {"[PROF][POPUP][WARN]",              always,            draw_popups},        // and "LEVEL UP"
    {"[CHAT][BUBBLE][WARN]",             always,            draw_bubbles},
    {"[PROF][SPARK][DRAW][WARN]",        always,            draw_sparks},
    {"[QUEST][MARKER][DRAW][ERR]",       has_quest_sign,    draw_quest_markers},
};
// clang-format on

} // namespace

WorldFrame::WorldFrame(Fonts& fonts, const Assets& assets, EffectSheets& effects)
    : fonts_(fonts),
      art_(std::make_unique<AmbientArt>(assets, effects)),
      node_art_(std::make_unique<NodeArt>(assets)),
      night_(std::make_unique<NightPainter>()) {}

WorldFrame::~WorldFrame() = default;

void WorldFrame::draw(Canvas& canvas, const Scene& scene) {
    const View view(scene.map.document(), scene.camera, canvas.size());
    const MapDocument& map = scene.map.document();
    const int ts = map.tile_size();
    const Rect whole = view.to_screen(Rect{0, 0, map.width() * ts, map.height() * ts});
    if (whole.cut(canvas.area()) != canvas.area()) canvas.clear();

    std::vector<Rect> quest_givers;
    const FrameContext frame{canvas, scene, view, fonts_, *art_, *node_art_, chunks_, *night_, quest_givers};
    for (const DrawingStage& stage : STAGES) {
        guarded(stage.tag, [&] {
            if (stage.when(scene)) stage.draw(frame);
        });
    }
}

} // namespace qm
