#pragma once

#include <string>

#include "ui/click_areas.h"
#include "ui/pointer.h"
#include "ui/text_field.h"

namespace qm {

// The bar at the foot of the chat's box in which the player writes, with the button and the picker for emoji.
class InputLine {
public:
    explicit InputLine(const Font& font) : font_(font) {}

    static Rect bar(const Rect& box) { return {box.x + 10, box.bottom() - 42, box.w - 20, 34}; }

    bool typing() const { return typing_; }
    void start() { typing_ = true; }
    // What was written stays for the next time.
    void stop() { typing_ = picker_open_ = false; }
    // Stops, and gives what was written.
    std::string take();
    const std::string& text() const { return field_.text(); }
    bool write(Event event);

    // A press anywhere on the screen: says whether it was on the bar, the button or the picker. One beside the picker
    // closes it.
    bool press(const Pointer& pointer);
    bool picker_covers(const Pointer& pointer) const { return picker_open_ && pointer.on(picker_); }
    void close_picker() { picker_open_ = false; }

    // The bar and the button can be pressed while the box is hidden, so their places are told apart from drawing.
    void lay_out(const Rect& box, Size screen);
    void draw(Canvas& canvas, Tick now) const;
    // The picker lies over all the rest of the box.
    void draw_picker(Canvas& canvas, const Pointer& pointer) const;

private:
    struct Target {
        enum class Kind { bar, button, picker, emoji } kind;
        std::size_t emoji = 0;
    };
    int cell_side() const;
    Rect cell(std::size_t index) const;
    void draw_text(Canvas& canvas, Tick now) const;
    void draw_button(Canvas& canvas) const;

    const Font& font_;
    TextField field_{TextField::Kind::message};
    bool typing_ = false, picker_open_ = false;
    Rect bar_, button_, picker_;
    int cell_width_ = 0;
    ClickAreas<Target> areas_;
};

} // namespace qm
