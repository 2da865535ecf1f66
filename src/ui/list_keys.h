// How the keys move through the lists of menus and shops.
#pragma once

#include "engine/input.h"
#include "ui/list_cursor.h"

namespace qm::menu {

// -1 for Up and W, 1 for Down and S, also when they are held; else 0.
int step_of(const Event& event);
// The keys of `step_of`, Page Up and Page Down, Home, End and the wheel move the choice, which stops at both ends. Says
// whether the event was one of them.
bool move_in_list(ListCursor& cursor, int count, const Event& event);

} // namespace qm::menu
