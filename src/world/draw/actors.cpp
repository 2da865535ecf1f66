#include "world/draw/actors.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/log.h"
#include "world/draw/shadows.h"

namespace qm {
namespace {

constexpr int PLAYER_LOWER = 3; // pixels that players stand nearer than the people of the game

// Somebody to be drawn; one of the two is set.
struct Someone {
    Point ground; // between his feet, on the screen
    const PlayerFigure* player = nullptr;
    const Townsman* townsman = nullptr;
};

Point ground_of(const View& view, Point corner, int lower) {
    const int half = view.tile_size() / 2;
    return {corner.x + half, corner.y + half + static_cast<int>(std::lround(lower * view.zoom()))};
}

// The square that a figure's frame fills when its feet are on the ground there.
Rect square_at(Point ground, Point feet, int side, double zoom) {
    const auto enlarged = [zoom](int pixels) { return static_cast<int>(std::lround(pixels * zoom)); };
    return {ground.x - enlarged(feet.x), ground.y - enlarged(feet.y), enlarged(side), enlarged(side)};
}

void draw_player(const FrameContext& frame, const PlayerFigure& figure, Point ground) {
    const Pose pose = figure.walker.pose(figure.player->direction);
    const bool tinted = shows_tint(*figure.player, frame.scene.tints);
    const double zoom = frame.view.zoom();
    const Point feet = figure.look.feet(pose);
    draw_ground_shadow(frame.canvas, figure.look.shape(pose), feet, ground, zoom);
    figure.look.draw(frame.canvas, square_at(ground, feet, ActorSheet::SIDE, zoom), pose, {.tinted = tinted});
}

void draw_townsman(const FrameContext& frame, const Townsman& townsman, Point ground) {
    const double zoom = frame.view.zoom();
    if (!townsman.sheet) {
        frame.canvas.fill(square_at(ground, {ActorSheet::SIDE / 2, ActorSheet::SIDE}, ActorSheet::SIDE, zoom),
                          {200, 200, 200});
        return;
    }
    const Pose pose = townsman.pose();
    const Image& picture = townsman.sheet->frame(pose);
    const Point feet = townsman.sheet->feet(pose);
    draw_ground_shadow(frame.canvas, picture, feet, ground, zoom);
    frame.canvas.draw(picture, square_at(ground, feet, ActorSheet::SIDE, zoom));
}

} // namespace

Point tile_corner(const FrameContext& frame, Tile tile, PointF offset) {
    const auto size = static_cast<float>(frame.document().tile_size());
    return frame.view.to_screen(PointF{static_cast<float>(tile.x), static_cast<float>(tile.y)} * size + offset);
}

Rect square_of(const PlayerFigure& figure, const MapDocument& map, const View& view) {
    const PointF tile{static_cast<float>(figure.player->x), static_cast<float>(figure.player->y)};
    const Point corner = view.to_screen(tile * float(map.tile_size()) + figure.walker.offset(map.tile_size()));
    const Point feet = figure.look.feet(figure.walker.pose(figure.player->direction));
    return square_at(ground_of(view, corner, PLAYER_LOWER), feet, ActorSheet::SIDE, view.zoom());
}

bool is_seen(const Scene& scene, const PlayerFigure& figure) {
    return !figure.player->look.invis || scene.sees_invisible || figure.player->id == scene.local_id;
}

bool is_seen(const Scene& scene, const Townsman& townsman) {
    const Place& place = townsman.place;
    return !townsman.hidden && place.map == scene.map.id() &&
           !scene.doors.is_open(place.map, scene.map.document(), place.tile);
}

void draw_everybody(const FrameContext& frame) {
    const int tile_size = frame.document().tile_size();
    // What stands up to two tiles beyond the edge may reach into the picture.
    const Rect near = frame.canvas.area().inset(-2 * frame.view.tile_size());
    std::vector<Someone> everybody;
    for (const auto& [id, figure] : frame.scene.crowd.figures()) {
        if (!is_seen(frame.scene, figure)) continue;
        const Point corner = tile_corner(frame, tile_of(*figure.player), figure.walker.offset(tile_size));
        if (near.contains(corner))
            everybody.push_back({.ground = ground_of(frame.view, corner, PLAYER_LOWER), .player = &figure});
    }
    for (const Townsman& townsman : frame.scene.people.all()) {
        if (!is_seen(frame.scene, townsman)) continue;
        const Point corner = tile_corner(frame, townsman.place.tile, townsman.offset(tile_size));
        if (near.contains(corner))
            everybody.push_back({.ground = ground_of(frame.view, corner, 0), .townsman = &townsman});
    }
    std::stable_sort(everybody.begin(), everybody.end(),
                     [](const Someone& a, const Someone& b) { return a.ground.y < b.ground.y; });
    for (const Someone& one : everybody) {
        guarded("[ACTOR][DRAW][ERR]", [&] {
            if (one.player) {
                draw_player(frame, *one.player, one.ground);
            } else {
                draw_townsman(frame, *one.townsman, one.ground);
            }
        });
    }
}

} // namespace qm
