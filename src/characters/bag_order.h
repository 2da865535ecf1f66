#pragma once

#include "characters/player.h"

namespace qm {

// Gear in the order of its slots, then what is used up, materials and the rest; among equals by name.
void sort_inventory_by_slot(Inventory& inventory);

} // namespace qm
