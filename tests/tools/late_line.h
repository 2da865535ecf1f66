#pragma once

#include <algorithm>
#include <deque>
#include <optional>
#include <string>

#include "base/clock.h"
#include "base/random.h"

namespace qm {

// One way of a line that is as slow as a test likes. Nothing is lost, and nothing overtakes anything else.
class LateLine {
public:
    // It arrives up to `jitter` before or after it is `due`.
    void put(std::string line, Tick due, std::chrono::milliseconds jitter) {
        due += std::chrono::milliseconds(random_.whole(-jitter.count(), jitter.count()));
        lines_.push_back({lines_.empty() ? due : std::max(due, lines_.back().due), std::move(line)});
    }

    std::optional<std::string> take(Tick now) {
        if (lines_.empty() || lines_.front().due > now) return std::nullopt;
        std::string line = std::move(lines_.front().line);
        lines_.pop_front();
        return line;
    }

private:
    struct Late {
        Tick due;
        std::string line;
    };
    std::deque<Late> lines_;
    Random random_{5};
};

} // namespace qm
