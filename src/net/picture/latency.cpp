/*
 * Keeps running averages of the round trip and its jitter. After start, next_ping has to be asked
 * again and again: it hands out a numbered ping whenever the interval is over, and read_pong
 * matches the answer by that number and turns the time between into a sample. If answers stay away
 * for too long, next_ping also worsens the estimate.
 */
#include "net/picture/latency.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"

namespace qm {
namespace {

constexpr double WORST = 5'000;
constexpr auto FORGET_PING = std::chrono::seconds(12);
constexpr auto BETWEEN_WARNINGS = std::chrono::seconds(5);

double milliseconds(Tick::duration time) { return std::chrono::duration<double, std::milli>(time).count(); }

} // namespace

void Latency::add_sample(double sample) {
    // Written this way round, the test turns away NaN as well as 0 and negative numbers.
    if (!(sample > 0)) return;
    sample = std::clamp(sample, 1.0, WORST);
    if (round_trip_ <= 0) {
        round_trip_ = sample;
        jitter_ = 0;
        return;
    }
    // Jitter comes first because it is measured against the old average. From a round trip of 100
    // and no jitter, a sample of 200 gives a jitter of 15 and then a round trip of 120.
    jitter_ = 0.85 * jitter_ + 0.15 * std::abs(sample - round_trip_);
    round_trip_ = 0.8 * round_trip_ + 0.2 * sample;
}

void Latency::start(Tick now) {
    round_trip_ = jitter_ = 0;
    running_ = true;
    sent_.clear();
    next_ping_ = last_pong_ = now;
    last_warning_ = {};
}

std::optional<json::object> Latency::next_ping(Tick now, WallTime wall) {
    if (!running_ || now < next_ping_) return std::nullopt;
    next_ping_ = now + pace_.ping_interval;
    std::erase_if(sent_, [now](const auto& ping) { return now - ping.second > FORGET_PING; });
    if (now - last_pong_ > pace_.pong_timeout) suspect(now);
    sent_[++seq_] = now;
    return json::object{{"type", "ping"}, {"seq", seq_}, {"client_ts", to_epoch_ms(wall)}};
}

void Latency::suspect(Tick now) {
    // Never lowers the estimate. With the default timeout of 16 s, twice the silence is far beyond
    // WORST, so this gives 5000.
    round_trip_ = std::max(round_trip_, std::min(WORST, std::max(650.0, 2 * milliseconds(now - last_pong_))));
    jitter_ = std::max(jitter_, 120.0);
    if (last_warning_ != Tick{} && now - last_warning_ < BETWEEN_WARNINGS) return;
    last_warning_ = now;
    log_line("[NET][PING][WARN] no pong for {:.0f}ms; forcing degraded latency profile",
             milliseconds(now - last_pong_));
}

void Latency::read_pong(const json::object& packet, Tick now, WallTime wall) {
    last_pong_ = now;
    if (const auto ping = sent_.find(int_or(packet, "seq", 0)); ping != sent_.end()) {
        add_sample(std::max(1.0, milliseconds(now - ping->second)));
        // Once erased, a ping can't be matched by a second pong with its number.
        sent_.erase(ping);
    } else if (const std::int64_t sent_at = int_or(packet, "client_ts", 0); sent_at > 0) {
        add_sample(std::max(1.0, static_cast<double>(to_epoch_ms(wall) - sent_at)));
    }
}

} // namespace qm
