#include "app/immersive_screen.h"

#include <stdexcept>

#include "base/log.h"

namespace qm {
namespace {

constexpr auto PAUSE_BETWEEN_REQUESTS = 500ms;
constexpr int USUAL_SENSOR_LANDSCAPE = 6;
constexpr int FIRST_SDK_WITH_CUTOUT = 28;
constexpr unsigned WITHOUT_BARS = Activity::layout_stable | Activity::layout_hide_navigation |
                                  Activity::layout_fullscreen | Activity::hide_navigation | Activity::fullscreen |
                                  Activity::immersive_sticky;

// What one maker's phone refuses is no reason to go without the rest.
template <class Step>
void attempt(Step step) {
    try {
        step();
    } catch (const std::exception&) {
    }
}

// On Android's own thread: it touches nothing of the client's.
void take_whole_screen(Activity& activity, int orientation, bool has_cutout) {
    bool is_there = false;
    attempt([&] { is_there = activity.exists(); });
    if (!is_there) return;
    attempt([&] {
        if (activity.requested_orientation() != orientation) activity.request_orientation(orientation);
    });
    bool has_window = false;
    attempt([&] { has_window = activity.has_window(); });
    if (!has_window) return;
    attempt([&] {
        activity.set_window_flag(Activity::WindowFlag::force_not_fullscreen, false);
        activity.set_window_flag(Activity::WindowFlag::fullscreen, true);
    });
    attempt([&] { activity.set_system_ui(WITHOUT_BARS); });
    if (has_cutout) attempt([&] { activity.use_cutout_at_short_edges(); });
}

} // namespace

void ImmersiveScreen::request(std::string_view reason, Tick now) {
    if (!wanted_ || (last_ && now - *last_ < PAUSE_BETWEEN_REQUESTS)) return;
    last_ = now;
    guarded(fmt::format("[MOBILE][ANDROID][WARN] immersive request failed ({}):", reason), [&] {
        Activity* activity = system_.activity();
        if (!activity) throw std::runtime_error("there is no way to the activity");
        const int orientation = activity->sensor_landscape().value_or(USUAL_SENSOR_LANDSCAPE);
        const bool has_cutout = system_.version().value_or(System::Version{}).build >= FIRST_SDK_WITH_CUTOUT;
        const auto steps = [=] { take_whole_screen(*activity, orientation, has_cutout); };
        if (!activity->run_on_ui_thread(steps)) steps();
        log_line("[MOBILE][ANDROID] immersive fullscreen requested ({}) orientation_lock={}", reason, orientation);
    });
}

} // namespace qm
