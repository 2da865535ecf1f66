#include "figures/walker.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "base/text.h"
#include "model/debug_switches.h"

namespace qm {
namespace {

constexpr int WALK_FRAMES = 4;
// A slow frame of the screen slows the walk, too. The figure never jumps further than this part of a step.
constexpr double LONGEST_STRIDE = 0.22;

// Work that nobody has seen is not waited for any longer than this.
constexpr Milliseconds LONGEST_UNSEEN{2000};

int work_frame(const Walker::Work& work) {
    if (equal_ignoring_case(work.skill, "fishing")) return 2;
    const double time = std::fmod(work.elapsed.count(), 500);
    return time < 300 ? 0 : time < 350 ? 1 : 2;
}

} // namespace

std::optional<Direction> direction_of(std::int64_t dx, std::int64_t dy) {
    if (dx != 0) return dx > 0 ? Direction::right : Direction::left;
    if (dy != 0) return dy > 0 ? Direction::down : Direction::up;
    return std::nullopt;
}

void Walker::start(Player& player, std::int64_t dx, std::int64_t dy) {
    const auto one = [](std::int64_t way) { return (way > 0) - (way < 0); };
    if (dy != 0) dx = 0;
    if (dx == 0 && dy == 0) return;
    begin(player, {player.x + one(dx), player.y + one(dy)});
    frame_ = 1;
}

void Walker::begin(Player& player, const Step& step) {
    from_x_ = double(player.x - step.x);
    from_y_ = double(player.y - step.y);
    const auto along_the_way = direction_of(step.x - player.x, step.y - player.y);
    player.direction = step.facing.value_or(along_the_way.value_or(player.direction));
    player.x = step.x;
    player.y = step.y;
    walking_ = true;
    even_ = false;
    time_ = way_ = 0;
    elapsed_ = frame_elapsed_ = Milliseconds{0};
}

void Walker::stop() {
    waiting.clear();
    walking_ = steady = false;
    elapsed_ = Milliseconds{0};
    frame_ = 0;
}

Walker::Progress Walker::update(Player& player, Milliseconds passed) {
    update_work(passed);
    if (!walking_) {
        steady = false;
        return {};
    }
    frame_elapsed_ += passed;
    if (frame_elapsed_ >= frame_time) {
        frame_elapsed_ = Milliseconds(std::fmod(frame_elapsed_.count(), std::max(1.0, frame_time.count())));
        frame_ = (frame_ + 1) % WALK_FRAMES;
    }
    if (elapsed_ == Milliseconds{0}) {
        duration_ = std::max(step_time, Milliseconds{1});
        even_ = !waiting.empty();
    }
    even_ = even_ || steady;
    elapsed_ += passed;

    // What is left is shared out evenly among the updates that it will take. Else the last one of each step would bring
    // a shorter way than the others, which shows when many steps follow each other.
    const double stride = std::min(passed / duration_, LONGEST_STRIDE);
    if (stride <= 0) return {};
    constexpr double UNEVEN_FRAMES = 0.15; // no further update for less than this part of one
    const double updates = std::max(1.0, std::ceil((1 - time_) / stride - UNEVEN_FRAMES));
    time_ += (1 - time_) / updates;
    way_ = even_ ? way_ + (1 - way_) / updates : time_ * time_ * (3 - 2 * time_);
    if (updates > 1) return {};

    if (waiting.empty()) {
        stop();
        return {.arrived = true, .started = {}};
    }
    const Step next = waiting.front();
    waiting.pop_front();
    const Point way{int(next.x - player.x), int(next.y - player.y)};
    begin(player, next);
    frame_ = std::max(frame_, 1);
    if (debug_switches().move_verbose) {
        log_line("[MOVE][DEQUEUE] pid={} -> ({},{}) off=({},{})", player.id, next.x, next.y, -way.x, -way.y);
    }
    return {.arrived = true, .started = way};
}

PointF Walker::offset(int tile_size) const {
    if (!walking_) return {};
    const double left = (1 - way_) * tile_size;
    return {float(from_x_ * left), float(from_y_ * left)};
}

Walker::Work& Walker::start_work(std::string skill, std::string tool) {
    stop();
    log_line("[PROF][ANIM][SET] skill={} tool={}", skill, tool);
    return work_.emplace(Work{.skill = std::move(skill), .tool = std::move(tool)});
}

void Walker::update_work(Milliseconds passed) {
    if (!work_) return;
    work_->elapsed += passed;
    const Milliseconds needed = work_->seen ? work_->duration : std::max(work_->duration, LONGEST_UNSEEN);
    if (work_->elapsed < std::max(needed, work_->at_least)) return;
    log_line("[PROF][ANIM][END] skill={} elapsed={:.0f}", work_->skill, work_->elapsed.count());
    work_.reset();
}

void Walker::note_drawn() {
    if (!work_ || work_->seen) return;
    log_line("[PROF][DRAW] skill={} tool={}", work_->skill, work_->tool);
    work_->seen = true;
}

Pose Walker::pose(Direction facing) const {
    if (work_) return {.facing = facing, .frame = work_frame(*work_), .working = true, .tool = work_->tool};
    return {.facing = facing, .frame = frame_};
}

} // namespace qm
