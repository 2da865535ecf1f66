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

void StatusMessage::update(Tick) {
    if (auto told = std::exchange(play_.net.panels().status_message, std::nullopt)) {
        play_.show_party_message(*std::move(told));
    }
}

void StatusMessage::draw(Canvas& canvas, const Pointer&) {
    const auto& [text, since] = play_.status();
    if (text.empty() || play_.now() - since >= SHOWN) return;

    const Font& font = play_.type.menu_small;
    const Size screen = canvas.size();
    const std::vector<std::string> lines = wrap_words(font, text, std::min(720, screen.w - 40));
    int widest = 0;
    for (const std::string& line : lines) widest = std::max(widest, font.width(line));
    const int step = font.height() + LINE_GAP;
    const Size size{widest + 2 * MARGIN_X, static_cast<int>(lines.size()) * step - LINE_GAP + 2 * MARGIN_Y};
    const int top = std::max(14, play_.layout.banner_bottom + 6);
    const Rect box{(screen.w - size.w) / 2, bound(top, 8, screen.h - size.h - 8), size.w, size.h};

    draw_glass_panel(canvas, box);
    draw_panel_veil(canvas, box, 3, 10, {8, 12, 22, 60});
    Point at{box.centre().x, box.y + MARGIN_Y};
    for (const std::string& line : lines) {
        canvas.outlined_text(font, line, at, menu::TEXT, Align::centre);
        at.y += step;
    }
}

} // namespace qm
