#include "panels/chat/toasts.h"

#include "base/log.h"
#include "base/numbers.h"
#include "panels/chat/measures.h"
#include "ui/first_lines.h"
#include "ui/glass.h"

namespace qm {
namespace {

constexpr auto LIFETIME = 6s;
constexpr int MOST_LINES = 7, MARGIN = 6;

int width_in(const Rect& box) { return std::max(20, box.w - 2 * MARGIN); }

} // namespace

void Toasts::push(const ChatMessage& message, const Rect& box, Tick now) {
    toasts_.push_back({message.sender + ": " + message.text, now + LIFETIME});
    if (std::ssize(toasts_) > MOST_LINES) toasts_.pop_front();
    std::size_t added = 0, total = 0;
    for (const Toast& toast : toasts_) {
        added = wrap_words(font_, toast.text, width_in(box)).size();
        total += added;
    }
    log_line("[CHAT][TOAST] +{} lines; total={}", added, total);
}

void Toasts::update(Tick now) {
    while (!toasts_.empty() && toasts_.front().until <= now) toasts_.pop_front();
}

void Toasts::draw(Canvas& canvas, const Rect& box, int ceiling, int floor) const {
    const int step = chat_line_height(font_);
    const auto room = std::size_t(bound((floor - ceiling) / step, 1, MOST_LINES));
    std::vector<std::string> lines;
    for (auto toast = toasts_.rbegin(); toast != toasts_.rend() && lines.size() < room; ++toast) {
        const auto older = first_lines(font_, toast->text, width_in(box), room - lines.size());
        lines.insert(lines.begin(), older.begin(), older.end());
    }
    Point at{box.x + MARGIN, std::min(box.y + MARGIN, floor - int(lines.size()) * step)};
    for (const std::string& line : lines) {
        canvas.fill(Rect(at.x, at.y, font_.width(line), font_.height()).inset(-4, -1), {0, 0, 0, 80});
        canvas.outlined_text(font_, line, at, menu::TEXT, Align::left, 1);
        at.y += step;
    }
}

} // namespace qm
