/*
 * Turns battle events into outlined pictures that float upwards and fade out. A popup's text is
 * made first, and its colour and size are then read from that text. Adding does the costly work
 * once, updating works out place and opacity from the age, and drawing only copies the pictures.
 * The list is in order of arrival, on which both the stacking of simultaneous popups and the limit
 * on their number rely.
 */
#include "battle_view/popups.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "engine/font.h"
#include "engine/image_edit.h"
#include "engine/software/software_canvas.h"

namespace qm::battle_view {
namespace {

constexpr Rgb HARM{255, 0, 0}, HEALING{0, 168, 107}, MANA{30, 144, 255};
constexpr std::size_t LONGEST_WORD = 60, MOST_POPUPS = 64;

struct Motion {
    std::chrono::milliseconds lifetime;
    int speed, lift;
};
// How popups rise, by Popup::Kind: damage, mana, word.
constexpr Motion MOTIONS[] = {{1200ms, 74, 10}, {1050ms, 60, 10}, {1000ms, 60, 0}};

std::string text_of(const Popup& popup) {
    if (popup.kind == Popup::Kind::damage) return fmt::to_string(popup.amount);
    if (popup.kind == Popup::Kind::mana) return fmt::format("MP{:+}", popup.amount);
    return std::string(first_characters(popup.word, LONGEST_WORD));
}

void log_popup(const Popup& popup, Point at) {
    switch (popup.kind) {
        case Popup::Kind::damage:
            return log_line("[POPUP] target={} amt={} pos=({},{})", popup.over_id, popup.amount, at.x, at.y);
        case Popup::Kind::mana:
            return log_line("[POPUP][MP] target={} delta={} pos=({},{}) label='{}'", popup.over_id, popup.amount, at.x,
                            at.y, text_of(popup));
        case Popup::Kind::word:
            return log_line("[POPUP] {} ← {}", popup.over_id, text_of(popup));
    }
}

// The whole text must be a number: "12 HP", an empty text, a leading plus and a value beyond 64
// bits all give nothing.
std::optional<std::int64_t> whole_number(std::string_view text) {
    std::int64_t number = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
    return fault == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

Image picture_of(const PopupStyle& style, const Font& font) {
    const Image plain = font.picture(style.text);
    const auto enlarged = [&](int length) { return int(round_even(length * style.scale)); };
    const Image letters = scaled(plain, {enlarged(plain.width()), enlarged(plain.height())});
    // The outline grows with the letters: a scale of 1.3 gives 2 pixels, one of 1.85 gives 3.
    // Black copies go to the eight places around the middle, and the coloured letters must come
    // last to lie on top.
    const int edge = int(round_even(1 + style.scale));
    SoftwareCanvas canvas({letters.width() + 2 * edge, letters.height() + 2 * edge});
    for (const int y : {0, edge, 2 * edge}) {
        for (const int x : {0, edge, 2 * edge}) {
            if (x != edge || y != edge) canvas.draw(letters, Point{x, y}, {.tint = BLACK.rgb()});
        }
    }
    canvas.draw(letters, Point{edge, edge}, {.tint = style.colour});
    return canvas.take();
}

} // namespace

PopupStyle style_of(const Popup& popup) {
    const std::string text = text_of(popup), words = lower(text);
    const std::optional<std::int64_t> number = whole_number(trim(text));
    PopupStyle style{text, HARM, 1.3};
    if (contains(words, "mp")) {
        style = {text, MANA, 1.4};
    } else if (number && *number < 0) {
        // Healing arrives as negative damage, and its colour replaces the sign: "-25" is shown as
        // a green "25".
        style = {std::string(trim(text).substr(1)), HEALING, 1.5};
    } else if (number) {
        // Grows with the number up to a limit: 350 gives 2.35, and from 630 on it stays at 2.75.
        style.scale = 1.85 + std::min(0.9, double(*number) / 700);
    }
    if (words == "barrier") style.colour = HEALING;
    if (contains(words, "critical")) style.scale = std::max(style.scale, 1.7);
    return style;
}

void Popups::add(const Popup& popup, Point centre, const Font& font, Tick now) {
    // The kind is used as an index, so MOTIONS must keep the order of the enum.
    const Motion& motion = MOTIONS[std::size_t(popup.kind)];
    PopupStyle style = style_of(popup);
    Image picture = picture_of(style, font);
    Point start{centre.x, centre.y - motion.lift};
    // A blow's number and its "BLOCK" come at once, and neither could be read on top of the other.
    for (const Rising& other : rising_) {
        if (other.over_id != popup.over_id || other.began != now) continue;
        // Puts the new picture under the other with 4 pixels of overlap: heights of 20 and 30 set
        // the middles 21 apart. The last match counts, so a third popup goes below the second.
        start.y = other.start.y + (other.picture.height() + picture.height()) / 2 - 4;
    }
    log_popup(popup, start);
    if (rising_.size() >= MOST_POPUPS) rising_.erase(rising_.begin());
    rising_.push_back(
        {popup.over_id, std::move(style.text), std::move(picture), start, now, motion.lifetime, motion.speed, start});
}

void Popups::update(Tick now) {
    // Removing the expired first keeps the age below the lifetime, so the opacity further down
    // can't fall under 0.
    std::erase_if(rising_, [now](const Rising& popup) { return now - popup.began >= popup.lifetime; });
    for (Rising& popup : rising_) {
        const auto age = std::max(now - popup.began, Tick::duration());
        popup.middle = popup.start - Point{0, int(popup.speed * age / 1s)};
        popup.alpha = std::uint8_t(255 - 255 * age / popup.lifetime);
    }
}

void Popups::draw(Canvas& canvas) const {
    for (const Rising& popup : rising_) {
        canvas.draw(popup.picture, centred(popup.picture.size(), popup.middle), {.alpha = popup.alpha});
    }
}

} // namespace qm::battle_view
