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
#include "tools/hands.h"

namespace qm {

// The whole client in a window that nobody sees. Its time goes only from frame to frame, by as much as is asked for;
// what it hears from a server takes the time that it takes.
class WindowlessClient final : public Hands {
public:
    // The client begins at its form, or at once with the check for an update, which comes before the form.
    enum class Begin { at_form, at_once };
    explicit WindowlessClient(ClientSettings settings, Begin begin = Begin::at_form)
        : context_(hidden(std::move(settings)), {}, {[this] { return now_; }, wall_now}), loop_(context_) {
        loop_.start(login_loop(context_));
        if (begin == Begin::at_form) frames_until([this] { return shows_form() || shows("Username"); }, 20, 0ms);
    }

    ClientContext& context() override { return context_; }
    bool goes_on() const { return loop_.goes_on(); }
    bool shows_form() const { return !context_.net.logged_in() && context_.screens.text_field(); }

    struct Frame {
        double ms = 0; // without showing it
        std::uint64_t images = 0, texts = 0;
    };
    const std::vector<Frame>& frames() const { return frames_; }

    void frame(std::chrono::milliseconds step = 16ms) override {
        now_ += step;
        draw(take_events());
        if (!loop_.in_background()) context_.window.present();
    }
    void pass(std::chrono::milliseconds time) override {
        constexpr auto FRAME = 16ms;
        for (; time > FRAME; time -= FRAME) {
            now_ += FRAME;
            const std::vector<Event> events = take_events();
            events.empty() ? loop_.update(events) : draw(events);
        }
        frame(time);
    }
    // Says whether it came true within so many seconds.
    bool frames_until(const std::function<bool()>& done, int seconds = 20, std::chrono::milliseconds step = 16ms) {
        for (const Tick end = tick_now() + std::chrono::seconds(seconds); tick_now() < end && goes_on();) {
            if (done()) return true;
            frame(step);
            std::this_thread::sleep_for(2ms);
        }
        return done();
    }

private:
    static ClientSettings hidden(ClientSettings settings) {
        settings.window.hidden = true;
        settings.window.vsync = false;
        return settings;
    }

    void redraw() override { draw(take_events()); }
    void draw(const std::vector<Event>& events) {
        const std::uint64_t images = Image::made(), texts = context_.fonts.rendered();
        const Tick begin = tick_now();
        loop_.frame(events);
        const std::chrono::duration<double, std::milli> passed = tick_now() - begin;
        frames_.push_back({passed.count(), Image::made() - images, context_.fonts.rendered() - texts});
    }

    Tick now_ = tick_now();
    std::vector<Frame> frames_;
    ClientContext context_;
    FrameLoop loop_;
};

} // namespace qm
