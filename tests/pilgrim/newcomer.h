#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "pilgrim/craftsman.h"
#include "pilgrim/diary.h"
#include "pilgrim/questbook.h"
#include "pilgrim/shopper.h"

namespace qm {

// The pilgrim's sister, or his brother. They have never seen the world, and know of it only what they are told: she
// speaks to everybody in town once, and goes where they say. So she gets lost as soon as they don't say enough.
class Newcomer {
public:
    Newcomer(Body& body, const Atlas& atlas, Diary& diary, Fencer& fencer);

    // Until she has done so many quests of the story.
    asio::awaitable<void> go_on_until(int done);
    // This is the brother. He asks how one earns one's bread, and does it until somebody pays him for his first work.
    asio::awaitable<void> learn_a_trade();

    // Since her first step. Zero: not yet.
    struct Times {
        std::chrono::milliseconds has_a_quest{}, meets_its_monster{}, is_paid{};
        std::chrono::milliseconds has_ore{}, has_an_ingot{}, has_sold_it{};
    };
    const Times& times() const { return times_; }

private:
    std::chrono::milliseconds since_beginning();
    // Everybody, or until she has heard enough.
    asio::awaitable<void> ask_around(const std::function<bool()>& is_enough = {});
    asio::awaitable<void> visit_giver();
    asio::awaitable<void> get_ready(std::string_view monster);
    asio::awaitable<void> hunt(std::string monster);
    asio::awaitable<void> take_road(int number);

    // The first sentence that has both words in it; empty when nobody has said one.
    std::string heard_of(std::string_view one, std::string_view other) const;
    // How many maps to the east it lives. Throws Stuck when nobody has said so.
    int road_to(std::string_view monster) const;
    std::string next_prey();

    Body& body_;
    const Atlas& atlas_;
    Diary& diary_;
    Traveller traveller_;
    Belongings belongings_;
    Questbook quests_;
    Shopper shopper_;
    Craftsman craftsman_;
    Random random_{1}; // her own
    const Tick began_;
    Times times_;
    std::vector<std::string> heard_; // sentence by sentence
    int done_ = 0;
};

} // namespace qm
