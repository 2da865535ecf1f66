/*
 * Times the flashes of a storm and the thunder that lags behind them. Each strike sets three times
 * at once: its own end, the sound after 250 to 700 ms, and the next strike 12 to 26 seconds on.
 * Since that pause is longer than the lag, one slot for thunder is enough.
 */
#include "world/sky/lightning.h"

#include <utility>

#include "base/numbers.h"

namespace qm {
namespace {

constexpr std::string_view THUNDERS[] = {"thunder1", "thunder2", "thunder3"};

std::vector<PointF> new_bolt(const SkyStep& step, Size screen) {
    const auto part = [](double of, int length) { return int(of * length); };
    int x = step.whole(part(0.15, screen.w), part(0.85, screen.w)), y = -20;
    const int ground = step.whole(part(0.6, screen.h), std::max(part(0.7, screen.h), screen.h - 20));
    // With the ground at 500 and 8 bends, `drop` is 540 / 9 = 60, and each bend goes 36 to 66
    // pixels down.
    const int bends = step.whole(6, 10), drop = std::max(40, (ground + 40) / (bends + 1));
    std::vector<PointF> bolt{{float(x), float(y)}};
    for (int i = 0; i < bends && y < ground; ++i) {
        y += step.whole(part(0.6, drop), part(1.1, drop));
        x = bound(x + step.whole(-35, 35), 10, screen.w - 10);
        bolt.push_back({float(x), float(y)});
    }
    bolt.push_back({float(x), float(ground)});
    return bolt;
}

} // namespace

std::optional<std::string_view> Lightning::update(const SkyStep& step, bool storm, Size screen) {
    const double now = step.now_ms;
    std::optional<std::string_view> heard;
    // Emptied as it is read, so that each thunder is heard once.
    if (thunder_ && now >= thunder_->due_ms) heard = std::exchange(thunder_, std::nullopt)->sound;
    if (strike_ && (!storm || now >= strike_->ends_ms)) strike_.reset();

    if (!storm) {
        // The next storm waits 8 to 16 seconds again before its first strike.
        next_ms_.reset();
    } else if (!next_ms_) {
        next_ms_ = now + step.whole(8'000, 16'000);
    } else if (now >= *next_ms_) {
        strike_ = Strike{now, now + step.whole(140, 260), step.whole(180, 220), new_bolt(step, screen)};
        thunder_ = Thunder{now + step.whole(250, 700), THUNDERS[step.whole(0, 2)]};
        next_ms_ = now + step.whole(12'000, 26'000);
    }
    return heard;
}

} // namespace qm
