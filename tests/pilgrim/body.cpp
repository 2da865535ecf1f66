/*
 * Turns intentions into held and released keys on the guest's keyboard, one beat at a time. wait
 * and press also sit out whatever holds him up; stroke and pause count only the time.
 */
#include "pilgrim/body.h"

namespace qm {
namespace {

Key key_of(Direction way) {
    switch (way) {
        case Direction::up:
            return Key::up;
        case Direction::left:
            return Key::left;
        case Direction::right:
            return Key::right;
        default:
            return Key::down;
    }
}

} // namespace

// An error, such as a cancelled wait, comes back as a value and is dropped, so it ends the beat
// without throwing.
asio::awaitable<void> Body::beat() { co_await bell_.async_wait(asio::as_tuple(asio::use_awaitable)); }

bool Body::is_held_up() { return attended || guest_.net().in_fight() || guest_.sees_fight() || me().class_selecting; }

asio::awaitable<void> Body::wait(std::chrono::milliseconds time) {
    const Tick until = now() + time;
    bool held_up = false;
    do {
        co_await beat();
        // Only the first hold-up in a wait counts as an interruption. The walking key is released
        // then, so he does not walk on afterwards.
        if (is_held_up() && !std::exchange(held_up, true)) {
            walk(std::nullopt);
            ++interruptions_;
        }
    } while (now() < until || is_held_up());
}

asio::awaitable<void> Body::press(Key key, int times) {
    for (int i = 0; i < times; ++i) {
        co_await stroke(key);
        co_await wait();
    }
}

asio::awaitable<void> Body::stroke(Key key, std::chrono::milliseconds then) {
    guest_.key_down(key);
    // The key stays down for one beat.
    co_await beat();
    guest_.key_up(key);
    co_await pause(then);
}

asio::awaitable<void> Body::pause(std::chrono::milliseconds time) {
    const Tick until = now() + time;
    do {
        co_await beat();
    } while (now() < until);
}

void Body::walk(std::optional<Direction> way) {
    // A key already held is not pressed again; on a turn the old one is released first.
    if (way == walks_) return;
    if (walks_) guest_.key_up(key_of(*walks_));
    if (way) guest_.key_down(key_of(*way));
    walks_ = way;
}

} // namespace qm
