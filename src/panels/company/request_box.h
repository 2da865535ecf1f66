#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "play/panel.h"
#include "ui/click_areas.h"

namespace qm {

// The small box at the top in which another player asks for something, with "Accept" and "Decline". Y accepts, and so
// do Space and Enter where they have nothing else to do, which client/play_screen.cpp decides; N, Escape and Backspace
// decline. The round buttons and Back of a phone pass it by. The player walks on meanwhile, however many ask; a panel
// that has the keys to itself comes first. What he is asked is known to the panels that derive from it.
class RequestBox : public Panel {
public:
    using Panel::Panel;

    Grip grip() const final;
    bool handle(const Event& event, const Pointer& pointer) final;
    void draw(Canvas& canvas, const Pointer& pointer) final;

protected:
    // Tells him, and takes his question away.
    virtual void answer(bool accepted) = 0;
    // To be called in each frame in which the box is there, so that lists can keep clear of it. The `hint` stands
    // between the question and the buttons.
    void lay_out(std::string_view question, std::string_view hint = {});

private:
    void decide(bool accepted);

    Rect panel_;
    std::string question_;
    std::vector<std::string> hint_;
    ClickAreas<bool> answers_;
};

} // namespace qm
