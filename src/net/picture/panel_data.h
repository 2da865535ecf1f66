#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "base/json.h"
#include "net/picture/leaderboard.h"
#include "net/picture/market.h"
#include "net/picture/quest_log.h"

namespace qm {

// What the server reports for the panels that show it. They read it when they draw; `revision` grows with each report.

struct Announcement {
    std::string text;
    std::chrono::milliseconds lasts{6'000};
    Rgb color{255, 215, 0};
};

struct InnStay {
    struct Offer {
        std::string speaker, question; // of the priest; he may have no name
    };
    std::optional<Offer> offer;
    std::uint32_t rests = 0; // nights that were paid for him
    std::string morning;     // what is said after the last one
};

struct FriendRequest {
    std::string from, name;
    bool operator==(const FriendRequest&) const = default;
};

struct PartyInvitation {
    std::string from;
    Tick until; // the server takes an answer as long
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
    // All lines that wait, the oldest first.
    std::deque<ChatLine> take() { return std::exchange(lines_, {}); }

private:
    std::deque<ChatLine> lines_;
};

struct PanelData {
    ChatInbox chat;
    std::string farewell; // why the staff threw him out; the chat is gone too soon to show it, so the form does
    QuestLog quests;
    Market market;
    Leaderboard leaderboard;
    std::vector<FriendRequest> friend_requests; // unanswered; whoever answers one takes it out
    std::vector<PartyInvitation> invitations;   // unanswered, too; the newest is the last

    // These wait until their panel takes them.
    std::optional<Announcement> announcement;
    std::optional<std::string> status_message;
    std::optional<std::string> cosmetic_answer; // what came of choosing a skin or a familiar
    InnStay inn;
    std::deque<std::string> dialog_queue; // lines without a speaker, shown one after the other

    // Each line holds the player up, so only a few may wait.
    void queue_line(std::string line) {
        if (dialog_queue.size() < 4) dialog_queue.push_back(std::move(line));
    }
};

} // namespace qm
