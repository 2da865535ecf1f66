/*
 * Draws a help panel for the gamepad: on the left a picture with a row of boxes above and below
 * it, each joined by a line to its control, and on the right the steps of a quick cast. Heights
 * are worked out from wrapped text before anything is placed, and the picture takes the room that
 * the two rows of boxes leave. Without the picture a short notice stands in the left column
 * instead.
 */
#include "panels/menu/controller_panel.h"

#include <array>

#include "app/client_context.h"
#include "base/log.h"
#include "engine/image_edit.h"
#include "panels/menu/rows.h"
#include "play/play.h"

namespace qm {
namespace {

constexpr int GAP = 6, PADDING = 5;
constexpr Rgb TITLE{255, 234, 145}, BOX_BORDER{122, 166, 222}, CONNECTOR{117, 198, 255};

struct Callout {
    std::string_view title, text;
    PointF control; // in parts of the picture
};
using Callouts = std::array<Callout, 4>;

struct Step {
    std::string_view title, text;
};

// A row above the picture and one below it, each in the order of its controls, so that no two lines cross.
// clang-format off
constexpr Callouts ABOVE{{
    {"LT / L2",           "Hold + Right Stick flick\nLeft/Up/Right = item 1/2/3",             {0.15f, 0.05f}},
    {"LB / RB (L1 / R1)", "Page Up / Page Down in menus",                                     {0.31f, 0.15f}},
    {"Start / Options",   "Open Main Menu",                                                   {0.50f, 0.315f}},
    {"RT / R2",           "Hold + Right Stick flick\nLeft/Up/Right = cast 1/2/3",             {0.85f, 0.05f}},
}};
constexpr Callouts BELOW{{
    {"D-Pad",        "Move character\nQuick-cast mode: Left/Right cycle target player",       {0.19f, 0.59f}},
    {"Left Stick",   "Move character",                                                        {0.355f, 0.70f}},
    {"Right Stick",  "Quick slot selector\nLeft=1, Up=2, Right=3",                            {0.645f, 0.70f}},
    {"Face Buttons", "Cross: Confirm + interact\nCircle: Cancel / back\nSquare: Alt confirm", {0.80f, 0.67f}},
}};
constexpr Step STEPS[] = {
    {"1. ARM QUICK CAST",    "Hold RT/R2, then flick Right Stick Left/Up/Right to choose quick-cast slot 1/2/3."},
    {"2. TARGET SELECT",     "Use D-Pad Left/Right to cycle player targets while quick-cast target mode is active."},
    {"3. CONFIRM OR CANCEL", "Cross confirms the cast on the highlighted target. Circle cancels pending spell."},
    {"QUICK CONSUMABLES",    "Hold LT/L2, then flick Right Stick Left/Up/Right to use consumable slot 1/2/3."},
};
// clang-format on

void draw_box(Canvas& canvas, const Rect& box, Rgb fill, Rgb border, float radius, float width = 1) {
    canvas.fill_round(box, fill, radius);
    canvas.frame(box, border, width, radius);
}

// Outlined letters this small need air.
int step_of(const Font& font) { return font.line_step() + 2; }

// Tells how high write_wrapped() will make the text, provided that the drawing uses the same width
// and step_of().
int height_of(const Font& font, std::string_view text, int width) {
    return static_cast<int>(wrap_words(font, text, width).size()) * step_of(font);
}

// The boxes of one row, side by side from the top of `map`, and all as high as the fullest.
struct Row {
    Row(const Callouts& of, const Font& font, const Rect& map) : callouts(of) {
        const int count = static_cast<int>(callouts.size());
        // Leaves a GAP before each box and one after the last. A map 430 wide gives (430 - 6) / 4
        // - 6 = 100, so the boxes start at 6, 112, 218 and 324 and end at 424.
        first = {map.x + GAP, map.y + GAP, (map.w - GAP) / count - GAP, 0};
        const int width = first.w - 2 * PADDING;
        for (const Callout& callout : callouts) {
            first.h = std::max(first.h, height_of(font, callout.title, width) + height_of(font, callout.text, width));
        }
        // The 2 extra pixels are those that draw() puts between title and text.
        first.h += 2 * PADDING + 2;
    }

    void draw(Canvas& canvas, const Font& font, const Rect& picture) const {
        Rect box = first;
        for (const Callout& callout : callouts) {
            const Rect inner = box.inset(PADDING);
            // A box above the picture sends its line from its lower edge, one below it from its
            // upper edge.
            const PointF from{float(box.centre().x), float(box.y < picture.y ? box.bottom() : box.y)};
            // The control's place is scaled with the picture: {0.50, 0.315} on one of 400 by 200
            // at (100, 50) is the point (300, 113).
            const PointF to{float(picture.x) + callout.control.x * float(picture.w),
                            float(picture.y) + callout.control.y * float(picture.h)};
            // The dark bed keeps the line visible on the controller's light case.
            canvas.line(from, to, {24, 34, 58}, 3);
            canvas.fill_circle(to + PointF{0.5f, 0.5f}, 3.5f, {24, 34, 58});
            canvas.line(from, to, CONNECTOR);
            canvas.fill_circle(to + PointF{0.5f, 0.5f}, 2.5f, CONNECTOR);

            draw_box(canvas, box, {72, 88, 124}, BOX_BORDER, 8);
            const int y = menu::write_wrapped(canvas, font, callout.title, inner.at(), inner.w, step_of(font), TITLE);
            menu::write_wrapped(canvas, font, callout.text, {inner.x, y + 2}, inner.w, step_of(font), {220, 230, 246});
            box.x += box.w + GAP;
        }
    }

