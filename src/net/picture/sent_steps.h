#pragma once

#include <cstdint>
#include <deque>
#include <optional>

#include "base/clock.h"
#include "net/picture/place.h"

namespace qm {

// The local player's steps that the server hasn't answered yet. He walks without waiting for it; its answers say
// whether he stands where it thinks he does.
class SentSteps {
public:
    // Returns the number under which the step is sent.
    std::int64_t add(Tile to, Tick now);
    bool any_unanswered() const { return !steps_.empty(); }

    struct Verdict {
        std::optional<Tile> correction;                // he must stand there, and his later steps are void
        std::optional<std::chrono::milliseconds> took; // from the step to its answer
    };
    // `seq` is that of the last step which this answers, 0 for none; `tile` is where the server has him, `stands` where
    // this client does.
    Verdict answer(std::int64_t seq, Tile tile, Tile stands, Tick now);

    // The local player was put somewhere else: answers to his earlier steps mean nothing.
    void forget();

private:
    struct Step {
        std::int64_t seq;
        Tile to;
        Tick sent;
    };
    std::deque<Step> steps_;
    std::int64_t last_seq_ = 0;
    std::int64_t void_up_to_ = 0;
};

} // namespace qm
