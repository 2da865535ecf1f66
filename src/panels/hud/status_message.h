#pragma once

#include <string>
#include <vector>

#include "play/panel.h"

namespace qm {

// Shows what `Play::show_party_message` was told last, for five seconds, at the top of the screen.
class StatusMessage final : public Panel {
public:
    explicit StatusMessage(Play& play) : Panel(play, "STATUS") {}

    Grip grip() const override { return Grip::fixture; }
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    Rect box() const;

    std::vector<std::string> lines_;
};

} // namespace qm
