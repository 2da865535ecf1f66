/*
 * Runs the client frame by frame on one thread: it serves the io context, passes events through
 * the controllers and the life cycle to the screens, and draws. The script is a coroutine on that
 * io context, so it moves on inside turn(), and what it fails with is kept until turn() can throw
 * it to the caller. frame() puts the renewal of lost pictures before update(), and the drawing and
 * the text field after it. pace() is a call of its own, for the wait between two frames.
 */
#include "client/frame_loop.h"

#include <fmt/format.h>

#include <boost/asio/bind_cancellation_slot.hpp>
#include <boost/asio/co_spawn.hpp>
#include <thread>

#include "base/log.h"
#include "battle/battle.h"
#include "ui/presses.h"

namespace qm {

void FrameRate::count(Tick now) {
    ticks_[next_] = now;
    // The slot after the newest holds the oldest of eleven ticks, so the two span ten frames: if
    // they lie 0.16 s apart, the rate is 10 / 0.16 = 62.5.
    next_ = (next_ + 1) % ticks_.size();
    const std::chrono::duration<double> passed = now - ticks_[next_]; // the oldest one
    // An empty slot means that the ring isn't full yet. The number changes at most four times a
    // second.
    if (ticks_[next_] == Tick{} || passed.count() <= 0 || now - shown_since_ < 250ms) return;
    shown_since_ = now;
    shown_ = static_cast<double>(ticks_.size() - 1) / passed.count();
}

FrameLoop::FrameLoop(ClientContext& context)
    : context_(context),
      controllers_({.enabled = context.settings.controllers, .ignore_sensors = context.settings.ignore_sensors}),
      life_(context) {}

FrameLoop::~FrameLoop() {
    // A coroutine from co_spawn heeds only terminal cancellation unless it asks for more. The
    // completion handler then clears `runs_`, which ends the loop below; otherwise it gives up
    // after 300 turns of 10 ms, about three seconds.
    stop_.emit(asio::cancellation_type::terminal);
    // What the script is waiting for ends now; it is given a moment to tidy up.
    for (int turns = 0; runs_ && turns < 300; ++turns) {
        // An io context that has run out of work counts as stopped, and would run nothing more
        // without this.
        context_.io.restart();
        context_.io.run_for(10ms);
    }
    // What it sent while it did so still leaves.
    context_.io.restart();
    context_.io.poll();
}

void FrameLoop::start(asio::awaitable<void> script) {
    runs_ = true;
    asio::co_spawn(context_.io, std::move(script),
                   asio::bind_cancellation_slot(stop_.slot(), [this](std::exception_ptr failure) {
                       runs_ = false;
                       // Null when the script ended well. What a cancelled script leaves here in
                       // the destructor is thrown by nobody.
                       failure_ = failure;
                   }));
}

void FrameLoop::turn() {
    context_.io.restart();
    // A fast download always has more to be done, and would never let a frame be drawn.
    constexpr int MOST_HANDLERS = 256;
    // poll_one() runs a handler that is ready and doesn't wait for one, so the loop ends early
    // when there is nothing to do.
    for (int done = 0; done < MOST_HANDLERS && context_.io.poll_one() > 0;) ++done;
    // The exchange empties the field, so a failure is thrown once.
    if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
    context_.net.update();
    context_.audio.update(context_.clock.tick());
}

void FrameLoop::frame(const std::vector<Event>& events) {
    wake_up();
    update(events);
    if (is_seen()) draw();
    follow_text_field();
}

void FrameLoop::update(const std::vector<Event>& events) {
    const Tick now = context_.clock.tick();
    // Comes before the events, so they meet the screens that the script has just opened or closed.
    // If the script failed, this throws and the events of this frame are not handed out.
    turn();
    for (const Event& event : controllers_.translate(events, now)) {
        if (const std::optional<Event> meant = life_.handle(event, now)) hand_out(*meant);
    }
    life_.update(now);
    if (!in_background()) context_.screens.update(now, context_.window.canvas().size());
}

// While a machine sleeps, some drivers lose the pictures in the graphics memory, and may refuse new ones for a moment
// afterwards. The tick may stand still meanwhile.
void FrameLoop::wake_up() {
    const Tick now = context_.clock.tick();
    const WallTime time = context_.clock.wall(), before = std::exchange(last_frame_, time);
    // The gap is measured by the wall clock, because the tick may have stood still: a last frame
    // at 12:00:00 and this one at 12:00:07 are 7 s apart, and the renewal is due at once. The
    // first frame has nothing to compare with. A clock that is set forward looks like a sleep, and
    // costs one renewal.
    if (before != WallTime() && time - before >= 5s) renew_at_ = now;
    if (now < renew_at_) return;
    const bool is_new = guarded("[WINDOW][WARN] after a sleep:",
                                [&] { context_.window.set_logical_size(context_.window.canvas().size()); });
    // Tick::max() means that nothing is due; after a failure the next try comes a second later.
    renew_at_ = is_new ? Tick::max() : now + 1s;
}

void FrameLoop::draw() {
    Canvas& canvas = context_.window.canvas();
    context_.screens.draw(canvas, context_.window.viewport());
    rate_.count(context_.clock.tick());
    diagnostics_.draw(canvas, rate_.frames_per_second());
    draw_frame_rate();
}

void FrameLoop::hand_out(const Event& event) {
    const bool pastes = event.kind == Event::Kind::key_down && event.key == Key('v') && (event.ctrl || event.meta);
    if (lets_all_go(event)) {
        for (const Event& mouse : finger_mouse_.let_go()) hand_out(mouse);
    }
    if (event.kind == Event::Kind::quit) {
        closed_ = true;
    } else if (event.kind == Event::Kind::close_window) {
        // Closing the game would be a flight which never fails.
        Battle* battle = context_.net.battle();
        // While the net is in a fight but has no battle yet, both are false and closing is
        // refused.
        const bool is_won = battle && battle->recap(), is_left = battle && battle->is_left(context_.clock.tick());
        if (context_.net.in_fight() && !is_won && !is_left) {
            const bool may_be_left = battle && battle->may_be_left();
            context_.net.panels().announcement =
                Announcement{.text = may_be_left ? "Close the game once more to leave the fight."
                                                 : "The game can't close during a fight."};
            return log_line("[QUIT][BLOCKED] Cannot exit during battle.");
        }
        closed_ = true;
    } else if (event.kind == Event::Kind::key_down && event.key == Key::f10) {
        if (!event.repeated) diagnostics_.toggle(rate_.frames_per_second());
    } else if (is_finger(event)) {
        hand_out_finger(event);
    } else if (pastes && text_field_) {
        // The clipboard takes the place of the key press, which the screens don't get to see.
        // Without a text field the same keys go to them as they are.
        Event text;
        text.kind = Event::Kind::text;
        text.text = context_.window.clipboard();
        context_.screens.handle(text, context_.window.viewport());
    } else {
        context_.screens.handle(event, context_.window.viewport());
    }
}

void FrameLoop::hand_out_finger(const Event& finger) {
    const Viewport viewport = context_.window.viewport();
    const bool used = context_.screens.use_finger(finger, viewport);
    if (!context_.settings.mobile) return; // the system makes a mouse of a finger
    // A finger that a screen has used is passed over, or the same touch would act a second time as
    // a mouse.
    for (const Event& mouse : used ? finger_mouse_.pass_over(finger.device) : finger_mouse_.translate(finger)) {
        hand_out(mouse);
    }
    // Nothing tells us when the player has put the keyboard away.
    if (finger.kind == Event::Kind::finger_down && text_field_ && viewport.hits(*text_field_, finger.at)) {
        context_.window.start_text_input(*text_field_);
    }
}

// Typing begins and ends with the field that it is for.
void FrameLoop::follow_text_field() {
    // In the background there is no field, so typing stops; on the return the field differs from
    // the stored one and typing starts again. A field that has moved starts it anew as well, with
    // its new place.
    const std::optional<Rect> field = in_background() ? std::nullopt : context_.screens.text_field();
    if (field == text_field_) return;
    text_field_ = field;
    if (field) {
        context_.window.start_text_input(*field);
    } else {
        context_.window.stop_text_input();
    }
}

void FrameLoop::draw_frame_rate() {
    if (!context_.net.logged_in() || !context_.options.is_on(option::SHOW_FPS)) return;
    const Font& font = context_.type.small;
    const std::string text = fmt::format("{:5.1f} fps", rate_.frames_per_second());
    Canvas& canvas = context_.window.canvas();
    canvas.fill(Rect(14, 14, font.width(text), font.height()).inset(-6), {0, 0, 0, 160});
    canvas.text(font, text, {14, 14}, WHITE);
}

void FrameLoop::pace() {
    constexpr int UNSEEN = 20;
    const Tick now = tick_now();
    const int limit = is_seen() ? context_.settings.frame_limit : UNSEEN;
    // A limit, or the 20 frames a second of an unseen game, goes before vsync. With neither a
    // limit nor vsync there is no wait at all.
    if (limit > 0) return std::this_thread::sleep_until(pace_.next(now, limit));
    if (!context_.settings.window.vsync) return;
    const int rate = context_.window.screen_rate();
    // At 60 frames a second, 60 in a row that each come less than 900 / 60 = 15 ms after the last
    // one prove that the driver doesn't wait. The answer then stays false, and the sleep below
    // sets the pace from there on.
    if (pace_.driver_waits(now, rate)) return;
    context_.window.stop_waiting(); // two who wait would hinder one another
    std::this_thread::sleep_until(pace_.next(now, rate));
}

} // namespace qm
