#include "panels/chat/message_view.h"

#include <fmt/chrono.h>

#include <algorithm>

#include "panels/chat/measures.h"
#include "panels/chat/senders.h"
#include "ui/glass.h"
#include "ui/list_cursor.h"

namespace qm {
namespace {

constexpr int HEAD = 44, FOOT = 48; // of the box, above and below the area
constexpr int LEFT = 6, RIGHT = 18; // between the area and the bubbles
constexpr Point PADDING{10, 7};     // between a bubble and its text
constexpr int META_GAP = 4, BLOCK_GAP = 8, ICON_SIDE = 32;
// Of the messages out of sight, which only the scroll bar waits for. All at once would make the box stutter while it is
// sized.
constexpr int LAID_OUT_A_FRAME = 4;

std::string time_stamp(WallTime time) {
    try {
        return fmt::format("{:%H:%M}", fmt::localtime(std::chrono::system_clock::to_time_t(time)));
    } catch (const fmt::format_error&) {
        return "--:--";
    }
}

} // namespace

int MessageView::least_height_of_box(const Font& font) {
    return HEAD + ICON_SIDE + META_GAP + 3 * chat_line_height(font) + 2 * PADDING.y + BLOCK_GAP + FOOT;
}

int MessageView::width() const { return std::max(40, area_.w - LEFT - RIGHT); }

int MessageView::lines_in_sight() const { return area_.empty() ? 0 : std::max(1, area_.h / chat_line_height(font_)); }

int MessageView::scrolled_pixels() const { return std::min(excess(), scroll_lines_ * chat_line_height(font_)); }

Image MessageView::icon_of(const ChatMessage& message) {
    const std::string key = sender_icon(roster_, message);
    return key.empty() ? Image() : icons_.get_menu_icon(key);
}

// ---- Layout ---------------------------------------------------------------------------------------------------------

// Returns how many messages are new.
std::size_t MessageView::follow_history() {
    std::deque<Block>& all = blocks();
    while (!all.empty() && all.front().number < messages().front().number) all.pop_front();
    const std::size_t known = all.size();
    while (all.size() < messages().size()) all.push_back({.number = messages()[all.size()].number});
    return all.size() - known;
}

void MessageView::lay_out(Block& block, const ChatMessage& message) {
    const int line_height = chat_line_height(font_), widest = std::max(40, int(width() * 0.74));
    block.for_width = width();
    block.lines = wrap_words(font_, message.text, widest - 2 * PADDING.x);
    int text_width = 0;
    for (const std::string& line : block.lines) text_width = std::max(text_width, font_.width(line));
    block.bubble = {std::clamp(text_width + 2 * PADDING.x, 36, widest),
                    int(block.lines.size()) * line_height + 2 * PADDING.y};

    block.own = is_local_sender(roster_, message.sender);
    block.meta = block.own ? time_stamp(message.time) : message.sender + "  " + time_stamp(message.time);
    block.meta_height = std::max({11, line_height - 4, icon_of(message) ? ICON_SIDE : 0});
    block.height = block.meta_height + META_GAP + block.bubble.h + BLOCK_GAP;
}

void MessageView::lay_out(const Rect& box) {
    area_ = {box.x + 8, box.y + HEAD, box.w - 16, std::max(1, box.h - HEAD - FOOT)};
    const std::size_t news = follow_history();
    const int line_height = chat_line_height(font_);
    const std::int64_t looked_at = std::int64_t(scroll_lines_) * line_height + area_.h;
    std::deque<Block>& all = blocks();
    int spare = LAID_OUT_A_FRAME;
    content_height_ = 0;
    for (std::size_t i = all.size(); i-- > 0;) {
        if (all[i].for_width != width() && (content_height_ <= looked_at || spare-- > 0))
            lay_out(all[i], messages()[i]);
        content_height_ += all[i].height;
    }
    // Whoever reads back keeps his place while others talk on.
    if (scroll_lines_ > 0) {
        int below = 0;
        for (std::size_t i = all.size() - news; i < all.size(); ++i) below += all[i].height;
        scroll_lines_ += below / line_height;
    }
    scroll_lines_ = std::min(scroll_lines_, (excess() + line_height - 1) / line_height);
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void MessageView::draw(Canvas& canvas) {
    bubbles_.clear();
    draw_scroll_bar(canvas);
    const Clip clip(canvas, area_);
    const std::deque<Block>& all = blocks();
    int bottom = area_.bottom() + scrolled_pixels();
    for (std::size_t i = all.size(); i-- > 0 && bottom > area_.y;) {
        bottom -= all[i].height;
        if (bottom < area_.bottom()) draw_block(canvas, all[i], messages()[i], bottom);
    }
}

void MessageView::draw_block(Canvas& canvas, const Block& block, const ChatMessage& message, int top) {
    const MessageStyle style = message_style(roster_, message);
    const Rect bubble{area_.x + LEFT + (block.own ? width() - block.bubble.w : 0), top + block.meta_height + META_GAP,
                      block.bubble.w, block.bubble.h};

    const int meta_y = top + (block.meta_height - font_.height()) / 2;
    if (block.own) {
        canvas.text(font_, block.meta, {bubble.right() - 2, meta_y}, style.meta, Align::right);
    } else {
        const Image icon = icon_of(message);
        canvas.draw(icon, Rect{bubble.x + 2, top, ICON_SIDE, ICON_SIDE});
        canvas.text(font_, block.meta, {bubble.x + 2 + (icon ? ICON_SIDE + 4 : 0), meta_y}, style.meta);
    }

    const auto radius = float(std::clamp(bubble.h / 3, 8, 14));
    canvas.fill_round(bubble, style.background, radius);
    canvas.frame(bubble, style.border, 1, radius);
    Point at = bubble.at() + PADDING + Point{0, 1};
    for (const std::string& line : block.lines) {
        if (at.y + font_.height() > area_.y && at.y < area_.bottom()) canvas.text(font_, line, at, style.text);
        at.y += chat_line_height(font_);
    }
    bubbles_.add(bubble, area_, block.number);
}

void MessageView::draw_scroll_bar(Canvas& canvas) const {
    const Rect track{area_.right() - 4, area_.y, 5, std::max(12, area_.h - 2)};
    const Rect thumb = scroll_thumb(track, area_.h, content_height_, excess() - scrolled_pixels());
    if (thumb.empty()) return;
    canvas.fill_round(track, {menu::DIM, 70}, 4);
    canvas.fill_round(thumb, {menu::ACCENT, 190}, 5);
    canvas.frame(thumb.inset(-2), {menu::ACCENT, 80}, 1, 7);
}

std::optional<std::string> MessageView::copy_text_at(const Pointer& pointer) const {
    const auto number = bubbles_.at(pointer.at, pointer.viewport);
    const auto message = std::ranges::find(messages(), number.value_or(0), &ChatMessage::number);
    if (message == messages().end()) return std::nullopt;
    const std::string text =
        (is_local_sender(roster_, message->sender) ? "You" : message->sender) + ": " + message->text;
    return text.substr(0, text.find_last_not_of(": ") + 1);
}

} // namespace qm
