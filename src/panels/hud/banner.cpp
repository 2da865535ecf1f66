/*
 * Shows a server announcement as wrapped lines in a rounded frame and fades it out. update() takes
 * the text from the network client, sets the time when it ends and reports the lower edge to the
 * layout. Empty `lines_` mean that there is no banner. box() is computed from the present state
 * for both layout and drawing, so the frame moves when a fight begins.
 */
#include "panels/hud/banner.h"

#include "base/log.h"
#include "net/network_client.h"
#include "play/play.h"

namespace qm {
namespace {

constexpr Point MARGIN{12, 8};
constexpr int TOP = 10, TOP_IN_FIGHTS = 130; // there the first lines belong to what is done
constexpr std::chrono::duration<double> FADING = 500ms;

} // namespace

void Banner::update(Tick now) {
    // Taking it out of the panels' state applies each announcement once. A newer one replaces what
    // is still showing.
    if (const auto told = std::exchange(play_.net.panels().announcement, std::nullopt)) {
        const int widest = std::min(play_.layout.screen.w * 3 / 4, play_.layout.widest_notice());
        lines_ = wrap_words(play_.type.menu, told->text, std::max(120, widest));
        colour_ = told->color;
        until_ = now + told->lasts;
        log_line("[ANNOUNCE][APPLY] '{}' color=({}, {}, {}) for {}ms (until {})", told->text, colour_.r, colour_.g,
                 colour_.b, told->lasts.count(), until_.time_since_epoch() / 1ms);
    }
    if (now >= until_) lines_.clear();
    // Zero tells the layout that nothing is there.
    play_.layout.banner_bottom = lines_.empty() ? 0 : box().bottom();
}

Rect Banner::box() const {
    const Font& font = play_.type.menu;
    int widest = 0;
    for (const std::string& line : lines_) widest = std::max(widest, font.width(line));
    const int width = widest + 2 * MARGIN.x, height = static_cast<int>(lines_.size()) * font.line_step() + 2 * MARGIN.y;
    if (play_.net.in_fight()) return {(play_.layout.screen.w - width) / 2, TOP_IN_FIGHTS, width, height};
    return {play_.layout.left_of_notice(width), TOP, width, height};
}

void Banner::draw(Canvas& canvas, const Pointer&) {
    // Stays at 1 until the last 500 ms; with 250 ms left it is 0.5, and an alpha of 165 becomes
    // 82.
    const double fade = std::clamp((until_ - play_.now()) / FADING, 0.0, 1.0);
    const auto faded = [fade](int alpha) { return static_cast<int>(alpha * fade); };
    const Rect frame = box();
    canvas.fill_round(frame, {12, 16, 24, faded(165)}, 8);
    // The border doesn't fade below 80, so the frame stays visible until the banner goes.
    canvas.frame(frame, {185, 205, 225, std::max(80, faded(180))}, 1, 8);

    const Font& font = play_.type.menu;
    Point at{frame.centre().x, frame.y + MARGIN.y};
    for (const std::string& line : lines_) {
        canvas.text(font, line, at + Point{1, 1}, {0, 0, 0, faded(255)}, Align::centre);
        canvas.text(font, line, at, Rgba(colour_, faded(255)), Align::centre);
        at.y += font.line_step();
    }
}

} // namespace qm
