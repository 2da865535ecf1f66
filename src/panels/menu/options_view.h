#pragma once

#include <vector>

#include "panels/menu/view.h"
#include "ui/list_cursor.h"

namespace qm {

// The options as a list: volumes, switches, and the way to the tint's picker. `Options` does all that follows from a
// change.
class OptionsView final : public MenuView {
public:
    using MenuView::MenuView;

    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, const Rect& room) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    bool change(const std::string& name, const Event& event);

    std::vector<std::string> names_; // of those that are listed
    ListCursor cursor_;
};

} // namespace qm
