#pragma once

#include "play/panel.h"

namespace qm {

// The table of keys that greets a new character, once.
class FirstRunSheet final : public Panel {
public:
    explicit FirstRunSheet(Play& play) : Panel(play, "CONTROLS") {}

    Grip grip() const override;
    bool handle(const Event& event, const Pointer& pointer) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;
};

} // namespace qm
