#include "world/work_traces.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qm {

double WorkTraces::Fall::progress(Tick now) const {
    return std::chrono::duration<double>(now - began) / std::max(tree.lasts, 1ms);
}

void WorkTraces::add_sparks(Tile tile, std::int64_t strength, Tick now, std::chrono::milliseconds lasts) {
    constexpr double UPWARDS = 40;
    if (bursts_.size() == MOST) bursts_.pop_front();
    Burst& burst = bursts_.emplace_back(Burst{tile, now, now + lasts, {}});
    for (std::int64_t i = 0; i <= strength; ++i) {
        const double way = random_.real(0, 2 * std::numbers::pi), speed = random_.real(70, 140);
        burst.sparks.push_back({{float(std::cos(way) * speed), float(std::sin(way) * speed - UPWARDS)},
                                std::chrono::milliseconds(random_.whole(260, 340))});
    }
}

void WorkTraces::add_fall(const FallingTree& tree, Tick now) {
    if (falls_.size() == MOST) falls_.pop_front();
    falls_.push_back({tree, now});
}

void WorkTraces::update(Tick now) {
    std::erase_if(bursts_, [now](const Burst& burst) { return now >= burst.ends; });
    std::erase_if(falls_, [now](const Fall& fall) { return fall.progress(now) >= 1 + Fall::FADING; });
}

void WorkTraces::clear() {
    bursts_.clear();
    falls_.clear();
}

} // namespace qm
