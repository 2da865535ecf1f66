#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "base/clock.h"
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

// As it was received: nothing in it is escaped or shortened.
struct ChatLine {
    std::string sender;    // as it is shown: with a staff member's tag, "Server", or "[System]" when none was given
    std::string sender_id; // empty when none was given
    std::string channel;   // in lower case; "global" when none was given
    std::string text;
    Tick heard;
};

// Lines wait here until somebody shows them: the first ones come before the game is on the screen.
class ChatInbox {
public:
    // As many as the chat's three tabs hold. Beyond it the oldest give way.
    static constexpr std::size_t MOST_LINES = 600;

    void add(ChatLine line);
    // All that wait, the oldest first.
    std::deque<ChatLine> take() { return std::exchange(lines_, {}); }

private:
    std::deque<ChatLine> lines_;
};

struct PanelData {
    ChatInbox chat;
    QuestLog quests;
    Market market;
    Leaderboard leaderboard;
    std::vector<FriendRequest> friend_requests; // unanswered; whoever answers one takes it out
};

} // namespace qm
