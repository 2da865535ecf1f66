#include "panels/chat/history.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "engine/emoji.h"
#include "panels/chat/senders.h"

namespace qm {
namespace {

// In characters. Players may write 2,000, and the server's own lists are longer.
constexpr std::size_t LONGEST_TEXT = 4000, LONGEST_NAME = 64;

// A line break would let anybody write a line that seems to be somebody else's.
std::string one_line(std::string_view text, std::size_t longest) {
    std::string line = repair_utf8(first_characters(text, longest), "?");
    std::ranges::replace_if(
        line, [](unsigned char c) { return c < ' '; }, ' ');
    return line;
}

ChatTab tab_of(std::string_view channel) {
    for (const ChatTab tab : CHAT_TABS) {
        if (equal_ignoring_case(channel, tab_name(tab))) return tab;
    }
    return ChatTab::global;
}

} // namespace

std::string_view tab_name(ChatTab tab) {
    constexpr std::string_view NAMES[] = {"Global", "Map", "Friends"};
    return NAMES[std::size_t(tab)];
}

const ChatMessage& ChatHistory::add_message(ChatMessage message, std::string_view local_id) {
    message.sender = message.sender.empty() ? "[System]" : one_line(message.sender, LONGEST_NAME);
    message.channel = message.channel.empty() ? "global" : lower(one_line(message.channel, LONGEST_NAME));
    message.text = one_line(message.text, LONGEST_TEXT);
    log_line("[CHAT][MSG] {} {}: {}", upper(message.channel), message.sender, message.text);
    message.text = normalize_text(std::move(message.text));
    message.number = ++last_number_;

    const ChatTab goes_to = tab_of(message.channel);
    Tab& tab = tabs_[std::size_t(goes_to)];
    const bool own =
        message.sender == "You" || (!local_id.empty() && sender_key(message.sender) == sender_key(local_id));
    if (goes_to != current_ && !own) ++tab.unread;
    if (tab.messages.size() == MAX_MESSAGES) tab.messages.pop_front();
    return tab.messages.emplace_back(std::move(message));
}

void ChatHistory::set_current_tab(ChatTab tab) {
    current_ = tab;
    tabs_[std::size_t(tab)].unread = 0;
}

} // namespace qm
