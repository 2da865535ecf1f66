#pragma once

#include <optional>
#include <string>
#include <utility>

#include "base/clock.h"
#include "ui/presses.h"

namespace qm {

// The first moment of whatever has just opened. A press within it was meant for what stood there before: it is the
// second half of a double click, or a key that is pressed again and again. So it decides nothing. One can move the
// choice and write at once, so that nobody who knows his way is held up.
class FirstMoment {
public:
    static constexpr auto LENGTH = 300ms;

    void begin() {
        lasts_ = true;
        ends_.reset();
    }
    // Another page is new as well, unless it is a step back. Pages are paths: "selling/Potion" comes behind "selling".
    void turn_to(std::string page) {
        const bool steps_back =
            page.empty() || (page_.starts_with(page) && (page_.size() == page.size() || page_[page.size()] == '/'));
        if (!steps_back) begin();
        page_ = std::move(page);
    }
    // Once a frame. The moment counts from the first one in which the thing is there.
    void update(Tick now) {
        if (!lasts_) return;
        if (!ends_) ends_ = now + LENGTH;
        lasts_ = now < *ends_;
    }

    bool lasts() const { return lasts_; }
    // Whoever presses again and again hasn't looked yet, so each refusal begins the moment anew.
    bool refuses(const Event& event) {
        const bool refused = lasts_ && decides(event);
        if (refused) begin();
        return refused;
    }

private:
    bool lasts_ = false;
    std::optional<Tick> ends_;
    std::string page_;
};

} // namespace qm
