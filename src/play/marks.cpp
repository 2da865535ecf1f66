#include "play/marks.h"

#include "play/play.h"
#include "ui/glass.h"

namespace qm::menu {

void draw_hand(Canvas& canvas, Play& play, const Font& font, Point tip) {
    const Image& hand = play.icons.cursor(font);
    canvas.draw(hand, tip - Point{hand.width(), hand.height() / 2});
}

void mark_chosen(Canvas& canvas, Play& play, const Font& font, const Rect& pill, Point tip) {
    draw_pill(canvas, pill);
    draw_hand(canvas, play, font, tip);
}

} // namespace qm::menu
