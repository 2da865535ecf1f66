/*
 * Paints a book of monsters as a grid of cards and turns its pages. open() gathers the entries
 * anew; draw() then paints those of the current page and notes in spots_ where the panel and its
 * buttons lie. handle() looks presses up there, so it goes by the picture that was painted last.
 * The number of cards to a page follows from the layout, and the number of pages from that, so
 * neither is stored. What a card tells depends on the kills of its kind: below KILLS_TO_KNOW it
 * shows a black shape and question marks.
 */
#include "panels/books/codex.h"

#include <fmt/format.h>

#include <algorithm>

#include "app/client_context.h"
#include "base/numbers.h"
#include "panels/books/touch_page.h"
#include "play/play.h"
#include "ui/panel_parts.h"
#include "ui/presses.h"
#include "world/monsters/catalog.h"

namespace qm {
namespace {

constexpr Size PANEL{980, 640};
constexpr int BAR_HEIGHT = 20, BAR_TEXT_SIZE = 16;
constexpr int ROWS = 2;
struct Measures {
    int header, margin, gap, columns, portrait;
};
// With two rows, three columns make six cards to a page and two columns make four.
constexpr Measures USUAL{42, 16, 12, 3, 64}, FOR_FINGERS{46, 14, 10, 2, 72};
const Measures& measures_of(const Play& play) { return has_touch_layout(play) ? FOR_FINGERS : USUAL; }

// The first size counts in which all drops fit on their card.
constexpr int DROP_SIZES[] = {20, 18, 16, 14, 13, 12, 11};

// A word of the help row, or the cap of a key with this much room on each side of its name.
struct HelpPiece {
    std::string_view text;
    // A cap of 0 marks a plain word, which gets no box.
    int cap, gap_after;
};
constexpr HelpPiece HELP[] = {{"B", 8, 4},     {"/", 0, 4}, {"Esc", 10, 8},   {"to close", 0, 12},
                              {"Left", 8, 4},  {"/", 0, 4}, {"Right", 8, 10}, {"or", 0, 8},
                              {"PgUp", 10, 4}, {"/", 0, 4}, {"PgDn", 10, 0}};

// Returns the lower edge of the help row.
int draw_help(Canvas& canvas, const Font& font, Point at) {
    const int height = font.height() + 6;
    for (const HelpPiece& piece : HELP) {
        const Rect place{at.x, at.y, font.width(piece.text) + 2 * piece.cap, height};
        if (piece.cap > 0) {
            canvas.fill_round(place, {42, 46, 60}, 6);
            canvas.frame(place, {105, 115, 135}, 1, 6);
        }
        canvas.text_in(font, piece.text, place, piece.cap > 0 ? Rgba(225, 230, 240) : Rgba(180, 190, 205));
        at.x = place.right() + piece.gap_after;
    }
    return at.y + height;
}

int draw_touch_help(Canvas& canvas, const Font& font, Point at) {
    canvas.text(font, "Tap < > or swipe wheel to change pages", at, {180, 190, 205});
    return at.y + font.height();
}

void draw_portrait(Canvas& canvas, const Image& picture, const Rect& square, bool known) {
    if (!picture) return;
    const int longer = std::max(picture.width(), picture.height());
    // The longer side fills the square and the other keeps the proportion: 128 by 96 becomes 64 by
    // 48 in a square of 64.
    const Size size{picture.width() * square.w / longer, picture.height() * square.h / longer};
    Rect place = centred(size, square.centre());
    // Wolf and Slime are painted at half the size, because fights double them.
    if (const Rect body = picture.visible(); size == picture.size() && 2 * std::max(body.w, body.h) <= longer) {
        // Centres the visible body, not the whole picture, whose empty edges may be uneven. In a
        // picture of 64 with a body of 30 by 28 at (16, 20), the middle of the doubled body lies
        // (62, 68) from the corner. The empty edges may reach beyond the square, but the body, now
        // 60 by 56, stays inside.
        const Point corner = square.centre() - Point{2 * body.x + body.w, 2 * body.y + body.h};
        place = {corner.x, corner.y, 2 * size.w, 2 * size.h};
    }
    // Smoothing goes with scaling to the square. A doubled picture had the right size to begin
    // with, so its pixels stay sharp.
    canvas.draw(picture, place,
                {.tint = known ? WHITE.rgb() : BLACK.rgb(), .silhouette = !known, .smooth = size != picture.size()});
}

void draw_kill_bar(Canvas& canvas, const Font& font, const Rect& bar, std::int64_t kills) {
    const Rect inner = bar.inset(2);
    canvas.fill_round(bar, {45, 50, 65}, 4);
    // Multiplies before it divides, or whole numbers would give 0 until the bar is full. The
    // filling can't run over the end, since kills_in() has held the count between 0 and
    // KILLS_TO_KNOW.
    canvas.fill({inner.x, inner.y, int(inner.w * kills / KILLS_TO_KNOW), inner.h}, {44, 112, 66});
    canvas.frame(bar, {90, 90, 110}, 1, 4);
    canvas.text(font, fmt::format("Kills: {}/{}", kills, KILLS_TO_KNOW),
                {bar.x + 6, bar.centre().y - font.height() / 2}, {240, 245, 250});
}

// Five drops give three lines, the last with one drop alone.
std::vector<std::string> in_pairs(const std::vector<std::string>& drops) {
    std::vector<std::string> lines;
    for (std::size_t i = 0; i < drops.size(); i += 2) {
        lines.push_back(i + 1 < drops.size() ? drops[i] + " - " + drops[i + 1] : drops[i]);
    }
    return lines;
}

// The gap between lines grows with the letters: two pixels at size 20, one at 18 down to 11.
int drop_step(const Font& font) { return font.height() + font.size() / 10; }

// Tries the sizes from the largest down and takes the first in which the lines fit, in height
// together and in width one by one. When none does, it falls back on the smallest, and the caller
// has to shorten what is too wide.
const Font& font_to_fit(Fonts& fonts, const std::vector<std::string>& lines, Size room) {
    for (const int size : DROP_SIZES) {
        const Font& font = fonts.get(size);
        const auto fits = [&](const std::string& line) { return font.width(line) <= room.w; };
        if (std::ssize(lines) * drop_step(font) <= room.h && std::ranges::all_of(lines, fits)) return font;
    }
    return fonts.get(*std::rbegin(DROP_SIZES));
}

} // namespace

MonsterCodex::MonsterCodex(Play& play) : Panel(play, "CODEX"), pictures_(play.context.sheets) {}

void MonsterCodex::open() {
    if (play_.net.in_fight()) return;
    // Read anew, for the data may have changed. A table that has broken since leaves the cards as they were.
    const MonsterCatalog catalog(play_.context.sheets);
    // With no entries yet, even an empty catalog is taken, since loose pictures may still give
    // some cards.
    if (!catalog.all().empty() || entries_.empty()) entries_ = codex_entries(catalog, play_.context.assets);
    // There may be fewer pages than at the last visit, through other data or another layout.
    // total_pages() is at least 1, so the page can't fall below 0 here.
    page_ = std::min(page_, total_pages() - 1);
    spots_.clear();
    open_ = true;
}

int MonsterCodex::per_page() const { return measures_of(play_).columns * ROWS; }

// Rounds up: 13 entries at 6 to a page give (13 + 5) / 6 = 3 pages. An empty book still has one
// page, so turn() has no division by zero.
int MonsterCodex::total_pages() const { return std::max(1, (int(entries_.size()) + per_page() - 1) / per_page()); }

void MonsterCodex::turn(int pages) {
    // Wraps around: one step back from page 0 of 3 leads to page 2.
    page_ = floor_mod(page_ + pages, total_pages());
    play_.sound("menu_move");
}

void MonsterCodex::back() {
    // page_ and entries_ stay as they are, so that the next open() finds the place again.
    open_ = false;
    play_.sound_of_closing();
}

bool MonsterCodex::handle(const Event& event, const Pointer& pointer) {
    const Key key = arrow_key(pressed(event));
    const int wheel = event.kind == Event::Kind::wheel ? event.steps.y : 0;
    // A press beside the book closes it, but not a thumb that has missed its button.
    const Spot beside = play_.mobile ? Spot::panel : Spot::close;
    // Other events count as a press on the bare panel, which no branch below answers, so keys,
    // wheel or right button decide for them.
    const Spot spot = is_left_press(event) ? spots_.at(event.at, pointer.viewport).value_or(beside) : Spot::panel;
    if (key == Key::left || key == Key::page_up || wheel > 0 || spot == Spot::previous) {
        turn(-1);
    } else if (key == Key::right || key == Key::page_down || wheel < 0 || spot == Spot::next) {
        turn(1);
    } else if (newly_pressed(event) == Key('b') || is_right_press(event) || spot == Spot::close) {
        back();
    } else {
        // A left press on the bare panel ends here too: it changes nothing and is reported as
        // unused.
        return false;
    }
    return true;
}

// ---- The picture ----------------------------------------------------------------------------------------------------

void MonsterCodex::draw(Canvas& canvas, const Pointer& pointer) {
    const Font& font = play_.type.text;
    const bool touch = has_touch_layout(play_);
    const auto [header, margin, gap, columns, portrait] = measures_of(play_);
    const Rect panel = touch ? touch_page(canvas.size()) : play_.layout.above_bar(PANEL);
    const Framed frame =
        draw_titled_frame(canvas, font, panel, fmt::format("Monster Codex  ({}/{})", page_ + 1, total_pages()), pointer,
                          {.header = header, .title = {255, 235, 180}});
    // Noted anew with each picture, for the layout may have changed. The whole panel comes first,
    // since the buttons lie on top of it.
    spots_.clear();
    spots_.add(panel, Spot::panel);
    spots_.add(frame.close, Spot::close);
    draw_page_buttons(canvas, frame.close, pointer);

    // Both help functions return their lower edge, so the cards begin 8 pixels below the help
    // whatever its height.
    const int top = (touch ? draw_touch_help : draw_help)(canvas, font, {panel.x + margin, frame.inside.y}) + 8;
    // Shares out what margins and gaps leave: a panel 980 wide gives (980 - 32 - 24) / 3 = 308 to
    // a card.
    const Size card{(panel.w - 2 * margin - gap * (columns - 1)) / columns,
                    (panel.bottom() - margin - top - gap * (ROWS - 1)) / ROWS};
    const int first = page_ * per_page();
    // The last page may be only partly filled, so the entries set a limit as well as the page.
    for (int i = 0; i < per_page() && first + i < std::ssize(entries_); ++i) {
        // Fills row by row: with three columns, card 4 stands in column 1 of row 1, both counted
        // from 0.
        const Point at{panel.x + margin + i % columns * (card.w + gap), top + i / columns * (card.h + gap)};
        draw_card(canvas, entries_[std::size_t(first + i)], {at.x, at.y, card.w, card.h});
    }
}

void MonsterCodex::draw_page_buttons(Canvas& canvas, const Rect& close, const Pointer& pointer) {
    const auto draw_button = [&](const Rect& button, std::string_view label, Spot spot) {
        draw_small_button(canvas, play_.type.text, button, label, {210, 210, 220}, pointer.on(button));
        spots_.add(button, spot);
    };
    // Placed leftwards from the close button and of its size, with 18 pixels between it and the
    // next button and 6 between the two arrows.
    const Rect next = close.moved(-close.w - 18, 0);
    draw_button(next.moved(-next.w - 6, 0), "<", Spot::previous);
    draw_button(next, ">", Spot::next);
}

void MonsterCodex::draw_card(Canvas& canvas, const CodexEntry& entry, const Rect& card) {
    const Font& font = play_.type.text;
    const std::int64_t kills = entry.kills_in(play_.player().monster_kills);
    const bool known = kills >= KILLS_TO_KNOW;
    canvas.fill_round(card, {28, 30, 40}, 10);
    canvas.frame(card, {70, 75, 90}, 1, 10);
    // Holds until the function returns, so that long texts and drop lists can't run over the
    // card's frame.
    const Clip within(canvas, card.inset(1));

    const int side = measures_of(play_).portrait;
    const Rect portrait{card.centre().x - side / 2, card.y + 8, side, side};
    draw_portrait(canvas, pictures_.get(entry.model), portrait, known);
    canvas.text(font, ellipsize(font, known ? entry.name : "???", card.w - 12),
                {card.centre().x, portrait.bottom() + 4}, {230, 230, 240}, Align::centre);
    const Rect bar{card.x + 10, portrait.bottom() + 4 + font.height() + 2, card.w - 20, BAR_HEIGHT};
    draw_kill_bar(canvas, play_.context.fonts.get(BAR_TEXT_SIZE), bar, kills);

    const Point at{bar.x, bar.bottom() + 2};
    // An unknown kind ends here, so neither its values nor its drops are given away.
    if (!known) return canvas.text(font, "HP/MP/Drops: ???", at, {150, 150, 160});
    canvas.text(font, ellipsize(font, fmt::format("HP {}  MP {}", entry.hp, entry.mp), bar.w), at, {200, 220, 220});
    const int below = at.y + font.height() + 3;
    draw_drops(canvas, entry, {bar.x, below, card.w - 14, card.bottom() - 4 - below});
}

void MonsterCodex::draw_drops(Canvas& canvas, const CodexEntry& entry, const Rect& room) const {
    const Font& usual = play_.type.text;
    if (entry.drops.empty()) return canvas.text(usual, "Drops: None", room.at(), {170, 175, 185});
    // The touch layout names just the first drop, on one line, however many there are.
    if (has_touch_layout(play_)) {
        return canvas.text(usual, ellipsize(usual, "Drops: " + entry.drops.front(), room.w), room.at(),
                           {185, 190, 210});
    }
    const std::vector<std::string> lines = in_pairs(entry.drops);
    // The heading is judged by the smallest size: it stays as long as the lines could fit under it
    // in height, even if they must shrink for it.
    const Font& smallest = play_.context.fonts.get(*std::rbegin(DROP_SIZES));
    Point at = room.at() + Point{2, 0};
    // A boss's list takes the place of the heading.
    if (const int heading = usual.height() + 2; heading + std::ssize(lines) * drop_step(smallest) <= room.h) {
        canvas.text(usual, "Drops:", room.at(), {200, 200, 200});
        at.y += heading;
    }
    const Size left{room.right() - at.x, room.bottom() - at.y};
    const Font& font = font_to_fit(play_.context.fonts, lines, left);
    for (const std::string& line : lines) {
        // Only at the smallest size can a line still be too wide, and then it is shortened. Lines
        // too many for the room are cut off by the clip in draw_card().
        canvas.text(font, ellipsize(font, line, left.w), at, {185, 190, 210});
        at.y += drop_step(font);
    }
}

} // namespace qm
