#pragma once

#include <string>
#include <vector>

#include "play/panel.h"
#include "ui/click_areas.h"

namespace qm {

// Chooses whom the spell of `Play::aim` is for, among the caster and those of his party who are on the screen: by a
// click on him, or with Left, Right and Space.
class Aiming final : public Panel {
public:
    explicit Aiming(Play& play) : Panel(play, "SPELL") {}

    Grip grip() const override;
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    bool by_keys() const;
    // The ids of those whom the spell can be for, the caster's first.
    std::vector<std::string> targets() const;
    void choose_next(int step);

    std::string chosen_; // by the keys
    ClickAreas<std::string> figures_;
};

} // namespace qm
