#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>

#include "base/clock.h"

namespace qm {

enum class ChatTab { global, map, friends };
inline constexpr std::array CHAT_TABS{ChatTab::global, ChatTab::map, ChatTab::friends};

// "Global". In lower case, a tab's name is the channel on which one speaks there.
std::string_view tab_name(ChatTab tab);

struct ChatMessage {
    std::string sender; // as it is shown: "[GM] Ann"
    std::string text;
    std::string channel;
    std::string sender_id; // empty when none was named
    WallTime time;
    std::uint64_t number = 0; // later ones have higher numbers
};

// What was said, tab by tab, and how much of it the player hasn't looked at.
class ChatHistory {
public:
    static constexpr std::size_t MAX_MESSAGES = 200; // of each tab

    // Takes a message as it came, whatever is in it, and gives it as it is kept: one line of bounded length, with emoji
    // in place of their shortcuts.
    const ChatMessage& add_message(ChatMessage message, std::string_view local_id);

    ChatTab current_tab() const { return current_; }
    void set_current_tab(ChatTab tab);

    // A tab's messages, the oldest first.
    const std::deque<ChatMessage>& messages(ChatTab tab) const { return tabs_[std::size_t(tab)].messages; }
    int unread(ChatTab tab) const { return tabs_[std::size_t(tab)].unread; }

private:
    struct Tab {
        std::deque<ChatMessage> messages;
        int unread = 0;
    };

    std::array<Tab, CHAT_TABS.size()> tabs_;
    ChatTab current_ = ChatTab::global;
    std::uint64_t last_number_ = 0;
};

} // namespace qm
