/*
 * Paints round buttons in two layers: a body with shadow, rim and shine, and on it an icon or,
 * failing that, a letter. The constructor cuts the icons out of one sheet, and draw picks the look
 * by the button's place in the enum. Bodies are painted in software on first use and kept by the
 * canvas under a key of radius, colour and pressed state, so a new size or state costs one
 * painting.
 */
#include "panels/touch/round_buttons.h"

#include "base/log.h"
#include "base/numbers.h"
#include "engine/font.h"
#include "engine/software/software_canvas.h"
#include "play/play.h"

namespace qm {
namespace {

struct Palette {
    Rgba fill, pressed_fill, rim, pressed_rim, shine;
    Rgb glyph, outline;
};
struct Look {
    std::string_view letter;
    // Refers to one of the constants below and is no copy: draw tells grey buttons from the
    // coloured ones by this address.
    const Palette& palette;
    int icon = -1; // its cell in the sheet
};

// clang-format off
constexpr Palette GREY  {{44, 46, 52, 145},   {74, 78, 88, 168},   {132, 138, 152, 190}, {198, 206, 222, 210}, {186, 194, 210, 60}, {222, 228, 238}, {14, 16, 20}};
constexpr Palette GREEN {{54, 126, 72, 165},  {84, 176, 104, 188}, {164, 224, 178, 200}, {224, 248, 230, 220}, {200, 244, 214, 66}, {228, 246, 234}, {16, 24, 18}};
constexpr Palette BLUE  {{48, 98, 160, 165},  {74, 136, 204, 188}, {162, 206, 246, 200}, {226, 240, 255, 220}, {196, 224, 255, 66}, {232, 242, 255}, {14, 20, 34}};
constexpr Palette YELLOW{{142, 124, 44, 168}, {188, 164, 62, 194}, {242, 220, 138, 205}, {255, 244, 194, 226}, {255, 236, 166, 72}, {34, 28, 12},    {238, 224, 172}};
constexpr Palette RED   {{130, 70, 74, 166},  {188, 96, 104, 190}, {232, 170, 176, 204}, {255, 218, 222, 224}, {255, 214, 218, 68}, {255, 238, 240}, {40, 14, 16}};

// The looks in the order of TouchButton.
constexpr Look LOOKS[] = {
    {"<", GREY},    {"^", GREY},    {">", GREY},    {"v", GREY},
    {"A", GREEN},   {"X", BLUE},    {"Y", YELLOW},  {"M", RED},     {"<", RED},
    {"C", GREY, 3}, {"Q", GREY, 7}, {"O", GREY, 6}, {"K", GREY, 5}, {"L", GREY, 1}, {"B", GREY, 2},
};
// clang-format on
static_assert(std::size(LOOKS) == static_cast<std::size_t>(TouchButton::codex) + 1);

constexpr int CELL = 16, SHADOW = 2;

// The picture is larger than the circle by the shadow's offset, to the right and below, so the
// circle itself starts at the top left corner. Later shapes cover earlier ones, hence the shadow
// first.
Image paint_body(int radius, const Palette& palette, bool pressed) {
    SoftwareCanvas body({2 * radius + SHADOW, 2 * radius + SHADOW});
    const auto r = float(radius), shine = float(std::max(2, radius / 4));
    const PointF middle{r, r};
    body.fill_circle(middle + PointF{SHADOW, SHADOW}, r, {8, 8, 10, 120});
    body.fill_circle(middle, r, pressed ? palette.pressed_fill : palette.fill);
    // The rim grows with the button but stays at least 2 wide: radius 20 gives 2 and radius 44
    // gives 4.
    body.circle(middle, r, pressed ? palette.pressed_rim : palette.rim, float(std::max(2, radius / 11)));
    body.fill_circle(middle - PointF{shine, shine}, float(std::max(4, radius / 3)), palette.shine);
    body.circle(middle, float(std::max(4, radius - std::max(4, radius / 6))), {18, 20, 24, 70});
    return body.take();
}

// Scales the longer side to the given one and keeps the proportions: 16 by 8 fitted to 24 becomes
// 24 by 12. A very thin icon keeps at least one pixel.
Size fitted(Size icon, int side) {
    const double factor = double(side) / std::max(icon.w, icon.h);
    return {std::max(1, int(round_even(icon.w * factor))), std::max(1, int(round_even(icon.h * factor)))};
}

} // namespace

RoundButtons::RoundButtons(Play& play) : play_(play) {
    const Image& sheet = play.icons.get_menu_icon("utility_icons");
    const int columns = sheet.width() / CELL, cells = columns * (sheet.height() / CELL);
    // A sheet smaller than one cell counts as none. Returning here leaves the map empty, so all
    // buttons show letters, and keeps the division by columns below from meeting a zero.
    if (cells == 0) {
        log_line("[MOBILE][UTIL][ICONS][WARN] icon sheet not found; falling back to letter labels.");
        return;
    }
    log_line("[MOBILE][UTIL][ICONS] loaded {} icons from tiles/menu/utility_icons.png", cells);
    for (std::size_t i = 0; i < std::size(LOOKS); ++i) {
        const int index = LOOKS[i].icon;
        if (index < 0 || index >= cells) continue;
        // Cells count from the left, row by row: in a sheet of four columns, index 5 is the second
        // cell of the second row, at 16, 16.
        const Image cell = sheet.part({index % columns * CELL, index / columns * CELL, CELL, CELL});
        // Empty margins are cut off so that the drawing itself fills the button. A blank cell
        // stays whole, since fitted divides by the longer side.
        icons_[static_cast<TouchButton>(i)] = cell.visible().empty() ? cell : cell.part(cell.visible());
    }
}

void RoundButtons::draw(Canvas& canvas, const RoundButton& button, bool pressed) const {
    const Look& look = LOOKS[static_cast<std::size_t>(button.name)];
    const Palette& palette = look.palette;
    // The fill stands for the whole palette, which works as long as no two palettes share one.
    const PictureKey key{"round button", {button.radius, int(to_pixel(palette.fill)), pressed}};
    canvas.draw(canvas.kept(key, [&] { return paint_body(button.radius, palette, pressed); }), button.square().at());

    if (const auto icon = icons_.find(button.name); icon != icons_.end()) {
        const Size size = fitted(icon->second.size(), int(round_even(button.radius * 1.16)));
        // The icon replaces the letter, so nothing more is drawn.
        return canvas.draw(icon->second, centred(size, button.centre));
    }
    const Font& font = &palette == &GREY ? play_.type.small : play_.type.menu;
    // The text is placed by its top, so half a line's height is taken off to centre it.
    canvas.outlined_text(font, look.letter, button.centre - Point{0, font.height() / 2}, palette.glyph, Align::centre,
                         1, palette.outline);
}

} // namespace qm
