#include "app/fade_screen.h"

#include <algorithm>

namespace qm {

using namespace std::chrono_literals;

FadeScreen::FadeScreen(asio::io_context& io, const FadeOptions& options)
    : Asking(io),
      options_{options.fade_back, std::max(options.hold, 0ms), std::clamp(options.step, 1, 255),
               std::max(options.delay, 1ms)},
      steps_((254 + options_.step) / options_.step) {}

void FadeScreen::update(Tick now, Size) {
    if (!begin_) begin_ = now;
    const auto passed = now - *begin_;
    const auto dark_until = (steps_ + 1) * options_.delay + options_.hold;
    int level = static_cast<int>(std::min<std::int64_t>(passed / options_.delay, steps_));
    if (passed >= dark_until) {
        const std::int64_t back = (passed - dark_until) / options_.delay;
        if (options_.fade_back) level = static_cast<int>(std::max<std::int64_t>(0, steps_ - 1 - back));
        if ((!options_.fade_back || back >= steps_) && !answered()) give(true);
    }
    darkness_ = std::min(255, level * options_.step);
}

void FadeScreen::draw(Canvas& canvas, const Pointer&) {
    canvas.fill(canvas.area(), {0, 0, 0, static_cast<std::uint8_t>(darkness_)});
}

} // namespace qm
