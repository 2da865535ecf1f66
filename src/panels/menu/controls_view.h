#pragma once

#include "panels/menu/controller_panel.h"
#include "panels/menu/view.h"
#include "ui/click_areas.h"

namespace qm {

// Which key and which button does what, on a tab each.
class ControlsView final : public MenuView {
public:
    using MenuView::MenuView;

    bool handle(const Event& event, const Pointer& pointer) override;
    int wanted_height(const Rect& room) const override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    enum class Tab { general, controller };

    // Returns the y below the tabs.
    int draw_tabs(Canvas& canvas, Point at);

    Tab tab_ = Tab::controller;
    ClickAreas<Tab> tabs_;
    ControllerPanel controller_{play_};
};

} // namespace qm
