#pragma once

#include <algorithm>
#include <atomic>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "walker.h"

namespace qm {

// Twenty honest players who walk, chat, report and fight on one map, each on an ordinary line.
class Crowd {
public:
    static constexpr int SIZE = 20;
    // Half of them share this address, and so do all visitors.
    static constexpr const char* ROUTER = "127.0.0.10";

    static std::vector<std::string> names();

    explicit Crowd(const MeasuredServer& server);

    template <class Over>
    void live_until(Over&& over) {
        for (; !over(); std::this_thread::sleep_for(1ms)) live(tick_now());
    }

    // Until the server has answered everybody. Whom it leaves waiting for the whole time has waited so long for a step.
    void wait_for_answers(std::chrono::seconds time);

    bool is_in_game() const {
        return std::ranges::all_of(players_, [](const Player& player) { return player.walker->in_game; });
    }
    auto thrown_out() const {
        return std::ranges::count_if(players_, [](const Player& player) { return player.walker->link.closed(); });
    }

    Counts counts;

private:
    struct Player {
        std::unique_ptr<Walker> walker;
        double read = 0; // of what his line could have brought
    };
    void live(Tick now);

    std::vector<Player> players_;
    Tick start_ = tick_now();
    std::vector<char> buffer_;
    std::minstd_rand chance_;
};

// These come to the login form one after the other.
std::vector<std::string> visitors();

// What they see there.
struct Logins {
    std::vector<double> ms;
    int refused = 0;
    std::string reason; // of the last refusal
};

// Goes on until somebody was answered who came when `is_over` was true.
Logins come_and_go(const MeasuredServer& server, const std::atomic<bool>& is_over);

} // namespace qm
