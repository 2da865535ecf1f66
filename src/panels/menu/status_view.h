#pragma once

#include "panels/menu/gear_grid.h"
#include "panels/menu/view.h"

namespace qm {

// The character's sheet: who he is, his stats and statuses, and the gear that counts. It grows with his statuses, which
// share lines when the screen has no more.
class StatusView final : public MenuView {
public:
    StatusView(Play& play, MenuHost& host);

    bool handle(const Event& event, const Pointer& pointer) override { return grid_.handle(event, pointer); }
    int wanted_height(const Rect& room) const override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    // The height of all but the lines of the statuses.
    int fixed_height(int width) const;

    GearGrid grid_;
};

} // namespace qm
