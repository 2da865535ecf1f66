#pragma once

#include "panels/menu/view.h"

namespace qm {

// The last question before the player leaves the game.
class LogoutView final : public MenuView {
public:
    using MenuView::MenuView;

    bool handle(const Event& event, const Pointer& pointer) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;
};

} // namespace qm
