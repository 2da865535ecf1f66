/*
 * Lets the player choose a hair style and colour, shows them on a walking figure and asks for
 * payment. open() must run first, as it fills the list and creates the preview that the other
 * methods use. Each draw registers the click areas anew, and handle looks up the pointer in those
 * of the last draw. A changed choice refits the preview, while the character itself changes only
 * through apply. Dropping the preview is what closes the panel.
 */
#include "panels/town/barber.h"

#include <fmt/format.h>

#include <algorithm>

#include "app/client_context.h"
#include "app/hair_swatches.h"
#include "panels/town/barber_choices.h"
#include "play/marks.h"
#include "play/play.h"
#include "ui/list_keys.h"
#include "ui/panel_parts.h"
#include "ui/presses.h"
#include "ui/widgets.h"

namespace qm {
namespace {

constexpr auto RESULT_SHOWS = 2200ms, PREVIEW_STEP = 260ms;
// SWATCHES comes from the palette's type, so the wrapping in handle_key follows the palette's
// size.
constexpr int HEADER = 30, MARGIN = 14, SWATCHES = std::tuple_size_v<HairPalette>;
constexpr Rgb BRIGHT{236, 244, 255};

// lit takes the place of base while the pointer is on the button.
struct ButtonColours {
    Rgb base, lit, edge, text;
};
constexpr ButtonColours PRIMARY{{24, 40, 72}, {34, 56, 96}, {140, 170, 220}, BRIGHT};
constexpr ButtonColours PLAIN{{22, 28, 40}, {32, 40, 58}, {120, 130, 148}, {216, 224, 238}};

} // namespace

void Barber::open() {
    const Appearance& look = play_.player().look;
    const HairStyles& known = play_.context.wardrobe.hair_styles();
    // The canonical name is what the list is searched for below, and the entries include it even
    // when it has no picture. So the search finds a row, and style() has a valid index.
    const std::string own = known.canonical(look.hair_style);
    styles_ = barber_hair_entries(known, own);
    const int count = static_cast<int>(styles_.size());
    rows_ = {};
    // The height of the list isn't known yet, so all rows count as visible until draw_styles fits
    // them to its box.
    rows_.fit(count, count);
    rows_.choose(static_cast<int>(std::ranges::find(styles_, own, &OfferedHair::style) - styles_.begin()));
    swatch_ = barber_swatch_of(look.hair_color);
    areas_.clear();
    // This ends the showing time of a message left from an earlier visit.
    result_until_ = {};
    // Must come before try_on, which dereferences the preview. From here on grip() is modal.
    preview_.emplace(play_.context.wardrobe);
    try_on();
}

Rgb Barber::colour() const { return barber_colour(swatch_, play_.player().look.hair_color); }

void Barber::try_on() {
    Player model = play_.player();
    // Both head slots are emptied on the copy, so that no headgear hides the hair.
    for (const GearSlot slot : {GearSlot::helmet, GearSlot::vanity_head}) model.gear[slot].reset();
    model.look.hair_style = style().style;
    model.look.hair_color = colour();
    preview_->refresh(model);
}

// Nothing here checks the gold first: pay_for_haircut decides, and its result gives both the
// message and the sound. result_ is read right after change_character, so the change has to run
// within that call.
void Barber::apply() {
    const HairStyles& known = play_.context.wardrobe.hair_styles();
    play_.net.change_character([&](Player& me) { result_ = pay_for_haircut(me, known, style().style, colour()); });
    result_until_ = play_.now() + RESULT_SHOWS;
    play_.sound(result_.done ? "menu_confirm" : "menu_cancel");
}

// Only the preview goes. The list and the choice stay as they are until open() sets them again.
void Barber::back() {
    preview_.reset();
    play_.sound_of_closing();
}

// ---- What the player does -------------------------------------------------------------------------------------------

bool Barber::handle(const Event& event, const Pointer& pointer) {
    // Kept for the comparison at the end, which notices a change whether it came from a key, a
    // click or the pointer.
    const std::pair before{rows_.chosen(), swatch_};
    const auto target = areas_.at(pointer.at, pointer.viewport);
    // Moving over a style is enough to choose it, but colours and buttons need a press.
    const bool points_at_style = event.kind == Event::Kind::mouse_move && target && target->kind == Target::style;
    if (is_right_press(event)) {
        back();
    } else if (points_at_style || (target && is_left_press(event))) {
        press(*target);
    } else if (!handle_key(event)) {
        return false;
    }
    // Closing has already dropped the preview, and try_on would then dereference an empty
    // optional. Choosing the same row or swatch again makes no sound and no refit.
    if (preview_ && before != std::pair{rows_.chosen(), swatch_}) {
        try_on();
        play_.sound("menu_move");
    }
    return true;
}

bool Barber::handle_key(const Event& event) {
    // A key that the pace refuses still counts as handled, so it isn't passed on.
    if (pressed(event) != Key::none && pace_.refuses(event, play_.now())) return true;
    const Key key = arrow_key(pressed(event));
    if (key == Key::left || key == Key::right) {
        // floor_mod wraps at both ends: left from swatch 0 gives -1, which becomes SWATCHES - 1,
        // where % would leave it negative.
        swatch_ = floor_mod(swatch_ + (key == Key::left ? -1 : 1), SWATCHES);
    } else if (confirms(newly_pressed(event))) {
        apply();
    } else {
        return menu::move_in_list(rows_, static_cast<int>(styles_.size()), event);
    }
    return true;
}

// Style and colour only move the choice here. handle then sees the difference and refits the
// preview.
void Barber::press(const Target& target) {
    switch (target.kind) {
        case Target::style:
            return rows_.choose(target.index);
        case Target::colour:
            swatch_ = target.index;
            return;
        case Target::close:
            return back();
        case Target::apply:
            return apply();
    }
}

// ---- How it looks ---------------------------------------------------------------------------------------------------

void Barber::draw(Canvas& canvas, const Pointer& pointer) {
    const Size screen = canvas.size();
    // On a 1280 by 720 screen this asks for 1126 by 620: 88 percent of the width, and the least
    // height because 84 percent is only 604.
    Rect panel = play_.layout.above_bar({std::max(960, screen.w * 88 / 100), std::max(620, screen.h * 84 / 100)});
    if (play_.mobile) panel.h = screen.h * 62 / 100; // or the colours and the buttons would lie under the thumbs
    // The drawing below registers the areas again, so they match what is on the screen.
    areas_.clear();
    draw_titled_frame(canvas, play_.type.menu, panel, "BARBER", pointer,
                      {.header = HEADER, .title = menu::MUTED, .close_button = false, .indent = 18, .veil = true});
    draw_header(canvas, panel);

    const Point hint{panel.x + 18, panel.bottom() - 28};
    const int top = panel.y + HEADER + 10;
    const Rect left{panel.x + MARGIN, top, panel.w * 64 / 100 - 18, hint.y - 8 - top};
    // The right box takes what the left leaves. In a panel 1126 wide the left is 702 and ends at
    // 716, so the right starts at 730, is 382 wide and ends 14 before the edge.
    const Rect right{left.right() + MARGIN, top, panel.right() - left.right() - 2 * MARGIN, left.h};
    draw_inner_box(canvas, left);
    draw_inner_box(canvas, right);
    draw_choices(canvas, left.inset(12, 10), pointer);
    draw_preview(canvas, right);
    draw_buttons(canvas, right.inset(MARGIN), pointer);
    canvas.text(play_.type.menu_small, "Up/Down: hairstyle  Left/Right: color  Enter/Space: apply  Esc: close", hint,
                front::HINT);
}

void Barber::draw_header(Canvas& canvas, const Rect& panel) const {
    const Font& font = play_.type.menu_small;
    const int y = panel.y + 10;
    canvas.text(font, fmt::format("GIL: {}   CHANGE COST: {}", play_.player().gold, BARBER_HAIRCUT_COST_GIL),
                {panel.right() - 16, y}, {180, 206, 240}, Align::right);
    if (play_.now() >= result_until_) return;
    canvas.text(font, result_.message, {panel.centre().x, y}, result_.done ? Rgb{170, 230, 190} : menu::WARN,
                Align::centre);
}

void Barber::draw_choices(Canvas& canvas, const Rect& box, const Pointer& pointer) {
    const Font& font = play_.type.menu_small;
    // The swatches are placed before the list is drawn, since the list gets the height between its
    // heading and them.
    const Rect colours = place_of_hair_swatches(font, box);
    canvas.text(font, "Hairstyle", box.at(), front::LABEL);
    const int top = box.y + 24;
    draw_styles(canvas, {box.x, top, box.w, colours.y - 12 - top});
    int index = 0;
    // The rectangles must come in palette order, because their running number becomes the swatch
    // index.
    for (const Rect& swatch : draw_hair_swatches(canvas, font, colours, BARBER_COLOR_CHOICES, swatch_, pointer)) {
        areas_.add(swatch, {Target::colour, index++});
    }
}

void Barber::draw_styles(Canvas& canvas, const Rect& area) {
    const Font& font = play_.type.menu_small;
    const int count = static_cast<int>(styles_.size()), pitch = font.line_step() + 16;
    // A list that is cut gives its last line to saying so.
    const bool is_cut = count > area.h / pitch;
    // With a line step of 20 the pitch is 36, so a box 300 high holds 8 rows. Twelve styles don't
    // fit, and the list then shows (300 - 20) / 36 = 7 rows above the closing line.
    rows_.fit(count, (area.h - (is_cut ? font.line_step() : 0)) / pitch);
    rows_.choose(rows_.chosen());

    for (int i = rows_.first(); i < rows_.end(); ++i) {
        // Ten pixels stay free on the right for the scroll bar.
        const Rect row{area.x, rows_.place(i, area, pitch).y, area.w - 10, pitch - 4};
        const bool chosen = i == rows_.chosen();
        areas_.add(row, {Target::style, i});
        if (chosen) {
            menu::mark_chosen(canvas, play_, font, {row.x - 4, row.y - 2, row.w, pitch}, {row.x - 2, row.centre().y});
        }
        canvas.text(font, ellipsize(font, styles_[std::size_t(i)].label, row.w - 20),
                    {row.x + 8, row.centre().y - font.height() / 2}, chosen ? BRIGHT : Rgb{206, 222, 247});
    }
    if (!is_cut) return;
    const Rect track{area.right() - 6, area.y + 2, 4, area.h - 4};
    draw_scroll_bar(canvas, track, rows_.thumb(track), {144, 174, 222});
    // end() is one past the last visible row, so it already is that row's number counted from 1:
    // first 3 and end 10 read "Showing 4-10".
    canvas.text(font, fmt::format("Showing {}-{} of {}", rows_.first() + 1, rows_.end(), count),
                {area.x, area.bottom() - font.line_step()}, menu::DIM);
}

void Barber::draw_preview(Canvas& canvas, const Rect& box) const {
    const Font& font = play_.type.menu_small;
    const int x = box.x + 12;
    canvas.text(play_.type.menu, "Preview", {x, box.y + 10}, BRIGHT);
    canvas.text(font, ellipsize(font, style().label, box.w - 24), {x, box.y + 42}, {190, 208, 238});
    canvas.text(font, BARBER_COLOR_CHOICES[std::size_t(swatch_)].name, {x, box.y + 64}, {176, 196, 228});
    canvas.text(font, "Headgear hidden in preview.", {x, box.y + 86}, {168, 188, 220});

    // Of the 206, 112 lie above the stage and 94 below it, where the buttons and the gold warning
    // go.
    const Rect stage{box.x + MARGIN, box.y + 112, box.w - 2 * MARGIN, std::max(140, box.h - 206)};
    canvas.fill_round(stage, {16, 28, 56}, 10);
    canvas.frame(stage, {110, 132, 174}, 1, 10);
    if (!preview_->has_body()) return;
    const int side = std::min(208, box.w - 48);
    // The frame follows the clock and not the number of draws: four frames of 260 ms, 0 to 3, make
    // a round of 1040 ms.
    const Pose walking{.frame = static_cast<int>(play_.now().time_since_epoch() / PREVIEW_STEP % 4)};
    preview_->draw(canvas, centred({side, side}, stage.centre()), walking, {.tinted = false});
}

void Barber::draw_buttons(Canvas& canvas, const Rect& box, const Pointer& pointer) {
    const Font& font = play_.type.menu_small;
    // Half the box less the gap between the two. A box 354 wide gives buttons of 170.
    const Size size{bound((box.w - MARGIN) / 2, 130, 180), 34};
    const int top = box.bottom() - size.h;
    const auto draw_one = [&](int x, std::string_view label, const ButtonColours& colours, Target::Kind kind) {
        const Rect button{x, top, size.w, size.h};
        areas_.add(button, {kind});
        draw_pill(canvas, button, {.accent = colours.edge});
        canvas.fill_round(button.inset(2), pointer.on(button) ? colours.lit : colours.base, 8);
        canvas.frame(button.inset(2), colours.edge, 1, 8);
        canvas.text_in(font, label, button, colours.text);
    };
    // Too little gold changes the colours and adds the warning, but the Apply button can still be
    // pressed.
    const bool can_pay = play_.player().gold >= BARBER_HAIRCUT_COST_GIL;
    draw_one(box.x, "Close", PLAIN, Target::close);
    draw_one(box.right() - size.w, fmt::format("Apply ({}G)", BARBER_HAIRCUT_COST_GIL), can_pay ? PRIMARY : PLAIN,
             Target::apply);
    if (can_pay) return;
    canvas.text(font, "Not enough gil for a style change.", {box.x, top - font.line_step() - 6}, menu::WARN);
}

} // namespace qm
