#pragma once

#include <cstdint>

#include "panels/hud/quick_slots.h"
#include "play/panel.h"
#include "play/play.h"
#include "ui/click_areas.h"

namespace qm {

// What is always at hand along the lower edge: three things to use, three spells, MENU, and how the character is.
class BottomBar final : public Panel {
public:
    explicit BottomBar(Play& play) : Panel(play, "HUD") {}

    void use_quick_item(int slot);
    void arm_quick_spell(int slot, Play::AimBy by);
    void hide(bool hidden) { hidden_ = hidden; }

    Grip grip() const override { return hidden_ ? Grip::closed : Grip::fixture; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    struct Button {
        Action action;
        int slot = 0;
    };
    struct Slot;

    Rect bar() const;
    Rect condition() const;
    std::vector<Slot> slots();
    void draw_slots(Canvas& canvas, const Pointer& pointer);
    void draw_menu_button(Canvas& canvas, const Pointer& pointer);
    void draw_condition(Canvas& canvas) const;
    void draw_experience(Canvas& canvas) const;

    bool hidden_ = false;
    QuickShelf shelf_;
    ClickAreas<Button> buttons_;
};

} // namespace qm
