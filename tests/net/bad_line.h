#pragma once

#include <algorithm>
#include <chrono>
#include <deque>
#include <optional>
#include <string>

#include "base/clock.h"
#include "base/random.h"

namespace qm {

// The line between one client and its server, as slow and uneven as a test likes. Nothing is lost, and nothing
// overtakes anything else.
class BadLine {
public:
    enum Way { up, down };

    std::chrono::milliseconds delay{0}, jitter{0}; // of each way

    void put(Way way, std::string text, Tick now) {
        std::deque<Late>& late = ways_[way];
        const auto more = std::chrono::milliseconds(random_.whole(-jitter.count(), jitter.count()));
        Tick due = std::max(now + delay + more, silent_until_);
        if (!late.empty()) due = std::max(due, late.back().due);
        late.push_back({due, std::move(text)});
    }
    // The next one that has arrived.
    std::optional<std::string> take(Way way, Tick now) {
        std::deque<Late>& late = ways_[way];
        if (late.empty() || late.front().due > now) return std::nullopt;
        std::string text = std::move(late.front().text);
        late.pop_front();
        return text;
    }

    // Nothing gets through until then; then all of it comes at once.
    void cut_until(Tick time) { silent_until_ = time; }
    Tick silent_until() const { return silent_until_; }
    bool is_quiet(Way way) const { return ways_[way].empty(); }
    bool is_quiet() const { return is_quiet(up) && is_quiet(down); }

private:
    struct Late {
        Tick due;
        std::string text;
    };
    std::deque<Late> ways_[2];
    Tick silent_until_{};
    Random random_{5};
};

} // namespace qm