    // Held by reference, so the callouts must outlive the row, as the constant tables do.
    const Callouts& callouts;
    Rect first;
};

// The picture gets the room between the rows.
void draw_map(Canvas& canvas, const Font& font, const Rect& map, const Image& diagram) {
    Row above(ABOVE, font, map), below(BELOW, font, map);
    // The row was laid out at the top of the map. Only now that its height is known can it move to
    // the bottom, and the room for the picture is measured after that.
    below.first.y = map.bottom() - GAP - below.first.h;
    const Rect room =
        Rect{map.x, above.first.bottom(), map.w, below.first.y - above.first.bottom()}.inset(map.w / 6, 16);
    // The smaller ratio keeps the picture whole and in shape: 600 by 300 in a room of 300 by 200
    // gives min(0.5, 0.67) = 0.5, so 300 by 150. The size below is at least 1 pixel each way, even
    // when there is no room left.
    const double fit = std::min(double(room.w) / diagram.width(), double(room.h) / diagram.height());
    const Size size{std::max(1, int(diagram.width() * fit)), std::max(1, int(diagram.height() * fit))};
    const Rect picture = centred(size, room.centre());
    // The size is part of the key, so that a picture scaled for another panel size isn't taken for
    // this one.
    canvas.draw(canvas.kept({"controller", {size.w, size.h}}, [&] { return scaled(diagram, size, Scaling::smooth); }),
                picture.at());
    // The rows come after the picture, because their lines end on it.
    above.draw(canvas, font, picture);
    below.draw(canvas, font, picture);
}

void draw_steps(Canvas& canvas, const Font& font, const Rect& column) {
    const int line = step_of(font);
    menu::write(canvas, font, "QUICK CAST FLOW", {column.x + 10, column.y + 10}, TITLE);
    Rect block{column.x + 10, column.y + 10 + line + GAP, column.w - 20, 0};
    for (const Step& step : STEPS) {
        // Title, wrapped text and padding, but at least 44. With lines of 10, a text of three
        // lines gives 10 + 30 + 10 + 2 = 52, while one line would give 32 and so gets 44. The
        // width here must match the one the text is written with below.
        block.h = std::max(44, line + height_of(font, step.text, block.w - 20) + 2 * PADDING + 2);
        draw_box(canvas, block, {48, 64, 100}, BOX_BORDER, 8);
        menu::write(canvas, font, step.title, {block.x + 8, block.y + PADDING}, {255, 222, 112});
        menu::write_wrapped(canvas, font, step.text, {block.x + 8, block.y + PADDING + line}, block.w - 20, line,
                            {224, 234, 247});
        block.y += block.h + GAP;
    }
}

} // namespace

const Image& ControllerPanel::diagram() {
    // Read at the first use and then kept. A picture that wasn't found is kept as well, so the
    // warning is logged once and not at each drawing.
    if (!diagram_) {
        diagram_ = play_.context.sheets.read("data/tiles/menu/controller_diagram_full.png");
        if (!*diagram_) log_line("[CTRL][MENU][WARN] controller diagram asset not found.");
    }
    return *diagram_;
}

void ControllerPanel::draw(Canvas& canvas, const Rect& panel) {
    const Font& font = play_.context.fonts.get(7, "fonts/joystix_monospace.ttf");
    const int line = step_of(font);
    // The left column takes 68 percent and the right one what remains after a gap of 8: an inner
    // width of 800 gives 544 and 248. Multiplying before dividing keeps the integer division from
    // giving 0.
    const Rect inner = panel.inset(GAP), left{inner.x, inner.y, inner.w * 68 / 100, inner.h};
    const Rect right{left.right() + 8, inner.y, inner.w - left.w - 8, inner.h};
    draw_box(canvas, panel, {36, 50, 78}, {112, 151, 206}, 12, 2);
    for (const Rect& column : {left, right}) draw_box(canvas, column, {49, 64, 95}, {98, 130, 184}, 10);

    menu::write(canvas, font, "CONTROLLER CONTROLS DIAGRAM", {left.x + 12, left.y + 8}, {230, 236, 255});
    // The subtitle may wrap, so the map begins below wherever it ends and takes the rest of the
    // column.
    const int top = GAP + menu::write_wrapped(canvas, font,
                                              "Quill Marrowfen PC pad layout (Xbox / PlayStation / generic compatible)",
                                              {left.x + 12, left.y + 10 + line}, left.w - 24, line, {182, 198, 228});
    const Rect map{left.x + GAP, top, left.w - 2 * GAP, left.bottom() - GAP - top};
    draw_box(canvas, map, {57, 72, 104}, {104, 137, 190}, 8);
    // Ends here before draw_map() divides by the picture's width and height. The steps on the
    // right are then left out too.
    if (!diagram()) {
        return menu::write(canvas, font, "Controller image missing.", {map.x + 12, map.y + 12}, {255, 200, 140});
    }
    draw_map(canvas, font, map, diagram());
    draw_steps(canvas, font, right);
}

} // namespace qm
