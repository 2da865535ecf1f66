#include "world/draw/actors.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/log.h"
#include "world/draw/aura.h"
#include "world/draw/monsters.h"
#include "world/draw/shadows.h"
#include "world/draw/tiles.h"
#include "world/monsters/encounters.h"

namespace qm {
namespace {

constexpr int PLAYER_LOWER = 3;    // pixels that players stand nearer than the people of the game
constexpr int FAMILIAR_HOVERS = 6; // pixels above its shadow
constexpr Rgb AFTERIMAGE_TINT{80, 160, 255};
// How far somebody reaches up beyond his own tile at most, in pixels of the map, and with an aura or afterimages. To
// the other sides it is half as far.
constexpr int REACH = 64, LONG_REACH = 192;

// Somebody to be drawn; one of them is set.
struct Someone {
    Point ground; // between his feet, on the screen
    const PlayerFigure* player = nullptr;
    const Townsman* townsman = nullptr;
    const Familiar* familiar = nullptr;
    const MapMonster* monster = nullptr;

    int reach() const {
        return player && (player->player->look.aura_enabled || !player->trail.ghosts().empty()) ? LONG_REACH : REACH;
    }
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

// Where a player's feet would be, with the middle of his tile at this place of the map.
Point ground_at(const FrameContext& frame, PointF middle) {
    const float half = float(frame.document().tile_size()) / 2;
    return ground_of(frame.view, frame.view.to_screen(middle - PointF{half, half}), PLAYER_LOWER);
}

void draw_trail(const FrameContext& frame, const Trail& trail) {
    for (const Trail::Ghost& ghost : trail.ghosts()) {
        const Rect square = square_at(ground_at(frame, ghost.place), ghost.feet, ActorSheet::SIDE, frame.view.zoom());
        frame.canvas.draw(ghost.picture, square, {.alpha = ghost.alpha, .tint = AFTERIMAGE_TINT});
    }
}

void draw_familiar(const FrameContext& frame, const Familiar& familiar, Point ground) {
    const double zoom = frame.view.zoom();
    const Image& picture = familiar.sheet()->frame(familiar.pose());
    const Point feet = familiar.sheet()->feet(familiar.pose());
    draw_ground_shadow(frame.canvas, picture, feet, ground + Point{0, int(FAMILIAR_HOVERS * zoom)}, zoom);
    frame.canvas.draw(picture, square_at(ground, feet, ActorSheet::FAMILIAR_SIDE, zoom));
}

void draw_player(const FrameContext& frame, const PlayerFigure& figure, Point ground, AuraPainter& auras) {
    const Pose pose = figure.walker.pose(figure.player->direction);
    const bool tinted = shows_tint(*figure.player, frame.scene.tints);
    const double zoom = frame.view.zoom();
    const Point feet = figure.look.feet(pose);
    draw_ground_shadow(frame.canvas, figure.look.shape(pose), feet, ground, zoom);
    draw_trail(frame, figure.trail);
    figure.look.draw(frame.canvas, square_at(ground, feet, ActorSheet::SIDE, zoom), pose, {.tinted = tinted});
    auras.draw(figure, pose, ground);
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

void add_monsters(const FrameContext& frame, const Rect& nearby, std::vector<Someone>& everybody) {
    if (!frame.scene.encounters) return;
    for (const MapMonster& monster : frame.scene.encounters->monsters()) {
        const Point ground = centre_of(frame, monster);
        if (!monster.hidden() && nearby.contains(ground)) everybody.push_back({.ground = ground, .monster = &monster});
    }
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

namespace {

// Whether something hangs over a tile. Where upright things reach over their neighbours, nobody can tell, and it counts
// as so everywhere.
bool is_covered(const FrameContext& frame, Point tile) {
    const MapDocument& map = frame.document();
    if (has_upright_tiles(map, above_layers()) || !map.contains(tile.x, tile.y)) return true;
    return std::ranges::any_of(above_layers(),
                               [&](PictureLayer layer) { return bool(map.tile(layer, tile.x, tile.y)); });
}

// Of the tiles into which somebody reaches who stands under something, those whose cover hides him, or the others, in
// few rectangles.
std::vector<Rect> tiles_around(const FrameContext& frame, Point own, int reach, bool hidden) {
    std::vector<Rect> parts;
    const int tile_size = frame.document().tile_size();
    const int up = (reach + tile_size - 1) / tile_size, aside = (up + 1) / 2;
    const Rect all{own.x - aside, own.y - up, 2 * aside + 1, up + 1 + aside};
    int open = own.y - 1; // the free row at his back: whatever hangs beyond it, he stands before
    while (open >= all.y && is_covered(frame, {own.x, open})) --open;
    const auto belongs = [&](int x, int y) { return (y >= open && is_covered(frame, {x, y})) == hidden; };
    for (int y = all.y; y < all.bottom(); ++y) {
        for (int x = all.x; x < all.right(); ++x) {
            if (!belongs(x, y)) continue;
            Rect row{x, y, 1, 1};
            while (row.right() < all.right() && belongs(row.right(), y)) ++row.w;
            x = row.right();
            const auto above = std::ranges::find_if(
                parts, [&](const Rect& part) { return part.bottom() == y && part.x == row.x && part.w == row.w; });
            if (above == parts.end()) {
                parts.push_back(row);
            } else {
                ++above->h;
            }
        }
    }
    return parts;
}

void draw_everybody(const FrameContext& frame, bool beneath) {
    const int tile_size = frame.document().tile_size();
    // What stands up to four tiles beyond the edge may reach into the picture with its aura.
    const Rect nearby = frame.canvas.area().inset(-4 * frame.view.tile_size());
    std::vector<Someone> everybody;
    for (const auto& [id, figure] : frame.scene.crowd.figures()) {
        if (!is_seen(frame.scene, figure)) continue;
        if (const Familiar& familiar = figure.familiar; familiar.sheet()) {
            const Point ground = ground_at(frame, familiar.place());
            if (nearby.contains(ground)) everybody.push_back({.ground = ground, .familiar = &familiar});
        }
        const Point corner = tile_corner(frame, tile_of(*figure.player), figure.walker.offset(tile_size));
        if (nearby.contains(corner))
            everybody.push_back({.ground = ground_of(frame.view, corner, PLAYER_LOWER), .player = &figure});
    }
    for (const Townsman& townsman : frame.scene.people.all()) {
        if (!is_seen(frame.scene, townsman)) continue;
        const Point corner = tile_corner(frame, townsman.place.tile, townsman.offset(tile_size));
        if (nearby.contains(corner))
            everybody.push_back({.ground = ground_of(frame.view, corner, 0), .townsman = &townsman});
    }
    add_monsters(frame, nearby, everybody);
    // Of those who stand on one tile, the player at this screen hides the others.
    std::ranges::stable_sort(everybody, {}, [&](const Someone& one) {
        return std::pair(one.ground.y, one.player && one.player->player->id == frame.scene.local_id);
    });
    AuraPainter auras(frame);
    const auto draw = [&](const Someone& one) {
        guarded("[ACTOR][DRAW][ERR]", [&] {
            if (one.player) {
                draw_player(frame, *one.player, one.ground, auras);
            } else if (one.familiar) {
                draw_familiar(frame, *one.familiar, one.ground);
            } else if (one.monster) {
                draw_monster(frame, *one.monster);
            } else {
                draw_townsman(frame, *one.townsman, one.ground);
            }
        });
    };
    for (const Someone& one : everybody) {
        const Point tile = frame.view.tile_at(one.ground);
        if (!is_covered(frame, tile)) {
            if (!beneath) draw(one);
            continue;
        }
        // What hangs there hides him. Beside it he hides those behind him, who may stand before it.
        for (const Rect& part : tiles_around(frame, tile, one.reach(), beneath)) {
            const Clip within(frame.canvas, frame.view.to_screen(Rect{part.x * tile_size, part.y * tile_size,
                                                                      part.w * tile_size, part.h * tile_size}));
            draw(one);
        }
    }
}

} // namespace

void draw_those_beneath(const FrameContext& frame) { draw_everybody(frame, true); }
void draw_those_before(const FrameContext& frame) { draw_everybody(frame, false); }

} // namespace qm
