/*
 * Asks for a hair style and a colour, and answers with the pair, or with nothing if the player
 * goes back. Each draw lays the panel out afresh and records its clickable places in areas_ and
 * list_; the input handlers look presses up there, so they work on what was last drawn. Keys and
 * presses change the choice through choose_style and choose_colour, which keep both indices in
 * range for the lookups elsewhere. Every style has a figure of its own, and a new colour dresses
 * all of them again.
 */
#include "front/hair_screen.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "app/hair_swatches.h"
#include "base/numbers.h"
#include "front/creation_frame.h"
#include "ui/presses.h"
#include "ui/widgets.h"

namespace qm {
namespace {

// ROW is the step from the top of one card to the top of the next, 70 + 10 = 80, and serves for
// drawing as well as for turning a drag into rows.
constexpr int GAP = 10, CARD_HEIGHT = 70, ROW = CARD_HEIGHT + GAP;

} // namespace

HairScreen::HairScreen(ClientContext& context, const std::optional<HairChoice>& before)
    : Asking(context.io),
      context_(context),
      styles_(offered_hair(context.wardrobe.hair_styles())),
      opened_(context.clock.tick()),
      now_(opened_) {
    // A style that is no longer offered matches nothing, and style_ keeps its 0, the first card.
    const std::string wanted = before ? before->style : context.wardrobe.hair_styles().default_style();
    for (std::size_t i = 0; i < styles_.size(); ++i) {
        if (styles_[i].style == wanted) style_ = static_cast<int>(i);
    }
    // Without an earlier choice the loop doesn't run, and colour_ keeps the 1 that the header
    // gives it.
    for (std::size_t i = 0; before && i < HAIR_COLOURS.size(); ++i) {
        if (HAIR_COLOURS[i].colour == before->colour) colour_ = static_cast<int>(i);
    }
    // The figures must exist before choose_colour, which fills them by the index of their style.
    // It is called even though the colour stays the same, because it is what dresses them.
    looks_.assign(styles_.size(), ActorLook(context.wardrobe));
    choose_colour(colour_);
}

// Needs at least one style. Both indices are in range because they come from a search or from
// floor_mod.
HairChoice HairScreen::choice() const {
    return {styles_[static_cast<std::size_t>(style_)].style, HAIR_COLOURS[static_cast<std::size_t>(colour_)].colour};
}

// Any index will do, as it wraps round. With 10 styles in 3 columns, -1 becomes 9, which stands in
// row 3.
void HairScreen::choose_style(int index) {
    style_ = floor_mod(index, static_cast<int>(styles_.size()));
    rows_.choose(style_ / columns());
}

// The cards show every style in the chosen colour, so all the figures change and not just the
// chosen one. colour_ has to be set first, since choice() reads it.
void HairScreen::choose_colour(int index) {
    colour_ = floor_mod(index, static_cast<int>(HAIR_COLOURS.size()));
    HairChoice shown = choice();
    for (std::size_t i = 0; i < styles_.size(); ++i) {
        shown.style = styles_[i].style;
        looks_[i].refresh(sample_character(shown));
    }
}

// ---- What the player does -------------------------------------------------------------------------------------------

void HairScreen::press(const Target& target) {
    switch (target.kind) {
        case Target::style:
            return choose_style(target.index);
        case Target::colour:
            return choose_colour(target.index);
        case Target::back:
            return give(std::nullopt);
        case Target::next:
            return give(choice());
    }
}

void HairScreen::handle(const Event& event, const Pointer& pointer) {
    switch (event.kind) {
        case Event::Kind::key_down:
            if (!repeats_answer(event)) handle_key(event.key);
            return;
        case Event::Kind::wheel:
            // Turned round because scroll counts rows downwards: a positive step goes the way of
            // page_up.
            return rows_.scroll(-event.steps.y);
        case Event::Kind::mouse_down:
            if (event.button != 1) return;
            // A press in the list may be the start of a drag, so it only notes the card under it,
            // if there is one, and waits for the release. Presses elsewhere act at once.
            if (pointer.on(list_)) {
                pull_ = Pull{areas_.at(event.at, pointer.viewport), event.at.y};
            } else if (const auto target = areas_.at(event.at, pointer.viewport)) {
                press(*target);
            }
            return;
        case Event::Kind::mouse_move:
            return pull(event, pointer);
        case Event::Kind::mouse_up:
            // Only a press that began on a card and hardly moved counts as a click. The pull is
            // dropped afterwards, because the target is read out of it.
            if (pull_ && !pull_->moved && pull_->target) press(*pull_->target);
            pull_.reset();
            return;
        // The release may go to another window. Without this, later mouse moves would go on
        // pulling the list.
        case Event::Kind::focus_lost:
            pull_.reset();
            return;
        default:
            return;
    }
}

void HairScreen::handle_key(Key key) {
    // One row less than is shown, so that a row stays in sight from page to page: with 4 rows
    // shown it moves 3. It is at least 1, or the keys would do nothing in a low window.
    const int page = std::max(1, rows_.end() - rows_.first() - 1);
    switch (arrow_key(key)) {
        case Key::escape:
        case Key::backspace:
        case Key::app_back:
            return give(std::nullopt);
        case Key::enter:
        case Key::keypad_enter:
        case Key::space:
            return give(choice());
        case Key::left:
            return choose_style(style_ - 1);
        case Key::right:
        case Key::tab:
            return choose_style(style_ + 1);
        case Key::up:
            return choose_colour(colour_ - 1);
        case Key::down:
            return choose_colour(colour_ + 1);
        case Key::home:
            return choose_style(0);
        case Key::end:
            // Wraps to the last style.
            return choose_style(-1);
        case Key::page_up:
            // The page keys move only the view; the chosen style stays as it is, even out of
            // sight.
            return rows_.scroll(-page);
        case Key::page_down:
            return rows_.scroll(page);
        default:
            return;
    }
}

void HairScreen::pull(const Event& event, const Pointer& pointer) {
    if (!pull_) return;
    constexpr int STILL = 6; // no hand is quite steady
    const int way = event.at.y - pull_->from;
    // Once moved stays moved: a drag that returns to where it began must not become a click.
    pull_->moved = pull_->moved || std::abs(way) >= STILL;
    // ROW is in pixels of the canvas and the way in pixels of the window, hence the scale. At
    // scale 1, 170 pixels down give 170 / 80 = 2 whole rows, and the minus makes the list go back
    // by them.
    const int rows = -static_cast<int>(way / (ROW * pointer.viewport.scale_y()));
    // way counts from the start of the pull, so only the difference from the last event is
    // scrolled. After -1, a total of -2 moves the list by one more row.
    rows_.scroll(rows - std::exchange(pull_->rows, rows));
}

void HairScreen::update(Tick now, Size) { now_ = now; }

// ---- How it looks ---------------------------------------------------------------------------------------------------

void HairScreen::draw(Canvas& canvas, const Pointer& pointer) {
    const Typefaces& type = context_.type;
    areas_.clear();
    const Rect panel = draw_creation_frame(canvas, type, "Character Creation", "Pick your hairstyle and hair color.");
    // In a panel 1000 wide, the left box runs from 24 to 628 and the right one from 644 to 976,
    // which leaves 24 at either side.
    const int left_width = panel.w * 64 / 100;
    const Rect left{panel.x + 24, panel.y + 82, left_width - 36, panel.h - 138};
    const Rect right{left.right() + 16, left.y, panel.right() - left.right() - 40, left.h};
    draw_inner_box(canvas, left);
    draw_inner_box(canvas, right);

    const Rect inside = left.inset(12, 10);
    // The swatches get their place first; the list then takes the height between its heading and
    // 12 pixels above them.
    const Rect colours = place_of_hair_swatches(type.small, inside);
    canvas.text(type.small, "Hairstyle", inside.at(), front::LABEL);
    const int top = inside.y + type.small.height() + 6;
    draw_styles(canvas, {inside.x, top, inside.w, colours.y - 12 - top}, pointer);
    draw_colours(canvas, colours, pointer);
    draw_preview(canvas, right);

    const Rect next{panel.right() - 140, panel.bottom() - 46, 120, 34}, back = next.moved(-132, 0);
    const std::string_view hint =
        "A/D: hairstyle  Wheel/Drag/Swipe/PgUp/PgDn: scroll list  W/S: color  "
        "Enter/Space: continue  Esc: cancel";
    canvas.text(type.small, ellipsize(type.small, hint, back.x - panel.x - 40),
                {panel.x + 24, next.centre().y - type.small.height() / 2}, front::HINT);
    areas_.add(back, {Target::back});
    areas_.add(next, {Target::next});
    draw_button(canvas, type.small, back, "Back", {.lit = pointer.on(back)});
    draw_button(canvas, type.small, next, "Continue", {.lit = pointer.on(next), .primary = true});
}

void HairScreen::draw_styles(Canvas& canvas, const Rect& area, const Pointer& pointer) {
    list_ = area;
    const int count = static_cast<int>(styles_.size()), across = columns();
    // Rows are rounded up: 10 styles in 3 columns make 4. The last row needs no gap below it, so
    // GAP is added before dividing: a height of 310 holds 320 / 80 = 4 rows.
    const int rows = (count + across - 1) / across, fitting = std::max(1, (area.h + GAP) / ROW);
    // Has to come before first() and end() are read below, since the size of the window may have
    // changed.
    rows_.fit(rows, fitting);
    // Only a list that scrolls gives up 14 pixels for its bar. A width of 600 then makes three
    // cards of (586 - 20) / 3 = 188.
    const int width = area.w - (rows > fitting ? 14 : 0), card_width = (width - (across - 1) * GAP) / across;
    const Font& font = context_.type.small;

    // Goes through the visible rows only; the min stops it in a last row that isn't full.
    for (int i = rows_.first() * across; i < std::min(count, rows_.end() * across); ++i) {
        const Rect card{area.x + i % across * (card_width + GAP), area.y + (i / across - rows_.first()) * ROW,
                        card_width, CARD_HEIGHT};
        areas_.add(card, area, {Target::style, i});
        const bool chosen = i == style_, lit = pointer.on(card);
        canvas.fill_round(card, chosen ? Rgba(20, 39, 77) : lit ? Rgba(14, 28, 54) : Rgba(11, 22, 42), 10);
        canvas.frame(card, chosen ? Rgba(144, 174, 222) : lit ? Rgba(102, 126, 168) : Rgba(88, 108, 148), 2, 10);

        const Rect head{card.right() - 62, card.y + 6, 56, CARD_HEIGHT - 12};
        canvas.fill_round(head, {16, 30, 58}, 6);
        draw_head(canvas, looks_[static_cast<std::size_t>(i)], head, turning(now_ - opened_));
        canvas.frame(head, chosen ? Rgba(114, 140, 182) : Rgba(86, 108, 146), 1, 6);
        const std::string& label = styles_[static_cast<std::size_t>(i)].label;
        const std::vector<std::string> lines = wrap_words(font, label, head.x - card.x - 16);
        // Centres the block of lines: two lines with a step of 16 start 16 above the middle of the
        // card.
        int y = card.centre().y - static_cast<int>(lines.size()) * font.line_step() / 2;
        for (const std::string& line : lines) {
            canvas.text(font, line, {card.x + 10, y}, chosen ? Rgba(236, 244, 255) : Rgba(206, 222, 247));
            y += font.line_step();
        }
    }
    if (const Rect track{area.right() - 7, area.y + 2, 4, area.h - 4}; rows > fitting) {
        canvas.fill_round(track, {40, 58, 92}, 3);
        canvas.fill_round(rows_.thumb(track), {144, 174, 222}, 3);
    }
}

void HairScreen::draw_colours(Canvas& canvas, const Rect& area, const Pointer& pointer) {
    int index = 0;
    // The running index becomes the colour of the target, so the swatches have to come in the
    // order of HAIR_COLOURS.
    for (const Rect& swatch : draw_hair_swatches(canvas, context_.type.small, area, HAIR_COLOURS, colour_, pointer)) {
        areas_.add(swatch, {Target::colour, index++});
    }
}

void HairScreen::draw_preview(Canvas& canvas, const Rect& box) {
    const Typefaces& type = context_.type;
    const int x = box.x + 14;
    canvas.text(type.text, "Preview", {x, box.y + 10}, front::TITLE);
    canvas.text(type.small, styles_[static_cast<std::size_t>(style_)].label, {x, box.y + 38}, front::NOTE);
    canvas.text(type.small, HAIR_COLOURS[static_cast<std::size_t>(colour_)].name, {x, box.y + 58}, front::NOTE);
    canvas.text(type.small, "Base + Gray Shirt + Gray Pants", {x, box.y + 78}, front::HINT);
    const Rect stage{box.x + 16, box.y + 110, box.w - 32, box.h - 126};
    canvas.fill_round(stage, {16, 28, 56}, 10);
    // The same figure and the same time as on the chosen card, so both turn together.
    draw_figure(canvas, looks_[static_cast<std::size_t>(style_)], stage, turning(now_ - opened_));
    canvas.frame(stage, {110, 132, 174}, 1, 10);
}

} // namespace qm
