/*
 * Takes one latch through pressing, latching, releasing and losing the focus; each step builds on
 * the state before it.
 */
#include "ui/key_latch.h"

#include <gtest/gtest.h>

#include "ui/events.h"

namespace qm {
namespace {

TEST(KeyLatch, IgnoresAHeldKeyUntilItIsLetGo) {
    KeyLatch keys;
    keys.watch(key(Event::Kind::key_down, Key::up));
    EXPECT_TRUE(keys.held(Key::up));
    keys.latch();
    EXPECT_FALSE(keys.held(Key::up));
    const Event repeated = key(Event::Kind::key_down, Key::up);
    // A repeated key_down is no new press: only a key_up ends the latch.
    keys.watch(repeated);
    EXPECT_TRUE(keys.swallows(repeated));
    keys.watch(key(Event::Kind::key_down, Key::down));
    EXPECT_TRUE(keys.held(Key::down)) << "another key counts at once";
    keys.watch(key(Event::Kind::key_up, Key::up));
    keys.watch(key(Event::Kind::key_down, Key::up));
    EXPECT_TRUE(keys.held(Key::up));
    // Clears the held key although no key_up came.
    keys.watch({.kind = Event::Kind::focus_lost});
    EXPECT_FALSE(keys.held(Key::up));
}

} // namespace
} // namespace qm
