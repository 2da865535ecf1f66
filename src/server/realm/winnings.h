#pragma once

#include <cstdint>
#include <deque>
#include <limits>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "base/json.h"

namespace qm {

// What a victory brings, to one member or to all. Each client adds its player's share by itself and reports what he has
// then.
struct Winnings {
    std::int64_t exp = 0, gold = 0;
    json::array loot;

    bool empty() const { return exp == 0 && gold == 0 && loot.empty(); }
};

// The shares that no report has told of yet: whoever loses his line before gets them from the server.
//
// A report may have left before the news of a victory came, and with it there may be another victory on the way. So a
// numbered change, which may be empty, goes ahead of each victory, and only a report that knows of it tells of the
// share.
class UnreportedWinnings {
public:
    void add(const std::string& player, Winnings share, std::int64_t change_ahead) {
        std::deque<Entry>& shares = of_player_[player];
        shares.push_back({std::move(share), change_ahead});
        if (shares.size() > MOST) shares.pop_front();
    }

    // A client reports gold, experience and bag whole, so each of them that the report holds has its part of the share
    // in it. Returns the part that was reported in vain, because the report's gold and bag don't count.
    Winnings reported(const std::string& player, const json::object& report, bool belongings_count) {
        Winnings lost;
        const auto his = of_player_.find(player);
        if (his == of_player_.end()) return lost;
        const std::int64_t seen = int_or(report, "changes_seen", std::numeric_limits<std::int64_t>::max());
        for (Entry& entry : his->second) {
            if (entry.change_ahead > seen) break;
            if (report.contains("exp")) entry.share.exp = 0;
            if (report.contains("gold")) lost.gold += std::exchange(entry.share.gold, 0);
            if (!report.contains("inventory")) continue;
            for (json::value& item : std::exchange(entry.share.loot, {})) lost.loot.push_back(std::move(item));
        }
        std::erase_if(his->second, [](const Entry& entry) { return entry.share.empty(); });
        if (his->second.empty()) of_player_.erase(his);
        return belongings_count ? Winnings() : lost;
    }

    // All shares that are left, added up. The caller has to pay them.
    Winnings take(const std::string& player) {
        Winnings sum;
        const auto his = of_player_.extract(player);
        if (!his) return sum;
        for (Entry& entry : his.mapped()) {
            sum.exp += entry.share.exp;
            sum.gold += entry.share.gold;
            for (json::value& item : entry.share.loot) sum.loot.push_back(std::move(item));
        }
        return sum;
    }

private:
    // Nobody's line stands still for so many fights. Whoever reports nothing on purpose fills no memory.
    static constexpr std::size_t MOST = 50;

    struct Entry {
        Winnings share;
        std::int64_t change_ahead;
    };
    std::unordered_map<std::string, std::deque<Entry>> of_player_; // the oldest first
};

} // namespace qm
