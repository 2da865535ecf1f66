// What the screens before the game are put together from: panels, buttons, fields. They only draw, except for the text
// field; where they stand and what a click on them means is known by the screen, which lists them in its ClickAreas.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "engine/canvas.h"
#include "engine/font.h"
#include "engine/input.h"

namespace qm {

namespace front {
inline constexpr Rgb TITLE{242, 246, 255}, LABEL{220, 228, 245}, NOTE{190, 205, 235}, HINT{174, 194, 235};
inline constexpr Rgb REFUSAL{255, 200, 190};
} // namespace front

// Dims what lies behind a panel that fills the screen.
void draw_veil(Canvas& canvas);
// Dark glass with a light edge.
void draw_dark_panel(Canvas& canvas, const Rect& panel);
// A part of such a panel.
void draw_inner_box(Canvas& canvas, const Rect& box);

// Where nothing is typed, W, A, S and D do what the arrows do, and Y and N answer a question like Enter and Escape.
Key arrow_key(Key key);
Key answer_key(Key key);

struct WidgetState {
    bool lit = false; // the pointer or the keyboard is on it
    bool enabled = true;
    bool primary = false; // what most players want
};
void draw_button(Canvas& canvas, const Font& font, const Rect& button, std::string_view label, WidgetState state);
// A small one in the corner of the screen.
void draw_chip(Canvas& canvas, const Font& font, const Rect& chip, std::string_view label, Rgb colour, bool lit);
void draw_checkbox(Canvas& canvas, const Font& font, const Rect& box, std::string_view label, bool checked, bool lit);

// One line of text that the player writes.
class TextField {
public:
    // What is secret shows only how long it is. A message may be much longer than the others.
    enum class Kind { plain, secret, message };
    explicit TextField(Kind kind, std::string text = {}) : kind_(kind), text_(std::move(text)), caret_(text_.size()) {}

    const std::string& text() const { return text_; }
    std::string_view before_caret() const { return std::string_view(text_).substr(0, caret_); }
    // At the caret, as far as there is room.
    void write(std::string_view text);
    // Takes what is typed while the field is the chosen one. Says whether the event was for it.
    bool handle(const Event& event);
    void draw(Canvas& canvas, const Font& font, const Rect& field, bool chosen, Tick now) const;

private:
    static constexpr std::size_t LONGEST = 200;          // bytes
    static constexpr std::size_t LONGEST_MESSAGE = 2000; // characters

    bool is_too_long() const;
    std::size_t before(std::size_t place) const;
    std::size_t after(std::size_t place) const;
    std::string shown(std::size_t bytes) const;

    Kind kind_;
    std::string text_;
    std::size_t caret_;
};

} // namespace qm
