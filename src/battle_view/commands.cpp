/*
 * Draws the menu of the choosing fighter at the lower edge of the scene, and nothing when the
 * battle has no menu. panel_for() sets the box from the number of entries, and both forms start
 * from it, so the hint for aiming lies where the list was. The list shows a title, the rows, the
 * seconds left if there is a limit, and the boost in the foot. It only reads the menu's state and
 * never changes it.
 */
#include "battle_view/commands.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "base/text.h"
#include "battle/balance.h"
#include "battle_view/frame.h"
#include "battle_view/markers.h"
#include "battle_view/soft_panel.h"
#include "ui/glass.h"

namespace qm::battle_view {
namespace {

// The titles of the lists, by BattleMenu::Page.
constexpr std::string_view TITLES[] = {"ACTIONS", "MAGIC", "SKILLS", "ITEMS"};
constexpr Rgb TITLE{188, 206, 228}, RULE{95, 124, 170}, TARGET{255, 218, 162};
// HEAD_AND_FOOT is HEAD plus 18 pixels for the boost line, which starts 16 above the lower edge;
// change them together.
constexpr int LEFT = 26, HEAD = 24, HEAD_AND_FOOT = 42, ARROW_SIDE = 16, HINT_HEIGHT = 34;

// The panel's height and the rows within it both use this step, and would no longer fit each other
// if one had its own.
int menu_step(const Frame& frame) { return frame.panel_font.line_step() + 6; }

// The menu stands on the lower edge of the scene, in the middle of what the rail leaves, and grows upwards.
Rect panel_for(const Frame& frame, std::size_t entries) {
    const Layout& layout = frame.layout;
    // On a screen 1280 wide the rail starts at 1026, which leaves a room of 984; the width stops
    // at 300 and the panel starts at 368.
    const int room = std::max(146, layout.rail_x - 16) - LEFT, width = bound(room, 150, 300);
    // An empty list still gets the height of one row, and the hint relies on this when it asks for
    // 0 entries.
    const int wanted = HEAD_AND_FOOT + int(std::max<std::size_t>(1, entries)) * menu_step(frame);
    const int height = std::min(wanted, std::max(78, layout.bottom - 16));
    return layout.fitted(
        {LEFT + std::max(0, (room - width) / 2), std::max(8, layout.bottom - height - 6), width, height});
}

void draw_entry(const Frame& frame, std::string_view entry, const Rect& row, bool chosen) {
    const Font& font = frame.panel_font;
    if (chosen) draw_choice_highlight(frame.canvas, row.inset(10, 0).moved(0, -1));
    // The entry is recognised by its text, so renaming it in the menu would lose the warning
    // colour here.
    const Rgb colour = entry == "Flee" ? menu::WARN : chosen ? menu::TEXT : menu::MUTED;
    frame.canvas.outlined_text(font, first_characters(entry, balance::LONGEST_NAME), {row.x + 22, row.y}, colour);
    if (!chosen || !frame.shows_arrows) return;
    // The arrow ends 2 pixels before the letters, level with the middle of the line. Its picture
    // points left and is flipped to point at the entry.
    const Rect arrow{row.x + 20 - ARROW_SIDE, row.y + font.line_step() / 2 - ARROW_SIDE / 2, ARROW_SIDE, ARROW_SIDE};
    frame.canvas.draw(frame.arrow, arrow, {.flip_x = true});
}

void draw_list(const Frame& frame, const BattleMenu& choices) {
    Canvas& canvas = frame.canvas;
    const Font& font = frame.panel_font;
    const std::vector<std::string>& entries = choices.entries();
    const Rect panel = panel_for(frame, entries.size());
    draw_soft_panel(canvas, panel, PanelStyle::commands);
    const Clip clip(canvas, panel.inset(2));
    // There is no title for the target page, so that page has to go to draw_hint() instead.
    canvas.outlined_text(font, TITLES[std::size_t(choices.page())], panel.at() + Point{12, 8}, TITLE);
    if (const auto left = frame.battle.last_seconds(frame.now)) {
        canvas.outlined_text(font, fmt::format("{} s", left->count()), {panel.right() - 12, panel.y + 8}, menu::WARN,
                             Align::right);
    }
    canvas.fill({panel.x + 10, panel.y + HEAD, panel.w - 19, 1}, RULE);

    Rect row{panel.x, panel.y + HEAD, panel.w, menu_step(frame)};
    // The panel's height has a ceiling on a low screen, and rows that would start below its edge
    // are left out.
    for (std::size_t i = 0; i < entries.size() && row.y < panel.bottom(); ++i, row.y += row.h) {
        draw_entry(frame, entries[i], row, i == choices.cursor());
    }
    const std::string boost = fmt::format("BOOST x{} (BP {})", choices.boost(), choices.actor().boost_points);
    canvas.outlined_text(font, boost, {panel.x + 12, panel.bottom() - 16}, menu::DIM);
}

// The hint stands in the commands' place, where the eye still is, and no thumb.
void draw_hint(const Frame& frame, const BattleMenu& choices) {
    constexpr int MARGIN = 12;
    constexpr std::string_view TEXT = "SELECT TARGET";
    const Font& font = frame.panel_font;
    Rect hint = panel_for(frame, 0);
    // The lower edge stays where the list's was; it must be read before the height changes.
    hint.y = hint.bottom() - HINT_HEIGHT;
    hint.h = HINT_HEIGHT;
    draw_soft_panel(frame.canvas, hint, PanelStyle::hint);
    frame.canvas.outlined_text(font, TEXT, hint.at() + Point{MARGIN, 9}, menu::TEXT);
    const Fighter* target = choices.aimed_at();
    if (!target) return;
    // Three margins: left of the text, between text and name, and right of the name. The marker's
    // width is taken off as well, so a long name is shortened and the marker stays whole.
    const int room = hint.w - 3 * MARGIN - font.width(TEXT);
    std::string label = marker_label(frame, *target);
    if (!label.empty()) label.insert(0, " ");
    const std::string name =
        ellipsize(font, first_characters((*target)->name, balance::LONGEST_NAME), room - font.width(label)) + label;
    frame.canvas.outlined_text(font, name, {hint.right() - MARGIN, hint.y + 9}, TARGET, Align::right);
}

} // namespace

void draw_commands(const Frame& frame) {
    const BattleMenu* choices = frame.battle.menu();
    if (!choices) return;
    choices->page() == BattleMenu::Page::target ? draw_hint(frame, *choices) : draw_list(frame, *choices);
}

} // namespace qm::battle_view
