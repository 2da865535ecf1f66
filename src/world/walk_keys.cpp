#include "world/walk_keys.h"

#include <algorithm>

namespace qm {
namespace {

struct WalkKey {
    Key key;
    Direction way;
};
constexpr std::array<WalkKey, 8> WALK_KEYS{{{Key::up, Direction::up},
                                            {Key('w'), Direction::up},
                                            {Key::down, Direction::down},
                                            {Key('s'), Direction::down},
                                            {Key::left, Direction::left},
                                            {Key('a'), Direction::left},
                                            {Key::right, Direction::right},
                                            {Key('d'), Direction::right}}};
constexpr float DEAD_ZONE = 0.22f;

} // namespace

void WalkKeys::handle(const Event& event) {
    if (event.kind == Event::Kind::focus_lost || event.kind == Event::Kind::to_background) return release();
    const bool down = event.kind == Event::Kind::key_down;
    if (!down && event.kind != Event::Kind::key_up) return;
    for (std::size_t i = 0; i < WALK_KEYS.size(); ++i) {
        if (WALK_KEYS[i].key != event.key) continue;
        // After `release`, the repeats of a key that is still held are no new press.
        if (down && event.repeated) continue;
        held_[i] = down;
        tapped_[i] = tapped_[i] || down;
    }
}

void WalkKeys::release() {
    held_.fill(false);
    tapped_.fill(false);
    axis_ = {};
}

std::optional<Direction> WalkKeys::direction() const {
    std::array<bool, 4> wanted{};
    for (std::size_t i = 0; i < WALK_KEYS.size(); ++i) {
        if (held_[i] || tapped_[i]) wanted[static_cast<std::size_t>(WALK_KEYS[i].way)] = true;
    }
    const auto wants = [&](Direction way, float axis) {
        return wanted[static_cast<std::size_t>(way)] || axis >= DEAD_ZONE;
    };
    const bool up = wants(Direction::up, -axis_.y), down = wants(Direction::down, axis_.y);
    const bool left = wants(Direction::left, -axis_.x), right = wants(Direction::right, axis_.x);
    if (up != down) return up ? Direction::up : Direction::down;
    if (left != right) return left ? Direction::left : Direction::right;
    return std::nullopt;
}

} // namespace qm
