#pragma once

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "client/frame_loop.h"
#include "client/login_loop.h"

namespace qm {

// The whole client in a window that nobody sees. Its time goes only from frame to frame, by as much as is asked for;
// what it hears from a server takes the time that it takes.
class WindowlessClient {
public:
    explicit WindowlessClient(ClientSettings settings)
        : context_(hidden(std::move(settings)), nullptr, {[this] { return now_; }, wall_now}), loop_(context_) {
        loop_.start(login_loop(context_));
    }

    ClientContext& context() { return context_; }
    bool goes_on() const { return loop_.goes_on(); }
    bool shows_form() const { return !context_.net.logged_in() && context_.screens.text_field(); }

    struct Frame {
        double ms = 0; // without showing it
        std::uint64_t images = 0, texts = 0;
    };
    const std::vector<Frame>& frames() const { return frames_; }

    void frame(std::chrono::milliseconds step = 16ms) {
        draw(step);
        context_.window.present();
    }
    Image picture() {
        draw(0ms);
        return context_.window.present_and_capture();
    }
    // Says whether it came true within so many seconds.
    bool frames_until(const std::function<bool()>& done, int seconds = 20) {
        for (const Tick end = tick_now() + std::chrono::seconds(seconds); tick_now() < end && goes_on();) {
            if (done()) return true;
            frame();
            std::this_thread::sleep_for(2ms);
        }
        return done();
    }

    void give(Event event) { events_.push_back(std::move(event)); }
    void key_down(Key key, bool ctrl = false) {
        Event event;
        event.kind = Event::Kind::key_down;
        event.key = key;
        event.ctrl = ctrl;
        give(std::move(event));
    }
    void key_up(Key key) {
        Event event;
        event.kind = Event::Kind::key_up;
        event.key = key;
        give(std::move(event));
    }
    void press(Key key) {
        key_down(key);
        frame();
        key_up(key);
        frame();
    }
    void type(std::string text) {
        Event event;
        event.kind = Event::Kind::text;
        event.text = std::move(text);
        give(std::move(event));
        frame();
    }
    // Places are those of the picture, whatever the size of the window.
    void point(Point at) { point(Event::Kind::mouse_move, at, 0); }
    void click(Point at) {
        point(at);
        point(Event::Kind::mouse_down, at, 1);
        frame();
        point(Event::Kind::mouse_up, at, 1);
        frame();
    }

private:
    static ClientSettings hidden(ClientSettings settings) {
        settings.window.hidden = true;
        settings.window.vsync = false;
        return settings;
    }

    void point(Event::Kind kind, Point at, int button) {
        Event event;
        event.kind = kind;
        event.at = context_.window.viewport().to_window({at.x, at.y, 1, 1}).centre();
        event.button = button;
        give(std::move(event));
    }

    void draw(std::chrono::milliseconds step) {
        now_ += step;
        const std::uint64_t images = Image::made(), texts = context_.fonts.rendered();
        const Tick begin = tick_now();
        loop_.frame(std::exchange(events_, {}));
        const std::chrono::duration<double, std::milli> passed = tick_now() - begin;
        frames_.push_back({passed.count(), Image::made() - images, context_.fonts.rendered() - texts});
    }

    Tick now_ = tick_now();
    std::vector<Event> events_;
    std::vector<Frame> frames_;
    ClientContext context_;
    FrameLoop loop_;
};

} // namespace qm
