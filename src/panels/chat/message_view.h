#pragma once

#include <array>
#include <cstddef>
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "engine/canvas.h"
#include "net/picture/roster.h"
#include "panels/chat/history.h"
#include "play/icons.h"
#include "ui/click_areas.h"
#include "ui/pointer.h"

namespace qm {

// The messages of the chat's current tab as bubbles, the newest at the bottom. Each is laid out once for a width, and
// only those in sight are drawn, so a long history costs no more than a short one.
class MessageView {
public:
    MessageView(const ChatHistory& history, const Roster& roster, const Font& font, Icons& icons)
        : history_(history), roster_(roster), font_(font), icons_(icons) {}

    // The height of a box that shows a message of three lines whole, with its sender.
    static int least_height_of_box(const Font& font);

    // How many lines the view stands above the newest one; at 0 it follows what comes. Too many mean the oldest.
    int scroll_lines() const { return scroll_lines_; }
    void scroll_to(int lines) { scroll_lines_ = std::max(0, lines); }
    // 0 before the view was ever shown.
    int lines_in_sight() const;

    // To be called in each frame in which the view is drawn.
    void lay_out(const Rect& box);
    void draw(Canvas& canvas);

    // "Ann: hello" of the bubble under the pointer.
    std::optional<std::string> copy_text_at(const Pointer& pointer) const;

private:
    struct Block {
        std::uint64_t number = 0; // of its message
        int for_width = 0;        // 0: it isn't laid out yet, and takes no room
        std::vector<std::string> lines;
        Size bubble;
        int meta_height = 0, height = 0;
        std::string meta; // name and time
        bool own = false;
    };
    std::deque<Block>& blocks() { return blocks_[std::size_t(history_.current_tab())]; }
    const std::deque<ChatMessage>& messages() const { return history_.messages(history_.current_tab()); }
    int width() const;
    int excess() const { return std::max(0, content_height_ - area_.h); }
    int scrolled_pixels() const;
    Image icon_of(const ChatMessage& message);

    std::size_t follow_history();
    void lay_out(Block& block, const ChatMessage& message);
    void draw_block(Canvas& canvas, const Block& block, const ChatMessage& message, int top);
    void draw_scroll_bar(Canvas& canvas) const;

    const ChatHistory& history_;
    const Roster& roster_;
    const Font& font_;
    Icons& icons_;
    std::array<std::deque<Block>, CHAT_TABS.size()> blocks_; // one for each message
    Rect area_;
    int content_height_ = 0, scroll_lines_ = 0;
    ClickAreas<std::uint64_t> bubbles_; // by the numbers of their messages
};

} // namespace qm
