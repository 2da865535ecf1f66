#pragma once

#include <chrono>
#include <deque>
#include <vector>

#include "base/random.h"
#include "engine/geometry.h"
#include "net/picture/world_mirror.h"

namespace qm {

// What gathering leaves on the shown map for a moment: the sparks of a pickaxe, and a tree on its way down.
class WorkTraces {
public:
    // How many traces of each kind there are at most. Beyond it the oldest give way, so that nobody can bury the
    // others' screens in them.
    static constexpr std::size_t MOST = 48;

    struct Spark {
        PointF speed; // pixels a second
        std::chrono::milliseconds lives;
    };
    struct Burst {
        Tile tile;
        Tick born, ends;
        std::vector<Spark> sparks;
    };
    struct Fall {
        // It lies on the ground and fades for this part of the time that it took to fall.
        static constexpr double FADING = 0.3;

        FallingTree tree;
        Tick began;

        // 1 when it reaches the ground.
        double progress(Tick now) const;
    };

    // Adds one spark more than `strength`.
    void add_sparks(Tile tile, std::int64_t strength, Tick now, std::chrono::milliseconds lasts = 500ms);
    void add_fall(const FallingTree& tree, Tick now);
    // Forgets what has had its time.
    void update(Tick now);
    void clear();

    const std::deque<Burst>& bursts() const { return bursts_; }
    const std::deque<Fall>& falls() const { return falls_; }

private:
    std::deque<Burst> bursts_;
    std::deque<Fall> falls_;
    Random random_;
};

} // namespace qm
