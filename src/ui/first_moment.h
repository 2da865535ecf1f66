#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "base/clock.h"
#include "ui/presses.h"

namespace qm {

// The first moment of a question that has come by itself: an invitation, a choice that the server asks for. A press
// within it was meant for something else, so it is no answer, and neither is one that only goes on with those before.
// What the player's own press has opened has no such moment.
class FirstMoment {
public:
    static constexpr auto LENGTH = 300ms, BETWEEN_PRESSES = 400ms; // of whoever hammers a key

    void begin() {
        left_ = std::max<Tick::duration>(LENGTH, BETWEEN_PRESSES - quiet_);
        has_begun_ = true;
    }
    // What is asked now, in any words; empty while nothing is. The moment begins with every other question.
    void ask(std::string question) {
        if (question == question_) return;
        question_ = std::move(question);
        left_ = {};
        if (!question_.empty()) begin();
    }
    // Once a frame. The moment counts from the first one in which the question is there. While the window was frozen
    // nobody saw it, and the keys of that time are still to come.
    void update(Tick now) {
        const Tick::duration passed = seen_ ? std::min<Tick::duration>(now - *seen_, LONGEST_FRAME) : 0ms;
        seen_ = now;
        if (!std::exchange(has_pressed_, false)) quiet_ += passed;
        if (!std::exchange(has_begun_, false)) left_ -= passed;
    }

    bool lasts() const { return left_ > 0ms; }
    // For a press that would decide something. Whoever presses again and again hasn't looked yet, so each refusal
    // begins the moment anew.
    bool refuses() {
        note_press();
        if (lasts()) begin();
        return lasts();
    }
    bool refuses(const Event& event) { return decides(event) && refuses(); }
    // Whether this press goes on with those before.
    bool is_hammered(const Event& event) const { return decides(event) && quiet_ <= BETWEEN_PRESSES; }
    // For what is pressed while the question isn't there.
    void watch(const Event& event) {
        if (decides(event)) note_press();
    }

private:
    static constexpr auto LONGEST_FRAME = 100ms;

    // It may have come at the end of this frame, which is no part of the pause behind it.
    void note_press() {
        quiet_ = {};
        has_pressed_ = true;
    }

    Tick::duration left_{}, quiet_{}; // since the last press; nobody knows of those before, so there may have been one
    std::optional<Tick> seen_;        // when the last frame was
    bool has_begun_ = false;          // since then
    bool has_pressed_ = false;        // since then
    std::string question_;
};

} // namespace qm
