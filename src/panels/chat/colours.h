#pragma once

#include <optional>

#include "net/network_client.h"
#include "ui/click_areas.h"
#include "ui/colour_wheel.h"
#include "ui/pointer.h"

namespace qm {

// The "Style" button in the head of the chat's box and the panel that it opens, where the player chooses the colours of
// his own text and bubbles. The server keeps them and tells everybody.
class ChatColours {
public:
    ChatColours(NetworkClient& net, const Font& font) : net_(net), font_(font) {}

    bool is_open() const { return open_; }
    void close();

    // A press anywhere on the screen: says whether it was on the button or the panel. One beside the panel closes it.
    bool press(const Pointer& pointer);
    // A move with the button still held. Says whether it drags a colour on the wheel or the slider.
    bool drag(const Pointer& pointer);
    void release() { dragged_.reset(); }

    void lay_out(const Rect& box, Size screen);
    void draw(Canvas& canvas) const;

private:
    enum class Control { button, panel, text, bubble, wheel, slider, apply, reset };

    Rect place(Control control) const;
    ColourWheel wheel() const;
    std::optional<Rgb>& stored() const;
    void load();
    void apply(std::optional<Rgb> colour);
    void draw_control(Canvas& canvas, Control control, Rgba fill, int outline, float radius) const;
    void draw_panel(Canvas& canvas) const;

    NetworkClient& net_;
    const Font& font_;
    bool open_ = false;
    Control target_ = Control::text; // or the bubble
    Hsv picked_;
    std::optional<Control> dragged_;
    Rect button_, panel_;
    ClickAreas<Control> areas_;
};

} // namespace qm
