#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>

#include "base/clock.h"
#include "characters/player.h"
#include "engine/geometry.h"
#include "figures/pose.h"

namespace qm {

// The way one looks when going there; nothing for no way. Sideways wins.
std::optional<Direction> direction_of(std::int64_t dx, std::int64_t dy);

// Lets one character walk and work before the eye. The player stands on the new tile as soon as a step begins; the
// walker knows how far his figure still is behind, and which frame it shows. Whether a tile may be entered, and how
// fast, is the world's business.
class Walker {
public:
    // How long a step takes, and one of its frames. A step under way keeps its time.
    Milliseconds step_time{320}, frame_time{80};
    // The figure walks at one speed, without setting off and slowing down: a key is held, or steps follow each other.
    // Ends with a rest.
    bool steady = false;

    // A tile to walk to, and where to look then, if not along the way.
    struct Step {
        std::int64_t x = 0, y = 0;
        std::optional<Direction> facing{};
        bool operator==(const Step&) const = default;
    };
    // Waiting steps follow the one under way without a rest.
    std::deque<Step> waiting;

    // Begins a step of one tile; of a slanting way only the upright part. (0, 0) does nothing.
    void start(Player& player, std::int64_t dx, std::int64_t dy);
    // The figure stands where the player is, and nothing waits: for teleports and corrections.
    void stop();

    struct Progress {
        bool arrived = false;         // a step has ended
        std::optional<Point> started; // and a waiting one begun, this way: the server has to be told
    };
    Progress update(Player& player, Milliseconds passed);

    bool is_walking() const { return walking_; }
    Milliseconds walked() const { return elapsed_; } // since the step began
    // From the player's tile to his figure, in pixels.
    PointF offset(int tile_size) const;

    struct Work {
        std::string skill, tool;
        Milliseconds duration{1000}, at_least{0}; // `at_least` counts even when it is longer
        Milliseconds elapsed{0};
        bool seen = false;
    };
    // Ends a step under way. The durations may be changed afterwards.
    Work& start_work(std::string skill, std::string tool = {});
    void end_work() { work_.reset(); }
    // The work under way; none once it is over.
    const std::optional<Work>& work() const { return work_; }
    // To be called when the figure was drawn: nobody's work ends before it was seen, unless it isn't for long.
    void note_drawn();

    Pose pose(Direction facing) const;

private:
    void begin(Player& player, const Step& step);
    void update_work(Milliseconds passed);

    bool walking_ = false;
    bool even_ = false;              // this step goes at one speed
    double from_x_ = 0, from_y_ = 0; // where the step began, in tiles from the player's
    double time_ = 0, way_ = 0;      // how much of the step is over and done, from 0 to 1
    Milliseconds elapsed_{0}, duration_{320}, frame_elapsed_{0};
    int frame_ = 0;
    std::optional<Work> work_;
};

} // namespace qm
