/*
 * Shows a map in miniature with dots for the people on it and two zoom buttons. The miniature is
 * painted tile by tile when the cache has none for the map's id, so an ordinary frame costs one
 * scaled picture. Drawing works with two rectangles: the frame in which the map may show, and the
 * whole map at the present zoom, which can reach beyond it. It also records where the buttons lie,
 * and a later press is looked up there.
 */
#include "panels/hud/minimap.h"

#include "base/numbers.h"
#include "engine/software/software_canvas.h"
#include "model/map_title.h"
#include "play/play.h"
#include "ui/glass.h"
#include "ui/presses.h"
#include "world/world.h"

namespace qm {
namespace {

constexpr Rect PANEL = Layout::MINIMAP, MAP_ROOM = PANEL.inset(6);
constexpr double LEAST_ZOOM = 0.75, MOST_ZOOM = 4, ZOOM_STEP = 0.2;
constexpr Rgb EDGE{170, 198, 222};
constexpr Rgba BLOCKED{14, 20, 26}, WILD{70, 112, 80}, WALKABLE{58, 78, 98};

struct Dot {
    Rgba colour, ring;
};
constexpr Dot TOWNSMAN{{110, 220, 255}, {8, 12, 16}}, OTHER{{255, 226, 92}, {18, 14, 8}};
constexpr Dot OWN{{255, 92, 92}, {10, 10, 12}};

int times(int length, double factor) { return std::max(1, static_cast<int>(round_even(length * factor))); }

// The two buttons that zoom, one below the other.
struct ZoomButtons {
    int side, margin, gap;
    int reach; // how far beside one a press still counts
};

// On mobile the area that takes a press is at least 10 pixels wider than the button, and `reach`
// is half the difference, rounded up. A button of 30 with a target of 42 gets 6 on each side. A
// scale below 1 does not shrink the target's 42 or the margins.
ZoomButtons zoom_buttons(const Play& play) {
    if (!play.mobile) return {17, 7, 4, 2};
    const auto scaled = [&](int length, double part) { return times(length, std::max(1.0, part * play.ui_scale)); };
    const int side = bound(times(PANEL.w, std::max(1.0, 0.92 * play.ui_scale) / 7), 20, 34);
    const int target = std::max(side + 10, std::min(56, scaled(42, 0.9)));
    return {side, std::max(6, scaled(6, 0.8)), std::max(6, scaled(5, 0.8)), (target - side + 1) / 2};
}

// Where somebody is, from 0 to 1 across the map.
PointF part_of_map(const MapDocument& map, Tile tile, PointF offset) {
    // The half stands for the middle of the tile, and the offset lets the dot glide while somebody
    // walks. On 20 tiles, tile 5 with an offset of half a tile gives (5 + 0.5 + 0.5) / 20 = 0.3.
    const auto part = [&](std::int64_t at, float pixels, int tiles) {
        return bound((static_cast<float>(at) + 0.5f + pixels / float(map.tile_size())) / float(tiles), 0.f, 1.f);
    };
    return {part(tile.x, offset.x, map.width()), part(tile.y, offset.y, map.height())};
}

PointF part_of_map(const MapDocument& map, const PlayerFigure& figure) {
    return part_of_map(map, tile_of(*figure.player), figure.walker.offset(map.tile_size()));
}

// Where the whole map lies at this zoom: within its frame, or reaching beyond it so that `followed` is in the middle.
Rect zoomed(const Rect& frame, double zoom, PointF followed) {
    const Size size{times(frame.w, zoom), times(frame.h, zoom)};
    if (zoom <= 1) return centred(size, frame.centre());
    // Puts the followed point in the middle, then holds the map so that no bare strip opens at its
    // ends. In a room of 100 from 0, a length of 200 and a part of 0.5 begin at 50 - 100 = -50; a
    // part of 0.1 would begin at 30 and is held at 0. The limits are in order because the zoom is
    // above 1 here.
    const auto begin = [](int from, int room, int length, float part) {
        return bound(from + room / 2 - static_cast<int>(part * float(length)), from + room - length, from);
    };
    return {begin(frame.x, frame.w, size.w, followed.x), begin(frame.y, frame.h, size.h, followed.y), size.w, size.h};
}

void draw_dots(Canvas& canvas, const World& world, const PlayerFigure* own, const Rect& whole, const Rect& frame) {
    const MapDocument& map = world.map().document();
    // Goes by the part of the map that can be seen, not by the zoom: 234 pixels of it give the
    // player's dot a size of 3 and the others 2.
    const int radius = std::max(2, whole.cut(frame).w / 78);
    const auto draw = [&](PointF part, const Dot& dot, int size) {
        const Point at{whole.x + static_cast<int>(round_even(part.x * float(whole.w - 1))),
                       whole.y + static_cast<int>(round_even(part.y * float(whole.h - 1)))};
        if (!frame.contains(at)) return;
        const PointF middle{float(at.x) + 0.5f, float(at.y) + 0.5f};
        canvas.fill_circle(middle, float(size) + 1.5f, dot.ring);
        canvas.fill_circle(middle, float(size) + 0.5f, dot.colour);
    };
    for (const Townsman& townsman : world.people().all()) {
        if (townsman.hidden || townsman.place.map != world.map().id()) continue;
        draw(part_of_map(map, townsman.place.tile, townsman.offset(map.tile_size())), TOWNSMAN, radius - 1);
    }
    for (const auto& [id, figure] : world.crowd().figures()) {
        if (&figure != own && !figure.player->look.invis) draw(part_of_map(map, figure), OTHER, radius - 1);
    }
    // Last, so that no other dot covers it, and without asking for `invis`: the player still finds
    // himself.
    if (own) draw(part_of_map(map, *own), OWN, radius);
}

} // namespace

Image miniature_of(const MapPicture& map, Size room) {
    const MapDocument& document = map.document();
    const int columns = document.width(), rows = document.height();
    const double scale = std::min(double(room.w) / columns, double(room.h) / rows);
    const Size size{times(columns, scale), times(rows, scale)};
    SoftwareCanvas canvas(size);
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            // Both edges are rounded down in the same way, so neighbours meet without a gap or an
            // overlap: 10 columns on 25 pixels let the second cell run from 2 to 5. With more
            // tiles than pixels some cells come out empty and are skipped.
            const int left = x * size.w / columns, top = y * size.h / rows;
            const Rect cell{left, top, (x + 1) * size.w / columns - left, (y + 1) * size.h / rows - top};
            if (cell.empty()) continue;
            canvas.fill(cell, document.collision(x, y) ? BLOCKED : document.encounter(x, y) ? WILD : WALKABLE);
            for (std::size_t layer = 0; layer < PICTURE_LAYERS; ++layer) {
                if (const TileRef tile = document.tile(PictureLayer(layer), x, y)) canvas.draw(map.tile(tile, 0), cell);
            }
            if (const InteractiveCell* thing = document.interactive().at(x, y))
                canvas.draw(map.tile(thing->own, 0), cell);
        }
    }
    return canvas.take();
}

