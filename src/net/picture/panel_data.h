#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/json.h"

namespace qm {

// What the server reports for the panels that show it. They read it when they draw; `revision` grows with each report.

struct QuestLog {
    json::object definitions; // by quest id
    std::vector<std::string> daily;
    json::object state{{"active", json::object()}, {"completed", json::object()}};
    std::uint32_t revision = 0;

    void read_definitions(const json::object& packet);
    void read_state(const json::value* state);
};

struct Market {
    json::array listings;
    std::string message; // how the last action ended
    std::uint32_t revision = 0;
};

struct Leaderboard {
    json::object boards;
    std::int64_t made_ms = 0; // by the server's clock
    std::uint32_t revision = 0;
};

struct FriendRequest {
    std::string from, name;
    bool operator==(const FriendRequest&) const = default;
};

struct PanelData {
    QuestLog quests;
    Market market;
    Leaderboard leaderboard;
    std::vector<FriendRequest> friend_requests; // unanswered; whoever answers one takes it out
};

} // namespace qm
