#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "base/clock.h"
#include "ui/presses.h"

namespace qm {

// The first moment of a question that has come by itself: an invitation, a choice that the server asks for. A press
// within it was meant for something else, so it is no answer. What the player's own press has opened has no such
// moment.
class FirstMoment {
public:
    static constexpr auto LENGTH = 300ms;

    void begin() {
        left_ = LENGTH;
        seen_.reset();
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
        if (!lasts()) return;
        if (seen_) left_ -= std::min<Tick::duration>(now - *seen_, LONGEST_FRAME);
        seen_ = now;
    }

    bool lasts() const { return left_ > 0ms; }
    // For a press that would decide something. Whoever presses again and again hasn't looked yet, so each refusal
    // begins the moment anew.
    bool refuses() {
        if (lasts()) begin();
        return lasts();
    }
    bool refuses(const Event& event) { return decides(event) && refuses(); }

private:
    static constexpr auto LONGEST_FRAME = 100ms;

    Tick::duration left_{};
    std::optional<Tick> seen_; // when the last frame was
    std::string question_;
};

} // namespace qm
