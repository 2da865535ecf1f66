#pragma once

#include <algorithm>
#include <vector>

#include "engine/input.h"

namespace qm {

// Keys that were down when a panel opened or closed. Until they are let go they mean nothing, so that the key which
// closed the menu doesn't make the character walk, and the one that opened a shop doesn't buy its first item.
class KeyLatch {
public:
    // Watches all keys; call it for every event, also while nothing is latched.
    void watch(const Event& event) {
        if (event.kind == Event::Kind::key_down) {
            if (!is_in(down_, event.key)) down_.push_back(event.key);
        } else if (event.kind == Event::Kind::key_up) {
            std::erase(down_, event.key);
            std::erase(latched_, event.key);
        } else if (event.kind == Event::Kind::focus_lost || event.kind == Event::Kind::to_background) {
            // The window hears no key going up while another one has the keyboard.
            down_.clear();
            latched_.clear();
        }
    }

    void latch() { latched_ = down_; }

    bool held(Key key) const { return is_in(down_, key) && !is_in(latched_, key); }
    // Whether this event belongs to a key that is still latched and is to be passed over.
    bool swallows(const Event& event) const {
        return event.kind == Event::Kind::key_down && is_in(latched_, event.key);
    }

private:
    static bool is_in(const std::vector<Key>& keys, Key key) {
        return std::find(keys.begin(), keys.end(), key) != keys.end();
    }

    std::vector<Key> down_, latched_;
};

} // namespace qm
