#pragma once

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
        lasts_ = true;
        ends_.reset();
    }
    // What is asked now, in any words; empty while nothing is. The moment begins with every other question.
    void ask(std::string question) {
        if (question == question_) return;
        question_ = std::move(question);
        lasts_ = false;
        if (!question_.empty()) begin();
    }
    // Once a frame. The moment counts from the first one in which the question is there.
    void update(Tick now) {
        if (!lasts_) return;
        if (!ends_) ends_ = now + LENGTH;
        lasts_ = now < *ends_;
    }

    bool lasts() const { return lasts_; }
    // For a press that would decide something. Whoever presses again and again hasn't looked yet, so each refusal
    // begins the moment anew.
    bool refuses() {
        if (lasts_) begin();
        return lasts_;
    }
    bool refuses(const Event& event) { return decides(event) && refuses(); }

private:
    bool lasts_ = false;
    std::optional<Tick> ends_;
    std::string question_;
};

} // namespace qm
