/*
 * Edits one line of UTF-8 with a caret counted in bytes. `before` and `after` find the
 * neighbouring caret stops, and deletion, movement and the stars of a secret rely on them, so the
 * caret doesn't split a character. Typed text passes through `write`, which filters and limits it.
 */
#include "ui/text_field.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "engine/emoji.h"

namespace qm {
namespace {

using namespace std::chrono_literals;

// Control characters, and those of which nobody sees that they are there.
bool is_printable(char32_t letter) {
    const auto between = [letter](char32_t first, char32_t last) { return letter >= first && letter <= last; };
    // The space is let through by name, as it lies below the limit of 0x21.
    return letter == U' ' ||
           !(letter < 0x21 || between(0x7F, 0xA0) || letter == 0xAD || letter == 0x1680 || between(0x2000, 0x200F) ||
             between(0x2028, 0x202F) || between(0x205F, 0x206F) || letter == 0x3000 || between(0xD800, 0xF8FF) ||
             letter == 0xFEFF || between(0xFFF0, 0xFFFB) || letter >= 0xE0000);
}

} // namespace

std::size_t TextField::before(std::size_t place) const {
    // Bytes of the form 10xxxxxx continue a character, so the walk goes back to the byte that
    // begins it.
    if (place > 0) --place;
    while (place > 0 && (text_[place] & 0xC0) == 0x80) --place;
    // What can't be seen goes with the character before it.
    std::size_t end = place;
    // `next_character` moves the place it is given, so it gets a copy. At 0 there is nothing to
    // join, and the walk ends.
    return place > 0 && is_zero_width_char(next_character(text_, end).value_or(0)) ? before(place) : place;
}

bool TextField::is_too_long() const {
    // The prefix of 2000 characters is shorter than the text just when the text has more. Other
    // kinds are measured in bytes, so accented letters use up their 200 sooner.
    return text_.size() > (kind_ == Kind::message ? first_characters(text_, LONGEST_MESSAGE).size() : LONGEST);
}

std::size_t TextField::after(std::size_t place) const {
    if (place < text_.size()) next_character(text_, place);
    // What can't be seen goes with the character before it.
    std::size_t end = place;
    while (end < text_.size() && is_zero_width_char(next_character(text_, end).value_or(0))) place = end;
    return place;
}

void TextField::write(std::string_view text) {
    // The loop advances through `next_character` alone, also past letters that are left out.
    for (std::size_t place = 0; place < text.size();) {
        const std::size_t begin = place;
        const auto letter = next_character(text, place);
        if (!letter || !is_printable(*letter)) continue;
        text_.insert(caret_, text.substr(begin, place - begin));
        // Tried first and taken back if it doesn't fit, so the limit is checked in one place. What
        // was written before stays, and the rest is dropped.
        if (is_too_long()) {
            text_.erase(caret_, place - begin);
            return;
        }
        caret_ += place - begin;
    }
}

bool TextField::handle(const Event& event) {
    if (event.kind == Event::Kind::text) {
        write(event.text);
        return true;
    }
    if (event.kind != Event::Kind::key_down) return false;
    switch (event.key) {
        case Key::backspace: {
            // At the start of the text both places are 0 and nothing is erased.
            const std::size_t end = std::exchange(caret_, before(caret_));
            text_.erase(caret_, end - caret_);
            return true;
        }
        case Key::del:
            text_.erase(caret_, after(caret_) - caret_);
            return true;
        case Key::left:
            caret_ = before(caret_);
            return true;
        case Key::right:
            caret_ = after(caret_);
            return true;
        case Key::home:
            caret_ = 0;
            return true;
        case Key::end:
            caret_ = text_.size();
            return true;
        default:
            return false;
    }
}

// The beginning of the text, up to a place in it, as the player sees it.
std::string TextField::shown(std::size_t bytes) const {
    if (kind_ != Kind::secret) return text_.substr(0, bytes);
    std::string stars;
    // One star for each caret stop, so the caret of a secret lines up with the stars before it.
    for (std::size_t place = 0; place < bytes; place = after(place)) stars += '*';
    return stars;
}

void TextField::draw(Canvas& canvas, const Font& font, const Rect& field, bool chosen, Tick now) const {
    canvas.fill_round(field, {6, 10, 22, 150}, 8);
    canvas.frame(field, chosen ? Rgba(28, 134, 238) : Rgba(141, 182, 205), 2, 8);

    const Rect inside = field.inset(10, 4);
    const Clip clip(canvas, inside);
    const int caret = font.width(shown(caret_));
    // Inside a width of 100, a caret at 150 shifts the text left by 53. Its bar, 2 wide, is then
    // drawn at 98 and just fits. The clip cuts off what sticks out.
    const int left = inside.x - std::max(0, caret + 3 - inside.w); // the caret stays in sight
    const int lower = kind_ == Kind::secret ? 4 : 0;               // stars sit high in their line
    const int top = inside.centre().y - font.height() / 2 + lower;
    canvas.text(font, shown(text_.size()), {left, top}, WHITE);
    // On during even half seconds of the clock, off during odd ones.
    const bool blinks_on = now.time_since_epoch() / 500ms % 2 == 0;
    if (chosen && blinks_on) canvas.fill({left + caret + 1, inside.y + 5, 2, inside.h - 10}, {170, 210, 255});
}

} // namespace qm
