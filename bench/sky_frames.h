// What the sky adds to a frame: the fullest nights, the slowest frames, and what stays in memory.
#pragma once

#include <malloc.h>

#include "../tests/world/under_the_sky.h"
#include "best_time.h"

namespace qm {

// The times of many frames, each the best of three runs that are alike: whatever else the machine does only adds to
// one.
template <class Step>
std::vector<double> frame_times(const Assets& assets, const Outing& outing, int frames, Step step) {
    std::vector<double> times(std::size_t(frames), 1e12);
    for (int run = 0; run < 3; ++run) {
        UnderTheSky client(assets, outing);
        for (int i = 0; i < 200; ++i) client.frame(); // until everybody has been seen, and it rains
        for (int i = 0; i < frames; ++i) times[std::size_t(i)] = std::min(times[std::size_t(i)], step(client, i));
    }
    std::ranges::sort(times);
    return times;
}

inline void measure_sky_frames(const Assets& assets, double (*full_screen_blend)()) {
    const auto print = [&](const char* what, double time, double allowed) {
        report(what, time, "one full-screen blend of SDL", full_screen_blend(), allowed);
    };
    const auto usual = [&](const Outing& outing) {
        return frame_times(assets, outing, 200, [](UnderTheSky& client, int) { return client.frame(); })[100];
    };
    print("a clear day in town, 40 people", usual({"wendlemoor", 0.5, "none", Outing::plain}), 0.5);
    print("a stormy night there, 40 lanterns", usual({"wendlemoor", 0, "rain", Outing::lanterns}), 1.25);
    print("dusk there, with familiars, auras and trails", usual({"wendlemoor", 0.75, "rain", Outing::everything}), 2);
    print("caveroute3, 40 lanterns", usual({"caveroute3", 0, "none", Outing::lanterns}), 1);

    const auto walk = [](UnderTheSky& client, int frame) {
        if (frame % 14 == 0)
            (frame < 700 ? client.me().y : client.me().x) += frame < 700 && client.me().y > 12 ? -1 : 1;
        return client.frame();
    };
    print("the slowest frame of a walk at night",
          frame_times(assets, {"wendlemoor", 0, "snow", Outing::lanterns}, 1000, walk).back(), 3);
    const auto wait = [](UnderTheSky& client, int) { return client.frame(200ms); };
    print("the slowest frame of a whole dusk",
          frame_times(assets, {"wendlemoor", 0.695, "rain", Outing::lanterns}, 1000, wait).back(), 3);
}

inline void measure_sky_memory(const Assets& assets) {
    UnderTheSky client(assets, {"wendlemoor", 0.8, "snow", Outing::everything});
    // 1,000 of these are a day.
    const auto pass = [&client](int frames, const char* mode) {
        client.set_weather(mode, "spring");
        for (int i = 0; i < frames; ++i) client.frame(1800ms);
        const auto heap = ::mallinfo2();
        return double(heap.uordblks + heap.hblkhd) / (1 << 20);
    };
    pass(200, "snow");
    const double first_night = pass(200, "rain");
    for (const char* mode : {"none", "snow", "rain", "none"}) pass(200, mode);
    fmt::print("the first night leaves {:.2f} MB, a whole day more {:.2f} MB\n", first_night, pass(200, "rain"));

    UnderTheSky rainy(assets, {"wendlemoor", 0, "rain", Outing::lanterns});
    for (int i = 0; i < 10'000; ++i) rainy.pass(); // until drops have met each tile: one is unpacked when it is needed
    for (int i = 0; i < 200; ++i) rainy.frame();
    const std::uint64_t made = rainy.made();
    for (int i = 0; i < 100; ++i) rainy.frame();
    fmt::print("100 frames of night and rain make {} images and texts (at most 0)\n", rainy.made() - made);

    UnderTheSky cave(assets, {"caveroute3", 0, "none", Outing::lanterns});
    for (int i = 0; i < 48 * 9; ++i) {
        cave.me().x = i % 48;
        cave.me().y = i / 48 * 4;
        cave.frame();
    }
    fmt::print("all over caveroute3 the night keeps {:.2f} screens (at most 6)\n", cave.screens_kept());
}

} // namespace qm
