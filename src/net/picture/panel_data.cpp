/*
 * Adds chat lines to the inbox, dropping the oldest when full.
 */
#include "net/picture/panel_data.h"

namespace qm {

void ChatInbox::add(ChatLine line) {
    if (lines_.size() == MOST_LINES) lines_.pop_front();
    lines_.push_back(std::move(line));
}

} // namespace qm
