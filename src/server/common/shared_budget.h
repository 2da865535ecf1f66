#pragma once

#include "server/common/address.h"
#include "server/common/budget.h"

namespace qm {

// How much of one kind of work each player may cause, and beside it all who come from his address: that may be a whole
// school's, and many accounts of one person get little more by it than one. The server's own machine may stand for all
// players of a tunnel, so there only the player counts.
class SharedBudget {
public:
    // Whoever spends one no more often than `seldom` needs nothing of what his neighbours may have spent.
    SharedBudget(Budget each, Budget address, std::chrono::milliseconds seldom = 0ms)
        : each_(std::move(each)), address_(std::move(address)), seldom_(1, seldom) {}

    // Lets the player spend one when he may now, and returns 0; else how long he has to wait. Who is offline has no
    // address. What concerns some `matter` is counted for each by itself.
    std::chrono::milliseconds spend(std::string_view player, std::string_view ip, Tick now,
                                    std::string_view matter = "") {
        const std::string his = key(player, matter);
        const bool has_neighbours = !ip.empty() && !is_this_machine(ip);
        if (has_neighbours && each_.wait(his, now) == 0ms && !is_seldom(his, now)) {
            if (const auto wait = address_.spend(key(ip, matter), now); wait > 0ms) return wait;
        }
        return each_.spend(his, now);
    }

    double least_left() const { return std::min(each_.least_left(), address_.least_left()); }

private:
    static std::string key(std::string_view who, std::string_view matter) {
        return matter.empty() ? std::string(who) : std::string(who).append(" ").append(matter);
    }
    bool is_seldom(const std::string& player, Tick now) {
        return seldom_.pause() > 0ms && seldom_.spend(player, now) == 0ms;
    }

    Budget each_, address_, seldom_;
};

} // namespace qm
