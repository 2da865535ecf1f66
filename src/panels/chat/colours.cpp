#include "panels/chat/colours.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "engine/font.h"
#include "panels/chat/commands.h"
#include "ui/glass.h"

namespace qm {
namespace {

constexpr Rgb USUAL_TEXT{246, 250, 255}, USUAL_BUBBLE{74, 136, 255};
constexpr Size PANEL{220, 240};

Rgba white(int alpha) { return {255, 255, 255, alpha}; }

} // namespace

void ChatColours::close() {
    open_ = false;
    release();
}

std::optional<Rgb>& ChatColours::stored() const {
    Appearance& look = net_.roster().local()->look;
    return target_ == Control::text ? look.chat_text_color : look.chat_bubble_color;
}

void ChatColours::load() { picked_ = to_hsv(stored().value_or(target_ == Control::text ? USUAL_TEXT : USUAL_BUBBLE)); }

void ChatColours::apply(std::optional<Rgb> colour) {
    const std::string_view command = target_ == Control::text ? "/chattextcolor" : "/chatbubblecolor";
    const std::string words = colour ? fmt::format("{} {} {}", colour->r, colour->g, colour->b) : "default";
    net_.send(handle_command(fmt::format("{} {}", command, words)).packet.value());
    stored() = colour; // his own lines don't wait for the answer
}

bool ChatColours::press(const Pointer& pointer) {
    const auto control = areas_.at(pointer.at, pointer.viewport);
    if (!control) {
        close();
        return false;
    }
    switch (*control) {
        case Control::button:
            open_ = !open_;
            load();
            break;
        case Control::text:
        case Control::bubble:
            target_ = *control;
            load();
            break;
        case Control::apply:
            apply(to_rgb(picked_));
            break;
        case Control::reset:
            apply(std::nullopt);
            load();
            break;
        case Control::wheel:
        case Control::slider:
        case Control::panel:
            drag(pointer);
            break;
    }
    return true;
}

bool ChatColours::drag(const Pointer& pointer) {
    if (!open_) return false;
    const auto below = areas_.at(pointer.at, pointer.viewport);
    if (!dragged_ && (below == Control::wheel || below == Control::slider)) dragged_ = below;
    if (!dragged_) return false;
    if (below != dragged_) return true;

    const Point at = pointer.logical();
    const Rect slider = place(Control::slider);
    if (dragged_ == Control::wheel) {
        picked_ = wheel().pick(at, picked_.value).value_or(picked_);
    } else {
        picked_.value = std::clamp(double(at.x - slider.x) / (slider.w - 1), 0.0, 1.0);
    }
    return true;
}

Rect ChatColours::place(Control control) const {
    // clang-format off
    constexpr Rect WITHIN_PANEL[] = {
        {},                       // the button isn't
        {0, 0, PANEL.w, PANEL.h},
        {10, 32, 95, 22},         // text
        {115, 32, 95, 22},        // bubble
        {58, 62, 104, 104},       // wheel
        {58, 172, 104, 12},       // slider
        {54, 188, 102, 24},       // apply
        {162, 188, 50, 24},       // reset
    };
    // clang-format on
    return control == Control::button ? button_ : WITHIN_PANEL[std::size_t(control)].moved(panel_.x, panel_.y);
}

ColourWheel ChatColours::wheel() const {
    const Rect square = place(Control::wheel);
    return {square.centre(), square.w / 2 - 1};
}

void ChatColours::lay_out(const Rect& box, Size screen) {
    button_ = {box.right() - 88, box.y + 8, 76, 22};
    // The panel hangs from its button. Where the screen ends too soon it stands on the box, and the button stays in
    // reach.
    const int below = button_.bottom() + 6;
    const int top = below + PANEL.h <= screen.h ? below : box.y - PANEL.h - 2;
    panel_ = {button_.right() - PANEL.w, bound(top, 0, screen.h - PANEL.h), PANEL.w, PANEL.h};

    areas_.clear();
    if (open_) {
        using enum Control;
        for (const Control control : {panel, text, bubble, wheel, slider, apply, reset}) {
            areas_.add(place(control), control);
        }
    }
    areas_.add(button_, Control::button);
}

void ChatColours::draw_control(Canvas& canvas, Control control, Rgba fill, int outline, float radius) const {
    canvas.fill_round(place(control), fill, radius);
    canvas.frame(place(control), white(outline), 1, radius);
}

void ChatColours::draw(Canvas& canvas) const {
    draw_control(canvas, Control::button, {menu::ACCENT, open_ ? 125 : 60}, 95, 8);
    const int y = button_.centre().y - font_.height() / 2;
    canvas.text(font_, "Style", {button_.x + 10, y}, open_ ? menu::TEXT : menu::MUTED);
    canvas.text(font_, open_ ? "^" : "v", {button_.right() - 8, y}, menu::TEXT, Align::right);
    if (open_) draw_panel(canvas);
}

void ChatColours::draw_panel(Canvas& canvas) const {
    draw_control(canvas, Control::panel, {10, 16, 28, 235}, 100, 10);
    canvas.text(font_, "Chat Colors", panel_.at() + Point{10, 8}, menu::TEXT);
    for (const auto& [chip, label] : {std::pair(Control::text, "Text"), std::pair(Control::bubble, "Bubble")}) {
        draw_control(canvas, chip, {menu::ACCENT, chip == target_ ? 130 : 40}, 90, 7);
        canvas.text_in(font_, label, place(chip), chip == target_ ? menu::TEXT : menu::MUTED);
    }

    wheel().draw(canvas);
    draw_colour_marker(canvas, wheel().place_of(picked_), 5);
    const Rect slider = place(Control::slider);
    draw_brightness_bar(canvas, slider, picked_);
    canvas.frame(slider, white(130), 1, 4);
    draw_colour_marker(canvas, {slider.x + int(picked_.value * (slider.w - 1)), slider.centre().y}, 4);

    const Rect swatch{panel_.x + 10, panel_.y + 188, 36, 24};
    canvas.fill_round(swatch, to_rgb(picked_), 4);
    canvas.frame(swatch, white(140), 1, 4);
    for (const auto& [button, label] : {std::pair(Control::apply, "Apply"), std::pair(Control::reset, "Reset")}) {
        draw_control(canvas, button, {menu::ACCENT, 96}, 100, 6);
        canvas.text_in(font_, label, place(button), menu::TEXT);
    }
}

} // namespace qm