void Minimap::toggle() {
    shown_ = !shown_;
    play_.show_party_message(shown_ ? "Mini-map ON" : "Mini-map OFF");
}

bool Minimap::handle(const Event& event, const Pointer& pointer) {
    // The areas are those of the last draw. A press on a button counts as handled even when the
    // zoom is at its limit already. From 1, minus leads to 0.8 and then to 0.75, not 0.6.
    const auto step = is_left_press(event) ? buttons_.at(pointer.at, pointer.viewport) : std::nullopt;
    if (step) zoom_ = bound(zoom_ + *step, LEAST_ZOOM, MOST_ZOOM);
    return step.has_value();
}

void Minimap::update(Tick) { play_.layout.minimap = shown_ ? PANEL : Rect(); }

void Minimap::draw(Canvas& canvas, const Pointer& pointer) {
    const MapPicture& map = play_.world.map().picture();
    const Image* picture = pictures_.find(map.id());
    if (!picture) picture = &pictures_.put(map.id(), miniature_of(map, MAP_ROOM.size()));

    const PlayerFigure* own = play_.world.crowd().find(play_.player().id);
    const Rect frame = centred(picture->size(), MAP_ROOM.centre());
    // As long as the crowd has no figure for the player, the view keeps to the middle of the map.
    const Rect whole = zoomed(frame, zoom_, own ? part_of_map(map.document(), *own) : PointF{0.5f, 0.5f});

    canvas.fill_round(PANEL, {10, 16, 24, 180}, 10);
    canvas.frame(PANEL, Rgba(EDGE, 220), 1, 10);
    if (zoom_ < 1) canvas.fill(frame, {15, 22, 30});
    {
        // The braces end the clip before the outline, the name and the dots, so a dot at the edge
        // is drawn whole.
        const Clip clip(canvas, frame);
        canvas.draw(*picture, whole);
    }
    canvas.frame(frame, {135, 164, 188});
    draw_name(canvas);
    draw_dots(canvas, play_.world, own, whole, frame);
    draw_buttons(canvas, pointer);
}

void Minimap::draw_name(Canvas& canvas) const {
    const Font& font = play_.type.menu_small;
    const std::vector<std::string> lines = wrap_words(font, map_title(play_.world.map().id().text()), PANEL.w);
    Point at{PANEL.centre().x, PANEL.bottom() - 4 - static_cast<int>(lines.size()) * font.line_step()};
    for (const std::string& line : lines) {
        // On a plate, or the frame of a tall map would look like underscores between the words.
        canvas.fill(Rect{at.x - font.width(line) / 2 - 4, at.y, font.width(line) + 8, font.line_step()}, {10, 16, 24});
        canvas.outlined_text(font, line, at, menu::TEXT, Align::centre);
        at.y += font.line_step();
    }
}

void Minimap::draw_buttons(Canvas& canvas, const Pointer& pointer) {
    const auto [side, margin, gap, reach] = zoom_buttons(play_);
    const int stroke = std::max(2, side / 9), length = (side + 1) / 2;
    constexpr Rgba STROKES{230, 238, 248};
    buttons_.clear();
    Rect button{PANEL.right() - margin - side, PANEL.y + margin, side, side};
    // With the sizes for a desktop, plus lies 7 to 24 below the panel's top and its target 5 to
    // 26; minus begins at 28 and its target at 26, so the targets meet without overlapping.
    for (const double step : {ZOOM_STEP, -ZOOM_STEP}) {
        // Between the two buttons, each has its half of the gap.
        const Rect target{button.x - reach, button.y - (step > 0 ? reach : gap / 2), side + 2 * reach,
                          side + reach + gap / 2};
        canvas.fill_round(button, pointer.on(target) ? Rgba(40, 56, 76) : Rgba(12, 18, 26), 4);
        canvas.frame(button, EDGE, 1, 4);
        canvas.fill(centred({length, stroke}, button.centre()), STROKES);
        if (step > 0) canvas.fill(centred({stroke, length}, button.centre()), STROKES);
        buttons_.add(target, step);
        button.y += side + gap;
    }
}

} // namespace qm
