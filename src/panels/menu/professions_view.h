#pragma once

#include "panels/menu/view.h"

namespace qm {

// How far the character has come in each of the seven professions.
class ProfessionsView final : public MenuView {
public:
    using MenuView::MenuView;

    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;
};

} // namespace qm
