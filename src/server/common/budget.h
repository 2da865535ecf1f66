#pragma once

#include <algorithm>
#include <chrono>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/clock.h"

namespace qm {

// A rate limiter: how much of one kind of work each account or address may cause, so much at once and one more after
// each pause. It outlives the connection, so that nobody gets more by coming again.
//
//   Budget chat{10, 500ms};
//   if (const auto wait = chat.spend("mira", now); wait > 0ms) return tell_her_to_wait(wait);
class Budget {
public:
    Budget() : Budget(1, 0ms) {} // without end
    Budget(int at_once, std::chrono::milliseconds pause) : most_(at_once * pause), pause_(pause) {}
    std::chrono::milliseconds pause() const { return pause_; }

    // How long `who` has to wait until he may spend one; 0 when he may now.
    std::chrono::milliseconds wait(std::string_view who, Tick now) const {
        const auto entry = whole_again_.find(std::string(who));
        if (entry == whole_again_.end()) return {};
        return std::max(0ms, std::chrono::ceil<std::chrono::milliseconds>(entry->second + pause_ - most_ - now));
    }
    // Lets `who` spend one when he may now, and returns 0; else how long he has to wait.
    std::chrono::milliseconds spend(std::string_view who, Tick now) {
        least_left_ = std::min(least_left_, left(who, now));
        if (const auto rest = wait(who, now); rest > 0ms) return rest;
        forget_the_idle(now);
        Tick& whole_again = whole_again_[std::string(who)];
        whole_again = std::max(whole_again, now) + pause_;
        return {};
    }
    // The least that anybody still had when he came to spend one, as a part of the whole.
    double least_left() const { return least_left_; }

    // How many `who` has spent that the pauses since haven't given back.
    int spent(std::string_view who, Tick now) const {
        const auto entry = whole_again_.find(std::string(who));
        if (entry == whole_again_.end() || entry->second <= now) return 0;
        return static_cast<int>((entry->second - now + pause_ - Tick::duration(1)) / pause_);
    }
    // Gives `who` back what he spent last, for it didn't count.
    void give_back(std::string_view who) {
        if (const auto entry = whole_again_.find(std::string(who)); entry != whole_again_.end())
            entry->second -= pause_;
    }

private:
    double left(std::string_view who, Tick now) const {
        const auto entry = whole_again_.find(std::string(who));
        if (entry == whole_again_.end() || entry->second <= now) return 1;
        return 1 - std::chrono::duration<double>(entry->second - now) / most_;
    }
    void forget_the_idle(Tick now) {
        if (now < next_sweep_) return;
        std::erase_if(whole_again_, [now](const auto& entry) { return entry.second <= now; });
        next_sweep_ = now + most_;
    }

    std::chrono::milliseconds most_, pause_;
    std::unordered_map<std::string, Tick> whole_again_; // when each of them has everything back
    Tick next_sweep_{};
    double least_left_ = 1;
};

} // namespace qm
