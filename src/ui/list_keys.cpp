#include "ui/list_keys.h"

#include "ui/presses.h"

namespace qm::menu {

int step_of(const Event& event) {
    const Key key = arrow_key(pressed(event));
    return key == Key::up ? -1 : key == Key::down ? 1 : 0;
}

bool move_in_list(ListCursor& cursor, int count, const Event& event) {
    const int page = cursor.end() - cursor.first();
    int by = event.kind == Event::Kind::wheel ? -event.steps.y : step_of(event);
    if (pressed(event) == Key::page_up) by = -page;
    if (pressed(event) == Key::page_down) by = page;
    if (pressed(event) == Key::home) by = -count;
    if (pressed(event) == Key::end) by = count;
    if (by == 0) return false; // a list that was only scrolled stays where it is
    cursor.choose(cursor.chosen() + by);
    return true;
}

} // namespace qm::menu
