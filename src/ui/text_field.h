#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "engine/canvas.h"
#include "engine/font.h"
#include "engine/input.h"

namespace qm {

// One line of text that the player writes.
class TextField {
public:
    // What is secret shows only how long it is. A message may be much longer than the others.
    enum class Kind { plain, secret, message };
    explicit TextField(Kind kind, std::string text = {}) : kind_(kind), text_(std::move(text)), caret_(text_.size()) {}

    const std::string& text() const { return text_; }
    std::string_view before_caret() const { return std::string_view(text_).substr(0, caret_); }
    // Writes at the caret, as far as there is room.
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
