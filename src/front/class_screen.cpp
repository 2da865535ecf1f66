/*
 * Lets the player pick a class from a grid of cards and asks once more before giving the answer.
 * Keys and mouse change the same two things, chosen_ and confirming_; draw() shows them and also
 * lays out the areas that can be clicked. A click is therefore judged by the picture drawn last.
 * The answer leaves through take(), with a class, or through refuse(), with nothing, where the
 * wording allows that.
 */
#include "front/class_screen.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "front/creation_frame.h"
#include "ui/presses.h"
#include "ui/widgets.h"

namespace qm {
namespace {

// Stops at 255, so a channel of 240 raised by 36 doesn't overflow. There is no lower bound: `by`
// is not meant to be negative.
Rgba lighter(Rgb colour, int by, int alpha = 255) {
    return {std::min(255, colour.r + by), std::min(255, colour.g + by), std::min(255, colour.b + by), alpha};
}

} // namespace

// now_ starts as a copy of opened_, so opened_ has to stay declared before it. The figures'
// turning then begins at zero, even if draw() comes before the first update().
ClassScreen::ClassScreen(ClientContext& context, const Wording& wording, std::string_view chosen)
    : Asking(context.io), context_(context), wording_(wording), opened_(context.clock.tick()), now_(opened_) {
    const auto before = std::ranges::find(CLASS_CHOICES, chosen, &OfferedClass::name);
    if (before != CLASS_CHOICES.end()) chosen_ = static_cast<int>(before - CLASS_CHOICES.begin());
    // sheets_ runs parallel to CLASS_CHOICES: the same index means the same class. A name of two
    // words gets an underscore in its file name. A missing sheet stays nullptr, and draw_sheet()
    // leaves its place empty.
    for (std::size_t i = 0; i < sheets_.size(); ++i) {
        const std::string file = replace_all(lower(CLASS_CHOICES[i].name), " ", "_");
        sheets_[i] = context.sheets.get("data/tiles/player/" + file + ".png", SheetPlan::body);
    }
}

// ---- What the player does -------------------------------------------------------------------------------------------

void ClassScreen::step(int by) { chosen_ = floor_mod(chosen_ + by, static_cast<int>(CLASS_CHOICES.size())); }

// Goes back by one stage: from the question to the cards, from the cards out of the screen. Where
// a class must be chosen, the second does nothing.
void ClassScreen::refuse() {
    if (confirming_) {
        confirming_ = false;
    } else if (wording_.may_refuse) {
        give(std::nullopt);
    }
}

void ClassScreen::handle(const Event& event, const Pointer& pointer) {
    // Enter held down would open the question and, with its next repeat, answer it. Such repeats
    // are dropped, while held arrow keys go on moving the choice.
    if (event.kind == Event::Kind::key_down && !repeats_answer(event)) return handle_key(event.key);
    if (event.kind == Event::Kind::mouse_down && event.button == 1) return press(pointer, event.at);
    // While the question is open the pointer must not change the choice, or another class would be
    // taken than the one asked about.
    if (event.kind != Event::Kind::mouse_move || confirming_) return;
    if (const auto card = cards_.at(event.at, pointer.viewport)) chosen_ = *card;
}

void ClassScreen::handle_key(Key key) {
    // Only an open question has its keys translated by answer_key(); among the cards they count as
    // they are.
    switch (confirming_ ? answer_key(key) : key) {
        case Key::escape:
        case Key::backspace:
        case Key::app_back:
            return refuse();
        case Key::enter:
        case Key::keypad_enter:
        case Key::space:
            if (confirming_) return take();
            confirming_ = true;
            return;
        default:
            break;
    }
    // The choice stands still during the question, for keys as for the pointer.
    if (confirming_) return;
    switch (arrow_key(key)) {
        case Key::left:
            return step(-1);
        case Key::right:
        case Key::tab:
            return step(1);
        case Key::up:
            // A whole row back. With six classes in three columns, card 1 goes to -2, which step()
            // wraps to 4: the card below it, in the same column.
            return step(-COLUMNS);
        case Key::down:
            return step(COLUMNS);
        default:
            return;
    }
}

void ClassScreen::press(const Pointer& pointer, Point at) {
    // Buttons go before cards, because the dialog lies on top of them. Back and Cancel can share
    // refuse(), which tells by confirming_ what to leave.
    if (const auto button = buttons_.at(at, pointer.viewport)) {
        if (*button == Button::confirm) return take();
        return refuse();
    }
    // A click beside the dialog's buttons neither closes it nor reaches a card beneath.
    if (confirming_) return;
    if (const auto card = cards_.at(at, pointer.viewport)) {
        chosen_ = *card;
        confirming_ = true;
    }
}

void ClassScreen::update(Tick now, Size) { now_ = now; }

// ---- How it looks ---------------------------------------------------------------------------------------------------

void ClassScreen::draw(Canvas& canvas, const Pointer& pointer) {
    const Typefaces& type = context_.type;
    // The areas follow the size of the canvas and the state of the question, so they are collected
    // anew with each picture.
    cards_.clear();
    buttons_.clear();
    const Rect panel = draw_creation_frame(canvas, type, wording_.title, wording_.subtitle);
    constexpr int GAP = 12;
    const Rect area{panel.x + 24, panel.y + 82, panel.w - 48, panel.h * 56 / 100};
    // Two gaps between three columns, one between two rows: an area of 952 by 336 gives cards of
    // 309 by 162. Another number of COLUMNS needs another number of gaps here. The lower limits
    // keep room for the words, even if the cards then outgrow the area.
    const Size card{std::max(120, (area.w - 2 * GAP) / COLUMNS), std::max(110, (area.h - GAP) / 2)};
    for (int i = 0; i < static_cast<int>(CLASS_CHOICES.size()); ++i) {
        // Card 4 stands in column 1 of row 1, counted from 0.
        const Rect place{area.x + i % COLUMNS * (card.w + GAP), area.y + i / COLUMNS * (card.h + GAP), card.w, card.h};
        cards_.add(place, i);
        draw_card(canvas, i, place);
    }
    // Begins 14 below the cards' area and ends 58 above the panel's edge, which leaves 12 above
    // the Back button.
    const Rect details{area.x, area.bottom() + 14, area.w, panel.bottom() - area.bottom() - 72};
    draw_details(canvas, details);

    const Rect back{panel.right() - 144, panel.bottom() - 46, 120, 34};
    const std::string_view hint = wording_.may_refuse ? "Enter/Space confirms | Click class to confirm | Esc cancels"
                                                      : "Enter/Space confirms | Click class to confirm";
    canvas.text(type.small, hint, {panel.x + 24, back.centre().y - type.small.height() / 2}, front::HINT);
    if (wording_.may_refuse) {
        // During the question the button is still drawn, but neither lights up nor takes clicks.
        if (!confirming_) buttons_.add(back, Button::back);
        draw_button(canvas, type.small, back, "Back", {.lit = !confirming_ && pointer.on(back)});
    }
    // Last, so that it covers all the rest.
    if (confirming_) draw_dialog(canvas, pointer);
}

void ClassScreen::draw_sheet(Canvas& canvas, int index, const Rect& box, const Pose& pose) {
    const ActorSheetPtr& sheet = sheets_[static_cast<std::size_t>(index)];
    if (!sheet) return;
    const Size size{figure_side(box), figure_side(box)};
    canvas.draw(sheet->frame(pose), centred(size, box.centre()));
}

void ClassScreen::draw_card(Canvas& canvas, int index, const Rect& card) {
    const OfferedClass& offered = CLASS_CHOICES[static_cast<std::size_t>(index)];
    const bool chosen = index == chosen_;
    canvas.fill_round(card, chosen ? Rgba(16, 34, 68) : Rgba(11, 22, 42), 10);
    canvas.frame(card, chosen ? lighter(offered.accent, 36) : Rgba(90, 110, 150), 2, 10);
    const int side = figure_side(card); // the figure stands below the words
    // All cards use the time since the screen was opened, so the figures turn together.
    draw_sheet(canvas, index, {card.right() - side - 6, card.bottom() - side - 2, side, side}, turning(now_ - opened_));
    canvas.text(context_.type.text, offered.name, {card.x + 14, card.y + 10},
                chosen ? Rgba(250, 252, 255) : Rgba(220, 228, 245));
    canvas.text(context_.type.small, offered.role, {card.x + 14, card.y + 34},
                chosen ? lighter(offered.accent, 20) : Rgba(166, 186, 220));
}

void ClassScreen::draw_details(Canvas& canvas, const Rect& box) {
    const OfferedClass& offered = CLASS_CHOICES[static_cast<std::size_t>(chosen_)];
    const Font& small = context_.type.small;
    draw_inner_box(canvas, box);
    // Holds until the end of the function; text too long for the box is cut off at its edge.
    const Clip clip(canvas, box.inset(4));
    canvas.text(context_.type.text, fmt::format("{}  -  {}", offered.name, offered.role), {box.x + 12, box.y + 8},
                front::TITLE);
    int y = box.y + 36;
    // Shares y with the calls that follow: each paragraph begins below the last line of the one
    // before, however many lines that took.
    const auto paragraph = [&](std::string_view text, Rgba colour) {
        for (const std::string& line : wrap_words(small, text, box.w - 24)) {
            canvas.text(small, line, {box.x + 12, y}, colour);
            y += small.line_step() + 1;
        }
    };
    paragraph(offered.summary, {205, 218, 243});
    for (const std::string_view detail : offered.details) paragraph("- " + std::string(detail), {186, 204, 236});
}

void ClassScreen::draw_dialog(Canvas& canvas, const Pointer& pointer) {
    const OfferedClass& offered = CLASS_CHOICES[static_cast<std::size_t>(chosen_)];
    const Typefaces& type = context_.type;
    canvas.fill(canvas.area(), {0, 0, 0, 150});
    const Rect dialog = centred({460, 214}, canvas.area().centre());
    canvas.fill_round(dialog.inset(-6), {0, 0, 0, 140}, 14);
    canvas.fill_round(dialog, {12, 24, 52}, 12);
    canvas.fill_round({dialog.x + 2, dialog.y + 2, dialog.w - 4, 34}, lighter(offered.accent, 26, 120), 10);
    canvas.frame(dialog, {150, 176, 220}, 2, 12);
    canvas.text(type.text, "Confirm Selection", {dialog.x + 16, dialog.y + 8}, front::TITLE);

    const Rect icon{dialog.x + 18, dialog.y + 48, 76, 76};
    canvas.fill_round(icon, {18, 30, 58}, 8);
    // A default pose instead of turning(): the figure stands still during the question.
    draw_sheet(canvas, chosen_, icon, {});
    canvas.frame(icon, {122, 146, 192}, 1, 8);
    canvas.text(type.title, offered.name, {icon.right() + 14, icon.y + 6}, front::TITLE);
    canvas.text(type.small, offered.role, {icon.right() + 14, icon.y + 42}, front::NOTE);

    // Cancel keeps 16 from the dialog's edge; moving by 124, with buttons 112 wide, leaves 12
    // between the two.
    const Rect no{dialog.right() - 128, dialog.bottom() - 48, 112, 34}, yes = no.moved(-124, 0);
    canvas.text(type.small, "Enter/Y confirm   Esc/N cancel", {dialog.x + 18, icon.bottom() + 8}, front::HINT);
    buttons_.add(yes, Button::confirm);
    buttons_.add(no, Button::cancel);
    draw_button(canvas, type.small, yes, "Confirm", {.lit = pointer.on(yes), .primary = true});
    draw_button(canvas, type.small, no, "Cancel", {.lit = pointer.on(no)});
}

} // namespace qm
