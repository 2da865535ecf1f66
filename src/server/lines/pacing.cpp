#include "server/lines/pacing.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace qm {

std::int64_t step_spacing_ms(const LineDelay& latency, const ServerSettings& settings) {
    if (settings.move_min_interval_ms <= 0) return 0;
    double scale = 1.0;
    if (latency.rtt_ms > 0) scale -= std::min(0.68, std::max(0.0, (latency.rtt_ms - 130) / 560));
    if (latency.jitter_ms > 0) scale -= std::min(0.2, latency.jitter_ms / 520);
    scale = std::clamp(scale, 0.28, 1.0);
    return std::max<std::int64_t>(5, round_even(static_cast<double>(settings.move_min_interval_ms) * scale));
}

std::int64_t rewind_window_ms(const LineDelay& latency) {
    if (latency.rtt_ms >= 320 || latency.jitter_ms >= 140) return 55;
    if (latency.rtt_ms >= 230 || latency.jitter_ms >= 90) return 68;
    if (latency.rtt_ms >= 170 || latency.jitter_ms >= 60) return 82;
    return 110;
}

std::int64_t move_interval_ms(std::size_t waiting_bytes, const ServerSettings& settings) {
    const std::int64_t base = std::max<std::int64_t>(0, settings.move_coalesce_interval_ms);
    const auto waiting = static_cast<std::int64_t>(waiting_bytes);
    if (settings.write_buffer_high <= 0 || waiting <= settings.write_buffer_high) return base;
    const double stretch = static_cast<double>(waiting) / static_cast<double>(settings.write_buffer_high);
    return static_cast<std::int64_t>(static_cast<double>(base) * std::min(4.0, stretch));
}

std::int64_t turn_pause_ms(std::vector<double> rtts_ms, const ServerSettings& settings) {
    constexpr std::int64_t AN_HOUR_MS = 3'600'000; // beyond which no clock has to count
    const std::int64_t base = std::clamp<std::int64_t>(settings.battle_action_delay_ms, 0, AN_HOUR_MS);
    std::erase_if(rtts_ms, [](double rtt) { return rtt <= 0; });
    if (base == 0 || rtts_ms.empty()) return base;
    std::sort(rtts_ms.begin(), rtts_ms.end());
    const double slow = rtts_ms[static_cast<std::size_t>(round_even(static_cast<double>(rtts_ms.size() - 1) * 0.75))];
    const auto whole = static_cast<double>(base);
    return static_cast<std::int64_t>(std::max(120.0, whole - std::min(whole * 0.55, slow * 0.35)));
}

void add_latency_sample(LineDelay& latency, double sample_ms) {
    sample_ms = std::max(1.0, sample_ms);
    if (latency.rtt_ms <= 0) {
        latency = {sample_ms, 0};
    } else {
        const double off = std::abs(sample_ms - latency.rtt_ms);
        latency.rtt_ms = 0.8 * latency.rtt_ms + 0.2 * sample_ms;
        latency.jitter_ms = 0.85 * latency.jitter_ms + 0.15 * off;
    }
    latency.rtt_ms = std::clamp(latency.rtt_ms, 1.0, 5000.0);
    latency.jitter_ms = std::clamp(latency.jitter_ms, 0.0, 3000.0);
}

} // namespace qm
