#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"

namespace qm {

// The line above a fight. What has happened stands there until it could be read. Then it tells what one should know as
// long as nothing happens: whose turn it is, or what lies under the cursor.
class Narration {
public:
    const std::string& line() const { return line_; }
    const std::vector<std::string>& log() const { return log_; }

    // Something has happened. What burns somebody is told right behind the blow that he was dealt: then both are read.
    void tell(std::string event, Tick now);
    // To be called every frame. Without an `outlook` the last event stays.
    void rest(std::string outlook, Tick now);

    // Whoever acts has read what was told.
    void was_read() { told_.reset(); }
    // Whoever looks around wants to know what is there, and not two seconds later.
    void make_room(Tick now);
    // When the last event could at least be seen.
    Tick seen_at(Tick now) const;

private:
    std::string line_;
    bool is_outlook_ = false;  // else the line tells an event
    Tick free_from_;           // for an outlook
    std::optional<Tick> told_; // the last event, until somebody acts
    std::vector<std::string> log_;
};

} // namespace qm
