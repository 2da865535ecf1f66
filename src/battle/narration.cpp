/*
 * Keeps the line above a fight and a log of events: tell puts an event there and holds it for a
 * while, and rest replaces it with an outlook once that time is over.
 */
#include "battle/narration.h"

#include <algorithm>
#include <utility>

#include "battle/balance.h"

namespace qm {
namespace {

constexpr std::size_t LONGEST_LOG = 60, LOG_AFTER_CUT = 40;

} // namespace

void Narration::tell(std::string event, Tick now) {
    const bool follows_close = told_ && now - *told_ < balance::LINE_IS_SEEN;
    // log_.back() exists here because told_ is set only in tell, which also adds to the log.
    if (follows_close && event == log_.back()) return; // what is done to all can read the same for each
    line_ = follows_close ? log_.back() + ' ' + event : event;
    is_outlook_ = false;
    told_ = now;
    free_from_ = now + balance::LINE_IS_READ;
    log_.push_back(std::move(event));
    // The 61st event cuts the log to its newest 40, so entries are not moved at each event.
    if (log_.size() > LONGEST_LOG) log_.erase(log_.begin(), log_.end() - LOG_AFTER_CUT);
}

void Narration::rest(std::string outlook, Tick now) {
    // An outlook gives way to the next at once, even to an empty one; an event waits for its time.
    if (!is_outlook_ && (outlook.empty() || now < free_from_)) return;
    line_ = std::move(outlook);
    is_outlook_ = true;
}

void Narration::make_room(Tick now) { free_from_ = std::min(free_from_, seen_at(now)); }

Tick Narration::seen_at(Tick now) const { return told_ ? std::max(now, *told_ + balance::LINE_IS_SEEN) : now; }

} // namespace qm
