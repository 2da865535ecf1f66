#pragma once

#include "play/panel.h"

namespace qm {

// Tells a newcomer what he has to know at the moment when he needs it. Each thing is said once after a login, at the
// top of the screen.
class Advice final : public Panel {
public:
    explicit Advice(Play& play) : Panel(play, "ADVICE") {}

    Grip grip() const override { return Grip::closed; } // it has no picture of its own
    void update(Tick now) override;

private:
    bool has_told_of_doors_ = false, has_told_of_skills_ = false;
};

} // namespace qm
