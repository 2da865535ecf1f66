// The look of a fight's panels: rounded, lit from above, and ever more transparent towards the lower edge. Each is put
// together once for its size.
#pragma once

#include "engine/canvas.h"

namespace qm::battle_view {

enum class PanelStyle { ribbon, rail, commands, hint };

void draw_soft_panel(Canvas& canvas, const Rect& panel, PanelStyle style);
// What lies behind the chosen entry.
void draw_choice_highlight(Canvas& canvas, const Rect& bar);

} // namespace qm::battle_view
