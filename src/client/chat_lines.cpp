#include "client/chat_lines.h"

#include "base/text.h"

namespace qm {
namespace {

constexpr std::size_t MOST_LINES = 6;
constexpr auto SHOWN = 12s;
constexpr int WIDTH = 400, MARGIN = 10;

} // namespace

ChatLines::ChatLines(ClientContext& context) : context_(context) {
    context_.net.on("chat", [this](const json::object& packet) { hear(packet); });
}

ChatLines::~ChatLines() { context_.net.on("chat", {}); }

void ChatLines::hear(const json::object& packet) {
    std::string who;
    for (const char* key : {"username", "sender", "player_id"}) {
        if (who.empty()) who = text_or(packet, key, "");
    }
    const std::string text = escape_control(who + ": " + text_or(packet, "message", ""));
    for (std::string& line : wrap_words(context_.type.chat, text, WIDTH)) {
        lines_.push_back({std::move(line), context_.clock.tick()});
        if (lines_.size() > MOST_LINES) lines_.pop_front();
    }
}

void ChatLines::update(Tick now) {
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
