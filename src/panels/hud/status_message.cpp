/*
 * Wraps the latest message into lines in each update, tells the layout where their box ends, and
 * draws that same box, so an update has to come before the drawing.
 */
#include "panels/hud/status_message.h"

#include "base/numbers.h"
#include "net/network_client.h"
#include "play/play.h"
#include "ui/glass.h"

namespace qm {
namespace {

constexpr auto SHOWN = 5s;
constexpr int MARGIN_X = 16, MARGIN_Y = 12, LINE_GAP = 4;

} // namespace

void StatusMessage::update(Tick now) {
    // Taken out as it is read, or the same message would be told again in each update.
    if (auto told = std::exchange(play_.net.panels().status_message, std::nullopt)) {
        play_.show_party_message(*std::move(told));
    }
    const auto& [text, since] = play_.status();
    lines_.clear();
    if (!text.empty() && now - since < SHOWN) {
        lines_ = wrap_words(play_.type.menu_small, text, std::min(720, play_.layout.widest_notice()));
    }
    play_.layout.status_bottom = lines_.empty() ? 0 : box().bottom();
}

Rect StatusMessage::box() const {
    const Font& font = play_.type.menu_small;
    const Size screen = play_.layout.screen;
    int widest = 0;
    for (const std::string& line : lines_) widest = std::max(widest, font.width(line));
    // The gap belongs between lines, not after the last: 2 lines in a font 14 high give 2 * 18 - 4
    // + 24 = 56. Both callers make sure that there is a line.
    const int height = static_cast<int>(lines_.size()) * (font.height() + LINE_GAP) - LINE_GAP + 2 * MARGIN_Y;
    const int width = widest + 2 * MARGIN_X, top = std::max(14, play_.layout.banner_bottom + 6);
    return {play_.layout.left_of_notice(width), bound(top, 8, screen.h - height - 8), width, height};
}

void StatusMessage::draw(Canvas& canvas, const Pointer&) {
    if (lines_.empty()) return;
    const Font& font = play_.type.menu_small;
    const Rect glass = box();
    draw_glass_panel(canvas, glass);
    draw_panel_veil(canvas, glass, 3, 10, {8, 12, 22, 60});
    Point at{glass.centre().x, glass.y + MARGIN_Y};
    for (const std::string& line : lines_) {
        canvas.outlined_text(font, line, at, menu::TEXT, Align::centre);
        at.y += font.height() + LINE_GAP;
    }
}

} // namespace qm
