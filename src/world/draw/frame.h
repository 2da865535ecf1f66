#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/canvas.h"
#include "engine/font.h"
#include "net/picture/quest_log.h"
#include "world/camera.h"
#include "world/crowd.h"
#include "world/doors.h"
#include "world/draw/chunks.h"
#include "world/draw/view.h"
#include "world/map_state.h"
#include "world/overheads.h"
#include "world/townspeople.h"

namespace qm {

class AmbientArt;
class EffectSheets;
class NightPainter;
class NodeArt;
class NodeStates;
class Sky;
class WorkTraces;
class Encounters;

// What a picture of the world shows.
struct Scene {
    const MapState& map;
    const Camera& camera;
    const Crowd& crowd;
    const Townspeople& people;
    const DoorStates& doors;
    const Sky& sky;
    const NodeStates& nodes;
    const WorkTraces& traces;
    const Overheads& overheads;
    const Encounters* encounters = nullptr;
    QuestSign quest_sign = QuestSign::none;
    // Whom the screen belongs to; empty when nobody plays, as behind the login form.
    std::string_view local_id{};
    bool sees_invisible = false; // game masters do
    bool tints = true;           // the player's own option
    std::int64_t now_ms = 0;     // of the tick clock

    Tick now() const { return Tick(std::chrono::milliseconds(now_ms)); }
};

// What each stage of one frame looks at, and what it keeps for the next frames.
struct FrameContext {
    Canvas& canvas;
    const Scene& scene;
    const View& view;
    Fonts& fonts;
    AmbientArt& art;
    NodeArt& node_art;
    TileChunkCache& chunks;
    NightPainter& night;
    std::vector<Rect>& quest_givers; // where their names have come to stand

    const MapDocument& document() const { return scene.map.document(); }
};

// Draws the map with all that is on it, in painter's order: the table of stages in frame.cpp is the picture. What it
// keeps between frames belongs to pictures, not to a world, so one of it serves the login form and the game.
class WorldFrame {
public:
    WorldFrame(Fonts& fonts, const Assets& assets, EffectSheets& effects);
    ~WorldFrame();

    void draw(Canvas& canvas, const Scene& scene);

    const TileChunkCache& chunks() const { return chunks_; }
    const NightPainter& night() const { return *night_; }
    AmbientArt& art() { return *art_; }
    NodeArt& node_art() { return *node_art_; }

private:
    Fonts& fonts_;
    TileChunkCache chunks_;
    std::unique_ptr<AmbientArt> art_;
    std::unique_ptr<NodeArt> node_art_;
    std::unique_ptr<NightPainter> night_;
};

} // namespace qm
