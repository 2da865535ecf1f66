#pragma once

#include "panels/menu/view.h"
#include "ui/list_cursor.h"

namespace qm {

// The character's spells. One that helps outside a fight can be taken from here to the map, or to the party's view.
class MagicView final : public MenuView {
public:
    using MenuView::MenuView;

    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, const Rect& room) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    int count() const;
    void cast();

    ListCursor cursor_;
};

} // namespace qm
