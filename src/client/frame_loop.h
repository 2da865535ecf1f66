#pragma once

#include <array>
#include <boost/asio/cancellation_signal.hpp>
#include <exception>
#include <optional>
#include <vector>

#include "app/client_context.h"
#include "client/diagnostics.h"
#include "client/frame_pace.h"
#include "client/life_cycle.h"
#include "ui/controller_bridge.h"
#include "ui/finger_mouse.h"

namespace qm {

// How many frames a second there are, on the average of the last ten.
class FrameRate {
public:
    void count(Tick now);
    double frames_per_second() const { return shown_; }

private:
    std::array<Tick, 11> ticks_{};
    std::size_t next_ = 0;
    Tick shown_since_{};
    double shown_ = 0; // changes so seldom that one can read it
};

// One loop for everything: it turns the event loop, hands out what the player did, and lets the open screens draw.
// What decides which screens are open is a script, which runs as a coroutine between the frames.
class FrameLoop {
public:
    explicit FrameLoop(ClientContext& context);
    // Ends the script wherever it is.
    ~FrameLoop();
    FrameLoop(const FrameLoop&) = delete;
    FrameLoop& operator=(const FrameLoop&) = delete;

    void start(asio::awaitable<void> script);
    // Whether the loop goes on: until the script has ended or the player closes the window.
    bool goes_on() const { return runs_ && !closed_; }

    // All of one frame but showing it. Throws what the script failed with.
    void frame(const std::vector<Event>& events);
    // A frame without the picture, for players who need none.
    void update(const std::vector<Event>& events);
    // A phone's game in the background stands still, but for the line and the sound.
    bool in_background() const { return life_.in_background(); }
    // Whether anybody sees the game. Otherwise a frame draws nothing, and there is nothing to show. In a minimized
    // window the game goes on.
    bool is_seen() const { return !in_background() && context_.window.can_be_seen(); }
    // The first part of a frame alone: the script, the line and the sound go on.
    void turn();
    // Waits until the next frame is due.
    void pace();

private:
    void wake_up();
    void draw();
    void hand_out(const Event& event);
    void hand_out_finger(const Event& finger);
    void follow_text_field();
    void draw_frame_rate();

    ClientContext& context_;
    ControllerInputBridge controllers_;
    FingerMouse finger_mouse_;
    LifeCycle life_;
    asio::cancellation_signal stop_;
    bool runs_ = false, closed_ = false;
    std::exception_ptr failure_;
    std::optional<Rect> text_field_;
    WallTime last_frame_{};
    Tick renew_at_ = Tick::max(); // when the pictures are loaded anew
    FrameRate rate_;
    Diagnostics diagnostics_{context_};
    FramePace pace_;
};

} // namespace qm
