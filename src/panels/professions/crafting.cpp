/*
 * Runs the menu in which a profession's recipes are listed, judged against the player and made.
 * open() fills list_, gets the verdicts and returns to the row where that profession was left;
 * handle() moves the cursor or confirms, and choose() crafts or says why not. judged_ is the copy
 * of the bag behind the verdicts, and update() judges again once the real bag differs from it.
 * draw() lays the rows out only when written_for_ doesn't match the panel's width, so whatever
 * changes the rows has to set it to 0.
 */
#include "panels/professions/crafting.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "characters/work.h"
#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "play/marks.h"
#include "play/play.h"
#include "play/sources.h"
#include "ui/list_cursor.h"
#include "ui/panel_parts.h"
#include "ui/presses.h"
#include "world/world.h"

namespace qm {
namespace {

using Verdict = RecipeList::Verdict;

constexpr Size PANEL{820, 520};
constexpr int HEADER = 32, LIST_TOP = 44, AROUND_LIST = 90;
constexpr int NAME_X = 16, RIGHT_MARGIN = 24, ICON_GAP = 6; // from the panel's edges, and behind the icon
constexpr int PADDING = 2, GAP = 2;                         // above a row's text, and between two rows
constexpr int PAGE = 5;                                     // rows
constexpr std::string_view HINT = "UP/DOWN or Wheel scroll   ENTER craft   ESC cancel   Hover for item stats";

int line_height(const Font& font) { return font.height() + 6; }
// At the panel's full width of 820 the materials begin 459 pixels from its left edge.
int materials_column(int width) { return width * 56 / 100; }
int icon_room(const Image& icon) { return icon ? icon.width() + ICON_GAP : 0; }

// Text that fits stays one line. Otherwise the first wrapped line is kept whole and all the others
// are joined into a second, which is cut with an ellipsis, so a row is never higher than two
// lines. The floor of 40 keeps a crowded column from asking for no width or less.
std::vector<std::string> in_two_lines(const Font& font, const std::string& text, int width) {
    width = std::max(40, width);
    if (font.width(text) <= width) return {text};
    const std::vector<std::string> lines = wrap_words(font, text, width);
    return {lines.front(), ellipsize(font, join({lines.begin() + 1, lines.end()}, " "), width)};
}

Rgb colour_of(Verdict verdict) {
    if (verdict == Verdict::craftable) return {180, 240, 200};
    return verdict == Verdict::level_too_low ? Rgb{220, 150, 150} : Rgb{180, 180, 200};
}

void draw_lines(Canvas& canvas, const Font& font, const std::vector<std::string>& lines, Point at, Rgb colour) {
    for (const std::string& line : lines) {
        canvas.text(font, line, at, colour);
        at.y += line_height(font);
    }
}

} // namespace

void CraftingMenu::open(std::string_view skill) {
    // Has to come before list_ is replaced, as both the old profession and its row are read from
    // it.
    left_at_[list_.skill()] = list_.chosen();
    list_ = RecipeList(skill);
    // A profession without rows leaves the menu closed. The code below and the drawing rely on
    // there being a chosen row.
    open_ = !list_.rows().empty();
    if (!open_) return;
    // The new list may be drawn at the same width as the old one, so the width alone wouldn't show
    // that the rows are stale.
    written_for_ = 0;
    judge();
    // jump() takes a distance and not a row: left at row 7 and now on row 1, it is told 6.
    if (const auto left = left_at_.find(skill); left != left_at_.end()) list_.jump(left->second - list_.chosen());
    tell_what_is_missing();
}

void CraftingMenu::judge() {
    judged_ = play_.player().inventory;
    // When the list reports a change, the written rows are thrown away and draw() lays them out
    // again.
    if (list_.judge(play_.player())) written_for_ = 0;
}

void CraftingMenu::tell_what_is_missing() {
    std::vector<std::string> parts;
    // Counts against judged_, so judge() has to run first. The chosen row must have a recipe, as
    // it is followed without a test. A gap of 3 is written as "3x", the ingredient's first name
    // and its source in brackets; what he has enough of is left out.
    for (const Ingredient& needed : list_.rows()[std::size_t(list_.chosen())].recipe->ingredients) {
        const std::int64_t gap = shortfall(judged_.stacks, needed);
        if (gap == 0) continue;
        parts.push_back(fmt::format("{}x {} ({})", gap, needed.names.front(),
                                    source_of(needed.names.front(), play_.player(), play_.world.people().all())));
    }
    missing_ = parts.empty() ? "" : "Missing: " + join(parts, ", ");
}

// An auction or the staff may fill his bag meanwhile.
void CraftingMenu::update(Tick) {
    // Comparing the bag with the copy spares judging the whole list in each update.
    if (!open_ || judged_ == play_.player().inventory) return;
    judge();
    tell_what_is_missing();
}

void CraftingMenu::back() {
    open_ = false;
    play_.sound_of_closing();
}

bool CraftingMenu::handle(const Event& event, const Pointer&) {
    const Key key = arrow_key(pressed(event));
    // Kept to see whether the cursor really moved. A key that can't move it further is still used
    // up, but makes no sound and leaves the missing materials as they are.
    const int before = list_.chosen();
    if (event.kind == Event::Kind::wheel) {
        list_.jump(-event.steps.y);
    } else if (key == Key::up || key == Key::down) {
        list_.step(key == Key::up ? -1 : 1);
    } else if (key == Key::page_up || key == Key::page_down) {
        list_.jump(key == Key::page_up ? -PAGE : PAGE);
    } else if (confirms(newly_pressed(event))) {
        choose();
    } else {
        return false;
    }
    if (list_.chosen() != before) {
        tell_what_is_missing();
        play_.sound("menu_move");
    }
    return true;
}

void CraftingMenu::choose() {
    const RecipeList::Row& row = list_.rows()[std::size_t(list_.chosen())];
    Crafted crafted;
    // Both refusals leave the menu open with its cursor where it was; only an attempt to craft
    // closes it.
    if (row.verdict == Verdict::lacks_materials) {
        crafted.message = "Missing materials for that recipe.";
    } else if (row.verdict == Verdict::level_too_low) {
        crafted.message = level_refusal(play_.player(), list_.skill(), row.levels.low);
    } else {
        open_ = false;
        // The function fills `crafted` by reference, and the lines below read it for the sound and
        // the message. craft() has the last word: if it doesn't report the piece as done, the
        // player hears the sound of a refusal.
        play_.net.change_character([&](Player& me) { crafted = craft(me, list_.skill(), *row.recipe); });
        if (crafted.done) log_line("[CRAFT][DONE] {}", crafted.message);
    }
    play_.sound(crafted.done ? "menu_confirm" : "menu_cancel");
    play_.show_party_message(std::move(crafted.message));
}

// ---- The picture ----------------------------------------------------------------------------------------------------

void CraftingMenu::lay_out(int width) {
    const Font& font = play_.type.menu;
    const int column = materials_column(width), right = width - RIGHT_MARGIN;
    written_.clear();
    for (const RecipeList::Row& row : list_.rows()) {
        // Tops count from the start of the list and not from the screen. With a line height of 20,
        // a row of one line is 22 high and the next begins at 24.
        Written one{.top = written_.empty() ? 0 : written_.back().bottom() + GAP};
        if (row.recipe) {
            if (const Item* product = catalogue_item(row.recipe->item)) one.icon = play_.icons.of_item(*product);
            const std::string materials = format_ingredients(*row.recipe);
            // Leaves 12 pixels free before the materials. Without an icon the name gets that room
            // too.
            one.name = in_two_lines(font, list_.label(row), column - 12 - NAME_X - icon_room(one.icon));
            one.materials = in_two_lines(font, materials.empty() ? "No materials" : materials, right - column);
        } else {
            // A row without a recipe is a heading. It has no materials, so its one line may run
            // across both columns.
            one.name = {ellipsize(font, list_.label(row), right - NAME_X)};
        }
        one.height = int(std::max(one.name.size(), one.materials.size())) * line_height(font) + PADDING;
        written_.push_back(std::move(one));
    }
    written_for_ = width;
}

// The chosen row stands in the middle, and the first one that is shown is shown whole.
int CraftingMenu::scroll_offset(int room) const {
    // Needs rows that are already laid out, and at least one of them.
    const Written& chosen = written_[std::size_t(list_.chosen())];
    const int last = written_.back().bottom() - room;
    // With 20 rows of 22 pixels and gaps of 2, the list is 478 high, and in a room of 430 `last`
    // is 48. For a chosen row at 240 the centred offset is 240 - 204 = 36; the first top at or
    // beyond it is 48, so it steps back to 24. For the last row the offset is 48, which stays.
    const int centred = bound(chosen.top + (chosen.height - room) / 2, 0, last);
    auto first = std::find_if(written_.begin(), written_.end(), [&](const Written& row) { return row.top >= centred; });
    // The offset is rounded down to a row, but up at the end of the list, or the last row could never be seen.
    if (first == written_.end() || (first->top > centred && centred < last)) --first;
    return first->top;
}

void CraftingMenu::draw(Canvas& canvas, const Pointer& pointer) {
    const Rect panel = play_.layout.above_bar(PANEL);
    if (written_for_ != panel.w) lay_out(panel.w);
    draw_titled_frame(canvas, play_.type.menu, panel, list_.skill() + " Recipes", pointer,
                      {.header = HEADER, .title = {255, 235, 180}, .close_button = false});

    const Rect list{panel.x + 8, panel.y + LIST_TOP - PADDING, panel.w - RIGHT_MARGIN, panel.h - AROUND_LIST};
    const int offset = scroll_offset(list.h), total = written_.back().bottom();
    const RecipeList::Row* pointed_at = nullptr;
    for (std::size_t i = 0; i < written_.size(); ++i) {
        const Rect box{list.x, list.y + written_[i].top - offset, list.w, written_[i].height};
        // A row that would stick out is left out whole, so nothing is painted over the header or
        // the hint.
        if (box.y < list.y || box.bottom() > list.bottom()) continue;
        draw_row(canvas, box, int(i), panel.x + materials_column(panel.w));
        if (pointer.on(box)) pointed_at = &list_.rows()[i];
    }
    const Rect track{panel.right() - 12, list.y, 4, list.h};
    // At the end of the list the offset may have been rounded up beyond the last real one, say 48
    // where 40 is left. The smaller of the two keeps the thumb on its track.
    draw_scroll_bar(canvas, track, scroll_thumb(track, list.h, total, std::min(offset, total - list.h)),
                    {120, 180, 120});
    draw_hint(canvas, panel);
    // Drawn last, so that the card lies over the rows and the hint. Headings have none.
    if (pointed_at && pointed_at->recipe) draw_card(canvas, *pointed_at, pointer);
}

void CraftingMenu::draw_row(Canvas& canvas, const Rect& box, int index, int materials_x) {
    const Font& font = play_.type.menu;
    const RecipeList::Row& row = list_.rows()[std::size_t(index)];
    const Written& written = written_[std::size_t(index)];
    const Point at{box.x + 8, box.y + PADDING};
    const int text_y = at.y + 2; // in the middle of its line, like the icon
    // Headings get a box of their own and return before anything that belongs to a recipe: cursor,
    // icon, verdict and materials.
    if (!row.recipe) {
        canvas.fill(box, {30, 34, 48});
        canvas.frame(box, {80, 90, 110});
        return draw_lines(canvas, font, written.name, {at.x, text_y}, {220, 205, 160});
    }
    const bool chosen = index == list_.chosen();
    draw_row_box(canvas, box, chosen);
    if (chosen) menu::draw_hand(canvas, play_, font, {at.x - 2, box.centre().y});
    canvas.draw(written.icon, at);
    draw_lines(canvas, font, written.name, {at.x + icon_room(written.icon), text_y}, colour_of(row.verdict));
    draw_lines(canvas, font, written.materials, {materials_x, text_y}, colour_of(row.verdict));
}

void CraftingMenu::draw_hint(Canvas& canvas, const Rect& panel) const {
    const Font& font = play_.type.menu;
    const std::vector<std::string> lines = in_two_lines(font, std::string(HINT), panel.w - 24);
    const int step = font.line_step() + 2;
    Point at{panel.x + 12, panel.bottom() - 10 - int(lines.size()) * step};
    // The missing materials stand one line above a hint of one line. A hint of two lines needs
    // that very place, so they give way to it.
    if (lines.size() == 1) {
        canvas.text(font, ellipsize(font, missing_, panel.w - 24), at - Point{0, step}, {255, 235, 180});
    }
    for (const std::string& line : lines) {
        canvas.text(font, line, at, {210, 220, 245});
        at.y += step;
    }
}

void CraftingMenu::draw_card(Canvas& canvas, const RecipeList::Row& row, const Pointer& pointer) const {
    std::vector<TooltipLine> lines;
    for (std::string& line : list_.card(row, play_.player())) lines.push_back({std::move(line), {225, 235, 255}});
    draw_tooltip(canvas, play_.type.menu, lines, pointer, {.ground = {18, 26, 48}, .edge = {100, 140, 210}});
}

} // namespace qm
