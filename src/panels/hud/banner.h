#pragma once

#include <string>
#include <vector>

#include "play/panel.h"

namespace qm {

// What the server announces to everybody, for some seconds at the top of the screen.
class Banner final : public Panel {
public:
    explicit Banner(Play& play) : Panel(play, "ANNOUNCE") {}

    Grip grip() const override { return lines_.empty() ? Grip::closed : Grip::fixture; }
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    Rect box() const;

    std::vector<std::string> lines_;
    Rgb colour_;
    Tick until_;
};

} // namespace qm
