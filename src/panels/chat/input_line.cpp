#include "panels/chat/input_line.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "engine/emoji.h"
#include "panels/chat/measures.h"
#include "ui/glass.h"

namespace qm {
namespace {

constexpr int COLUMNS = 8, PICKER_MARGIN = 6;

// As much of the text's end as is no wider than `width`.
std::string_view fitting_end(const Font& font, std::string_view text, int width) {
    std::vector<std::size_t> starts;
    for (std::size_t place = 0; place < text.size(); next_character(text, place)) starts.push_back(place);
    const auto first =
        std::ranges::partition_point(starts, [&](std::size_t start) { return font.width(text.substr(start)) > width; });
    return first == starts.end() ? std::string_view() : text.substr(*first);
}

} // namespace

std::string InputLine::take() {
    stop();
    return std::exchange(field_, TextField(TextField::Kind::message)).text();
}

// A message is one line: of a text with several, each follows the last one after a blank.
bool InputLine::write(Event event) {
    event.text = replace_all(std::move(event.text), "\n", " ");
    return typing_ && field_.handle(event);
}

bool InputLine::press(const Pointer& pointer) {
    const auto target = areas_.at(pointer.at, pointer.viewport);
    if (!target) return picker_open_ = false;
    typing_ = true;
    switch (target->kind) {
        case Target::Kind::bar:
            picker_open_ = false;
            log_line("[CHAT][FOCUS] input_active=True (toasts cleared)");
            break;
        case Target::Kind::button:
            picker_open_ = !picker_open_;
            log_line("[CHAT][EMOJI] picker={}", picker_open_ ? "open" : "closed");
            break;
        case Target::Kind::emoji:
            field_.write(emoji_choices()[target->emoji]);
            log_line("[CHAT][EMOJI] insert {}", emoji_choices()[target->emoji]);
            break;
        case Target::Kind::picker:
            break;
    }
    return true;
}

int InputLine::cell_side() const { return std::max(22, chat_line_height(font_)); }

Rect InputLine::cell(std::size_t index) const {
    return {picker_.x + PICKER_MARGIN + int(index) % COLUMNS * cell_width_,
            picker_.y + PICKER_MARGIN + int(index) / COLUMNS * cell_side(), cell_width_, cell_side()};
}

void InputLine::lay_out(const Rect& box, Size screen) {
    bar_ = bar(box);
    const int side = std::clamp(chat_line_height(font_), 20, bar_.h);
    button_ = {bar_.right() - 4 - side, bar_.centre().y - side / 2, side, side};
    areas_.clear();
    areas_.add(bar_, {Target::Kind::bar});
    areas_.add(button_, {Target::Kind::button});
    if (!picker_open_) return;

    // Where there is no font for emoji, their shortcuts need wider cells.
    cell_width_ = cell_side();
    for (const std::string_view emoji : emoji_choices()) cell_width_ = std::max(cell_width_, font_.width(emoji) + 2);
    const int rows = (int(emoji_choices().size()) + COLUMNS - 1) / COLUMNS;
    const Size size{COLUMNS * cell_width_ + 2 * PICKER_MARGIN, rows * cell_side() + 2 * PICKER_MARGIN};
    picker_ = {bound(button_.right() - size.w, PICKER_MARGIN, screen.w - size.w - PICKER_MARGIN),
               bound(button_.y - 6 - size.h, PICKER_MARGIN, screen.h - size.h - PICKER_MARGIN), size.w, size.h};
    areas_.add(picker_, {Target::Kind::picker});
    for (std::size_t i = 0; i < emoji_choices().size(); ++i) areas_.add(cell(i), {Target::Kind::emoji, i});
}

void InputLine::draw(Canvas& canvas, Tick now) const {
    canvas.fill_round(bar_, {10, 16, 28, typing_ ? 205 : 178}, 11);
    canvas.frame(bar_, {menu::ACCENT, typing_ ? 180 : 110}, 1, 11);
    draw_text(canvas, now);
    draw_button(canvas);
}

void InputLine::draw_text(Canvas& canvas, Tick now) const {
    const Point at{bar_.x + 10, bar_.centre().y - font_.height() / 2};
    const int room = std::max(8, button_.x - 8 - at.x);
    const Clip clip(canvas, {at.x, bar_.y, room + 2, bar_.h});
    if (!typing_ && text().empty()) return canvas.text(font_, "Press T or click to chat...", at, menu::MUTED);

    // The caret stays in sight, however long the line is.
    const std::string before = normalize_text(std::string(field_.before_caret()));
    const std::string after = normalize_text(text().substr(field_.before_caret().size()));
    const std::string head(fitting_end(font_, before, room));
    canvas.text(font_, head + std::string(first_characters(after, std::size_t(room))), at, menu::TEXT);
    const bool blinks_on = now.time_since_epoch() / 500ms % 2 == 0;
    if (typing_ && blinks_on) canvas.fill({at.x + font_.width(head) + 1, bar_.y + 8, 1, bar_.h - 16}, menu::TEXT);
}

void InputLine::draw_button(Canvas& canvas) const {
    canvas.fill_round(button_, {20, 30, 52, 198}, 9);
    canvas.frame(button_, {255, 255, 255, 80}, 1, 9);
    const auto face = font_.emoji_in(emoji_choices().front());
    if (face.empty()) return canvas.text_in(font_, ":)", button_, menu::TEXT);
    const Image& picture = face.front().picture;
    const int height = button_.h - 4;
    canvas.draw(picture, centred({picture.width() * height / font_.height(), height}, button_.centre()),
                {.smooth = true});
}

void InputLine::draw_picker(Canvas& canvas, const Pointer& pointer) const {
    if (!picker_open_) return;
    canvas.fill_round(picker_, {10, 14, 26, 220}, 8);
    canvas.frame(picker_, {255, 255, 255, 90}, 1, 8);
    for (std::size_t i = 0; i < emoji_choices().size(); ++i) {
        if (pointer.on(cell(i))) canvas.fill_round(cell(i), {255, 255, 255, 40}, 4);
        canvas.text_in(font_, emoji_choices()[i], cell(i), menu::TEXT);
    }
}

} // namespace qm
