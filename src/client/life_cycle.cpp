/*
 * Follows what a phone's system does to the game. handle() sees an event before the screens do,
 * and may let it through, swallow it or put another in its place; update() comes after the events
 * and fits the picture to the window. Both look at whether the game is in the background, and a
 * few points in time keep repeated requests apart. Outside mobile mode events pass unchanged and
 * the picture is left alone.
 */
#include "client/life_cycle.h"

#include "app/client_context.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/settings.h"
#include "ui/presses.h"

namespace qm {
namespace {

using Kind = Event::Kind;

constexpr int NARROWEST = 960, WIDEST = 8'192;
constexpr auto REFRESH_PAUSE = 250ms, FORCED_REFRESH_PAUSE = 800ms;
// Some phones follow their Back key with a request to close.
constexpr auto BACK_GUARD = 450ms;

} // namespace

Size mobile_logical_size(Size window, Size base) {
    // An empty window gives no shape to follow, and perhaps no height to divide by.
    if (window.empty()) return base;
    // With a base of 1280x720, a window of 2400x1080 gives 720 * 2400 / 1080 = 1600. An upright
    // one of 1080x2400 would give 324 and is raised to 960. An odd width grows by one, which can't
    // pass the upper bound, as that is even.
    const auto width = int(bound<std::int64_t>(round_even(double(base.h) * window.w / window.h), NARROWEST, WIDEST));
    return {width + width % 2, base.h};
}

LifeCycle::LifeCycle(ClientContext& context)
    : context_(context), immersive_(*context.settings.system, context.settings.mobile) {
    const ClientSettings& settings = context.settings;
    log_line("[INIT][RUNTIME] platform={} android_runtime={} mobile_mode={}", settings.system->name(), settings.android,
             settings.mobile);
    if (!settings.mobile) return;
    log_line("[MOBILE] enabled touch profile (target_fps={}, low_fx={})", settings.frame_limit, settings.light_effects);
    // Comes before the refresh, which takes the size of the picture from the window.
    if (!settings.window.hidden) context.window.set_fullscreen(true);
    immersive_.request("display-init", context.clock.tick());
    refresh_picture("display-init", {});
    if (!settings.window.opengl && flag_setting("QM_USE_OPENGL", true)) {
        log_line("[INIT] OpenGL auto-disabled for mobile mode (set QM_USE_OPENGL=1 to force).");
    }
    const Size size = context.window.canvas().size(), window = context.window.size();
    log_line("[INIT][MOBILE] vsync={} logical={}x{} window={}x{} scaled=yes", settings.window.vsync ? "on" : "off",
             size.w, size.h, window.w, window.h);
}

std::optional<Event> LifeCycle::handle(const Event& event, Tick now) {
    if (!context_.settings.mobile) return event;
    switch (event.kind) {
        case Kind::quit:
        case Kind::close_window:
            // Nobody but Android would ever bring the game back.
            return context_.settings.android ? asked_to_close(now) : event;
        case Kind::to_background:
            go_to_background();
            return event;
        case Kind::to_foreground:
            come_to_foreground(now);
            return event;
        case Kind::focus_gained:
        case Kind::shown:
        case Kind::resized:
            immersive_.request("focus-gained", now);
            return event;
        default:
            break;
    }
    // The kinds above have already returned, so keys, fingers and the rest are what is dropped
    // here.
    if (in_background_) return std::nullopt;
    const bool goes_back = pressed(event) == Key::escape || pressed(event) == Key::app_back;
    // Back still goes on to the screens and takes its step there. If it comes at 10.00 s, a
    // request to close at 10.20 s is ignored, since the guard lasts until 10.45 s; without it one
    // press would count twice.
    if (goes_back && context_.screens.has_step_back()) back_guard_until_ = now + BACK_GUARD;
    return event;
}

std::optional<Event> LifeCycle::asked_to_close(Tick now) {
    if (now < back_guard_until_ || in_background_) return std::nullopt;
    if (context_.screens.has_step_back()) {
        back_guard_until_ = now + BACK_GUARD;
        // Both halves of the key are sent, so that no screen takes it for held.
        for (const Kind kind : {Kind::key_down, Kind::key_up}) {
            context_.screens.handle({.kind = kind, .key = Key::app_back}, context_.window.viewport());
        }
        return std::nullopt;
    }
    go_to_background();
    // Takes the place of the request to close, so the frame loop doesn't end the game.
    return Event{.kind = Kind::to_background};
}

void LifeCycle::go_to_background() {
    // The system's own event may follow a request that has already put the game here; it then
    // changes and logs nothing.
    if (!std::exchange(in_background_, true)) log_line("[MOBILE][LIFECYCLE] -> background");
}

void LifeCycle::come_to_foreground(Tick now) {
    immersive_.request("foreground", now);
    if (!std::exchange(in_background_, false)) return;
    log_line("[MOBILE][LIFECYCLE] -> foreground");
    // The game is out of the background by now, so skipping the refresh doesn't hold it up.
    if (now < next_forced_refresh_) return;
    next_forced_refresh_ = now + FORCED_REFRESH_PAUSE;
    refresh_picture("foreground", now); // the system may have taken its memory meanwhile
}

// A screen that is being turned has many sizes. Those within the pause are passed over, but the last one is not lost.
void LifeCycle::update(Tick now) {
    if (!context_.settings.mobile || in_background_ || now < next_refresh_) return;
    // No resize is stored: the window is compared with the canvas each time, so a size that came
    // during the pause is found after it.
    if (wanted_size() != context_.window.canvas().size()) refresh_picture("resized", now);
}

Size LifeCycle::wanted_size() const {
    return mobile_logical_size(context_.window.size(), context_.settings.window.logical);
}

void LifeCycle::refresh_picture(std::string_view reason, Tick now) {
    next_refresh_ = now + REFRESH_PAUSE;
    const Size size = wanted_size(), window = context_.window.size();
    if (!guarded("[MOBILE][RESUME][WARN] refresh failed:", [&] { context_.window.set_logical_size(size); })) {
        // Without the longer pause, update() would try and fail again four times a second. A
        // return to the foreground doesn't look at this mark and may try sooner.
        next_refresh_ = now + 10s;
        return;
    }
    log_line("[MOBILE][RESUME] display refresh reason={} logical={}x{} window={}x{}", reason, size.w, size.h, window.w,
             window.h);
}

} // namespace qm
