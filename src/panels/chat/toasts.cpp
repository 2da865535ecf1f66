#include "panels/chat/toasts.h"

#include <ranges>

#include "base/log.h"
#include "panels/chat/measures.h"
#include "ui/glass.h"

namespace qm {
namespace {

constexpr auto LIFETIME = 6s;
constexpr std::size_t MOST_LINES = 7;
constexpr int MARGIN = 6;

} // namespace

void Toasts::push(const ChatMessage& message, const Rect& box, Tick now) {
    auto lines = wrap_words(font_, message.sender + ": " + message.text, std::max(20, box.w - 2 * MARGIN));
    for (std::string& line : lines) {
        lines_.push_back({std::move(line), now + LIFETIME});
        if (lines_.size() > MOST_LINES) lines_.pop_front();
    }
    log_line("[CHAT][TOAST] +{} lines; total={}", lines.size(), lines_.size());
}

void Toasts::update(Tick now) {
    while (!lines_.empty() && lines_.front().until <= now) lines_.pop_front();
}

void Toasts::draw(Canvas& canvas, const Rect& box, int ceiling, int floor) const {
    const int step = chat_line_height(font_);
    const int shown = std::min(int(lines_.size()), std::max(1, (floor - ceiling) / step));
    Point at{box.x + MARGIN, std::min(box.y + MARGIN, floor - shown * step)};
    for (const Line& line : std::ranges::subrange(lines_.end() - shown, lines_.end())) {
        canvas.fill(Rect(at.x, at.y, font_.width(line.text), font_.height()).inset(-4, -1), {0, 0, 0, 80});
        canvas.outlined_text(font_, line.text, at, menu::TEXT, Align::left, 1);
        at.y += step;
    }
}

} // namespace qm
