#include "client/chat_lines.h"

#include "base/text.h"

namespace qm {
namespace {

constexpr std::size_t MOST_LINES = 6;
constexpr auto SHOWN = 12s;
constexpr int WIDTH = 400, MARGIN = 10;

} // namespace

void ChatLines::update(Tick now) {
    for (const ChatLine& said : context_.net.panels().chat.take()) {
        for (std::string& line :
             wrap_words(context_.type.chat, escape_control(said.sender + ": " + said.text), WIDTH)) {
            lines_.push_back({std::move(line), now});
            if (lines_.size() > MOST_LINES) lines_.pop_front();
        }
    }
    while (!lines_.empty() && now - lines_.front().heard > SHOWN) lines_.pop_front();
}

void ChatLines::draw(Canvas& canvas) const {
    const Font& font = context_.type.chat;
    int y = canvas.size().h - MARGIN - static_cast<int>(lines_.size()) * font.line_step();
    for (const Line& line : lines_) {
        canvas.outlined_text(font, line.text, {MARGIN, y}, WHITE);
        y += font.line_step();
    }
}

} // namespace qm
