/*
 * Only a newly pressed confirm key is used here: it plays the confirming sound and then calls the
 * menu's `log_out`. Every other event is returned as unused, which leaves it to the menu.
 */
#include "panels/menu/logout_view.h"

#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {

bool LogoutView::handle(const Event& event, const Pointer&) {
    if (!confirms(newly_pressed(event))) return false;
    play_.sound("menu_confirm");
    menu_.log_out();
    return true;
}

void LogoutView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Font& font = play_.type.menu;
    menu::write(canvas, font, "Logout", room.at(), menu::HEADING);
    menu::write(canvas, font, "Press ENTER to confirm logout.", {room.x, room.y + 30}, menu::PLAIN);
    menu::write(canvas, font, "Press ESC to cancel and go back.", {room.x, room.y + 55}, {200, 200, 200});
}

} // namespace qm
