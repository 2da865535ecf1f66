#pragma once

#include "panels/menu/skills/star_chart.h"

namespace qm {

// Gives the tags and labels their places in a chart whose stars have theirs. None covers a star or another name: the
// selected star chooses first, then the branches, then the other stars, and who finds no room is left out.
void write_names(StarChart& chart, const Constellation& sky, const Font& font);

} // namespace qm
