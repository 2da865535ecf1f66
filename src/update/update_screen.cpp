/*
 * Shows how the update stands and tells the waiting script when a frame has passed. The `show_`
 * methods each replace the whole picture, so dots, bar and offer of the one before vanish by
 * themselves. `update` counts down the time in which a discreet screen stays unseen and then wakes
 * the script through `frames_`; `draw` paints whatever picture is set.
 */
#include "update/update_screen.h"

#include <fmt/format.h>

#include <algorithm>

#include "ui/presses.h"

namespace qm {
namespace {

constexpr auto DISCREET_FOR = 200ms;
constexpr auto LONGEST_COUNTED_FRAME = 50ms; // one in which the town is loaded says nothing about the server
constexpr auto TIME_OF_A_DOT = 50ms;
constexpr Rgb LETTERS{220, 230, 255};
constexpr int TITLE_TOP = 26;

// Decimal megabytes: 12,345,678 bytes give "12.3 MB".
std::string megabytes(std::int64_t bytes) { return fmt::format("{:.1f} MB", static_cast<double>(bytes) / 1e6); }

} // namespace

UpdateScreen::UpdateScreen(ClientContext& context, bool discreet)
    : context_(context), frames_(context.io), unseen_for_(discreet ? DISCREET_FOR : 0ms) {}

void UpdateScreen::show_connecting(const std::string& server) {
    picture_ = {.title = "Checking for updates", .lines = {server}, .dots = true};
}

void UpdateScreen::show_asking(const std::string& server) { picture_ = {"Checking version...", {server}}; }

void UpdateScreen::show_offer(const std::string& local, const std::string& remote) {
    // An offer needs an answer, so it is shown at once, even if the discreet time isn't over.
    unseen_for_ = {};
    picture_ = {.title = fmt::format("Update: {} -> {}", local, remote),
                .lines = {"There is a new version.", "Click anywhere (press ENTER or SPACE) to confirm and update."},
                .offers = true};
}

void UpdateScreen::show_download(std::int64_t received, std::int64_t total) {
    picture_ = {"Downloading update...",
                {megabytes(received) + " / " + (total > 0 ? megabytes(total) : "unknown size")}};
    // Without a total there is no fraction, and so no bar. 3,000,000 of 12,000,000 bytes give
    // 0.25.
    if (total > 0) picture_.fraction = std::min(1.0, static_cast<double>(received) / static_cast<double>(total));
}

void UpdateScreen::handle(const Event& event, const Pointer&) {
    // Input counts only while the offer is the picture, so a click during the check confirms
    // nothing.
    if (picture_.offers && (event.kind == Event::Kind::mouse_down || confirms(newly_pressed(event)))) confirmed_ = true;
}

void UpdateScreen::update(Tick now, Size) {
    // The first call has no earlier time and subtracts 0. A frame of 300 ms counts as 50, so 200
    // ms need at least four counted frames. Later the value falls below zero, which `draw` treats
    // like zero.
    unseen_for_ -= std::min<Tick::duration>(now - now_.value_or(now), LONGEST_COUNTED_FRAME);
    now_ = now;
    frames_.put({});
}

void UpdateScreen::draw(Canvas& canvas, const Pointer&) {
    if (unseen_for_ > 0ms) return;
    canvas.clear({10, 12, 18});
    // Three quarters of the canvas, up to 760: a width of 1000 gives 750, one of 1200 gives 760.
    // The bar needs 40 more in height.
    const Size size{std::min(canvas.size().w * 3 / 4, 760), picture_.fraction ? 260 : 220};
    const Rect panel = centred(size, canvas.area().centre());
    canvas.fill_round(panel.inset(-8), {0, 0, 0, 110}, 16);
    canvas.fill_round(panel, {12, 20, 40, 185}, 12);
    canvas.frame(panel, {255, 255, 255, 110}, 2, 12);

    draw_title(canvas, panel);
    int y = panel.y + TITLE_TOP + 54;
    for (const std::string& line : picture_.lines) {
        canvas.outlined_text(context_.fonts.get(22), line, {panel.centre().x, y}, LETTERS, Align::centre, 1);
        y += 34;
    }
    if (picture_.fraction) draw_bar(canvas, panel);
}

void UpdateScreen::draw_title(Canvas& canvas, const Rect& panel) const {
    const Font& font = context_.fonts.get(32, "fonts/joystix_monospace.ttf");
    const std::string title = ellipsize(font, picture_.title, panel.w - 16);
    // The dots that come and go don't shake it.
    const int width = font.width(picture_.dots ? title + "..." : title);
    // Whole steps of 50 ms, modulo 4: at 170 ms there are three dots, at 200 ms none again.
    const auto dots = picture_.dots ? now_.value_or(Tick{}).time_since_epoch() / TIME_OF_A_DOT % 4 : 0;
    canvas.outlined_text(font, title + std::string(static_cast<std::size_t>(dots), '.'),
                         {panel.centre().x - width / 2, panel.y + TITLE_TOP}, LETTERS, Align::left, 1);
}

// Reads `picture_.fraction` without a check, so call it only when there is one, as `draw` does.
void UpdateScreen::draw_bar(Canvas& canvas, const Rect& panel) const {
    const int width = panel.w * 7 / 10;
    const Rect bar{panel.centre().x - width / 2, panel.bottom() - 56, width, 16};
    canvas.fill_round(bar, {40, 50, 70}, 8);
    // In a panel 760 wide the bar has 532, and 0.25 fills 133 of it. The percentage is cut, not
    // rounded, so 99.9 shows as 99%.
    canvas.fill_round({bar.x, bar.y, static_cast<int>(width * *picture_.fraction), bar.h}, {120, 180, 255}, 8);
    canvas.outlined_text(context_.type.small, fmt::format("{}%", static_cast<int>(*picture_.fraction * 100)),
                         {bar.right() + 10, bar.y - 1}, {200, 210, 230}, Align::left, 1);
}

} // namespace qm
