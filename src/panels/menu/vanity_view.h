#pragma once

#include "panels/menu/gear_grid.h"
#include "panels/menu/view.h"

namespace qm {

// What the player wears only for show.
class VanityView final : public MenuView {
public:
    VanityView(Play& play, MenuHost& host);

    bool handle(const Event& event, const Pointer& pointer) override { return grid_.handle(event, pointer); }
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    GearGrid grid_;
};

} // namespace qm
