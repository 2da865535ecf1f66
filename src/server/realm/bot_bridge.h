#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <string_view>

namespace qm {

// Where the bot listens, below its address. Each is named like its path.
enum class BotPath { game_log, malformed, playertransition, logevent };

// The way to the community's chat bot, a program of its own beside the server. Posts leave one at a time and in order,
// from a thread that touches nothing of the game; whatever the bot does, nobody waits for it, and nothing is retried.
class BotBridge {
public:
    static constexpr auto TIME_FOR_A_POST = std::chrono::seconds(3);
    static constexpr auto TIME_AT_THE_END = std::chrono::seconds(1);
    static constexpr std::size_t MOST_WAITING = 1000; // beyond that the oldest are dropped

    // With an empty address there is no bot. Throws for anything else that is no http:// address.
    explicit BotBridge(std::string_view url);
    ~BotBridge();

    void post(BotPath path, std::string_view text);

private:
    class Courier;
    std::shared_ptr<Courier> courier_; // shared with its thread
};

} // namespace qm
