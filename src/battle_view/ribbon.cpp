/*
 * Draws the strip along the top: a row of diamonds for the turn order, and the battle's message
 * beside it or beneath it. Both drawings ask one function for the ribbon's extent, which it works
 * out anew from the layout and the number waiting, so they agree without sharing state and may be
 * called in either order. A diamond's badge is made once for its portrait, side and role, and the
 * canvas keeps it for later frames.
 */
#include "battle_view/ribbon.h"

#include "base/numbers.h"
#include "base/text.h"
#include "battle_view/frame.h"
#include "battle_view/soft_panel.h"
#include "engine/image_edit.h"
#include "engine/software/software_canvas.h"
#include "ui/glass.h"

namespace qm::battle_view {
namespace {

constexpr int LEFT = 26, MIDDLE = 38, PITCH = 52; // of the row of diamonds
constexpr int FIRST_REACH = 18, OTHER_REACH = 14; // from a diamond's middle to its tips
constexpr int BAND = 48;
constexpr Rgba VEIL{0, 0, 0, 120};
constexpr std::size_t LONGEST_MESSAGE = 300, MOST_LINES = 3;

struct Side {
    Rgb fill, border;
};
constexpr Side ENEMY{{66, 38, 44}, {192, 116, 120}}, PARTY{{30, 52, 86}, {132, 176, 236}};
constexpr Rgb ACTING{255, 218, 162};

struct Ribbon {
    Rect panel; // empty: there is none
    int places = 0;
};

Ribbon ribbon_of(const Frame& frame) {
    const int room = frame.layout.rail_x - 20 - LEFT, waiting = int(frame.battle.fighters().order().size());
    if (waiting == 0 || room <= 80) return {};
    // The room allows between 4 and 12 places, and nobody is shown twice as there are never more
    // places than entries in the order.
    const int places = std::min(waiting, bound(room / PITCH, 4, 12));
    // Six places need 6 * 52 + 22 + 116 = 450 pixels, which the room may cut short. The panel then
    // reaches 12 beyond that on both sides.
    const int width = std::min(room, std::max(std::max(120, places * PITCH + 22) + 116, 250));
    return {frame.layout.fitted({LEFT - 12, 11, width + 24, 34}), places};
}

// Goes round from the upper tip by way of the right one, so the points can be filled or joined as
// they are.
std::array<PointF, 4> diamond(PointF middle, float reach) {
    return {{{middle.x, middle.y - reach},
             {middle.x + reach, middle.y},
             {middle.x, middle.y + reach},
             {middle.x - reach, middle.y}}};
}

// All that is visible of a picture, fitted into a diamond.
Image make_token(const Image& picture, int side) {
    // Cutting off the clear border first lets the figure itself fill the token. A picture with
    // nothing visible is taken whole, since an empty part would have no size to divide by.
    const Image figure = picture.visible().empty() ? picture : picture.part(picture.visible());
    const double fit = int(side * 0.94) / double(std::max(figure.width(), figure.height()));
    // At least 1 pixel either way, or a very thin figure would shrink to nothing.
    const Size size{std::max(1, int(figure.width() * fit)), std::max(1, int(figure.height() * fit))};
    SoftwareCanvas token({side, side}), shape({side, side});
    token.draw(figure, centred(size, {side / 2, side / 2}));
    const float half = float(side) / 2;
    shape.fill_polygon(diamond({half, half}, half), WHITE);
    return masked(token.take(), shape.take());
}

Image make_badge(const Image& picture, const Side& side, bool acts) {
    const int reach = acts ? FIRST_REACH : OTHER_REACH;
    const auto length = float(reach);
    // The odd size gives the badge a true middle pixel: 37 across for the one who acts, 29 for the
    // others.
    SoftwareCanvas badge({2 * reach + 1, 2 * reach + 1});
    // The fill is set half a pixel further than the outline, on the centre of the pixel that the
    // outline names.
    badge.fill_polygon(diamond({length + 0.5f, length + 0.5f}, length), side.fill);
    badge.lines(diamond({length, length}, length), acts ? ACTING : side.border, 1, true);
    if (picture) {
        const Image token = make_token(picture, int(reach * 2 * 0.95));
        badge.draw(token, centred(token.size(), {reach, reach}));
    }
    return badge.take();
}

void draw_place(const Frame& frame, const Fighter& fighter, Point middle, bool acts) {
    const Figure* figure = frame.cast.find(fighter.id());
    const Image portrait = figure ? figure->portrait : Image();
    // Whatever make_badge draws from must be in the key, or a badge would be reused for the wrong
    // fighter. The portrait's id is split in two because the key takes ints.
    const PictureKey key{"turn token", {int(portrait.id()), int(portrait.id() >> 32), fighter.is_member(), acts}};
    const Image badge =
        frame.canvas.kept(key, [&] { return make_badge(portrait, fighter.is_member() ? PARTY : ENEMY, acts); });
    frame.canvas.draw(badge, centred(badge.size(), middle));
    // The initial is written on the frame and not into the badge, which all fighters of a side
    // without a portrait share.
    if (portrait) return;
    const std::string initial = fighter->name.empty() ? "?" : upper(first_characters(fighter->name, 1));
    frame.canvas.outlined_text(frame.panel_font, initial, middle - Point{0, frame.panel_font.line_step() / 2},
                               menu::TEXT, Align::centre);
}

// The message stands in the room that the rail leaves, as near to the middle as it can.
void draw_below_ribbon(const Frame& frame, std::string_view message) {
    const Font& font = frame.font;
    const int right = frame.layout.rail_x - 12, room = std::max(100, right - LEFT);
    std::vector<std::string> lines{std::string(message)};
    // Wraps only what is too wide, and what goes beyond the third line is dropped.
    if (font.width(message) > room) lines = wrap_words(font, message, room);
    lines.resize(std::min(lines.size(), MOST_LINES));
    const int pitch = font.line_step() + 4;
    int y = MIDDLE + FIRST_REACH + 6;
    // Starts where the band of draw_message ends, so the veil isn't laid twice. Two lines with a
    // pitch of 20 take it from 48 down to 102.
    frame.canvas.fill({0, BAND, frame.layout.screen.w, y + int(lines.size()) * pitch - BAND}, VEIL);
    for (const std::string& line : lines) {
        const int width = font.width(line);
        // Centred on the layout's middle, then pushed aside as far as needed to stay between the
        // left margin and the rail.
        const int x = bound(frame.layout.middle().x - width / 2, LEFT, right - width);
        frame.canvas.outlined_text(font, line, {x, y}, WHITE);
        y += pitch;
    }
}

} // namespace

void draw_message(const Frame& frame) {
    const std::string told = frame.battle.message();
    // Only a view into `told`, which must therefore live as long as the message is used.
    const std::string_view message = first_characters(told, LONGEST_MESSAGE);
    if (message.empty() || frame.recap()) return;
    frame.canvas.fill({0, 0, frame.layout.screen.w, BAND}, VEIL);
    const int width = frame.font.width(message), x = frame.layout.middle().x - width / 2;
    // On one line the message must clear both the ribbon and the rail, otherwise it moves below
    // the diamonds.
    if (x < ribbon_of(frame).panel.right() || x + width > frame.layout.rail_x) return draw_below_ribbon(frame, message);
    frame.canvas.outlined_text(frame.font, message, {x, BAND / 2 - frame.font.line_step() / 2}, WHITE);
}

void draw_ribbon(const Frame& frame) {
    const auto [panel, places] = ribbon_of(frame);
    if (places == 0) return;
    Canvas& canvas = frame.canvas;
    draw_soft_panel(canvas, panel, PanelStyle::ribbon);
    // The diamonds hang over the panel's lower edge.
    const Clip clip(canvas, {panel.x + 1, 0, panel.w - 2, frame.layout.screen.h});
    const int from = LEFT + 6, to = std::min(frame.layout.rail_x - 26, panel.right() - 10);
    canvas.fill({from, MIDDLE, to - from + 1, 1}, {72, 102, 152});
    canvas.fill({from, MIDDLE - 1, to - from + 1, 1}, {154, 194, 242});

    const Fighters& fighters = frame.battle.fighters();
    const std::vector<std::string>& order = fighters.order();
    // If the actor isn't in the order, this is the order's size, and the remainder below then
    // starts the row at its head.
    const auto first = std::size_t(std::ranges::find(order, frame.battle.turn().actor_id) - order.begin());
    for (int place = 0; place < places; ++place) {
        // Goes round the end of the order: with five entries and the actor at index 3, the row
        // shows 3, 4, 0, 1, 2. An id without a fighter leaves its place blank.
        const Fighter* fighter = fighters.find(order[(first + std::size_t(place)) % order.size()]);
        if (fighter) draw_place(frame, *fighter, {LEFT + 20 + PITCH * place, MIDDLE}, place == 0);
    }
}

} // namespace qm::battle_view
