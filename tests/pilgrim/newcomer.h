#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "pilgrim/diary.h"
#include "pilgrim/questbook.h"
#include "pilgrim/shopper.h"

namespace qm {

// The pilgrim's sister. She has never seen the world, and knows of it only what she is told: she speaks to everybody in
// town once, and goes where they say. So she gets lost as soon as they don't say enough.
class Newcomer {
public:
    Newcomer(Body& body, const Atlas& atlas, Diary& diary, Fencer& fencer);

    // Until she has done so many quests of the story.
    asio::awaitable<void> go_on_until(int done);

    // Since her first step. Zero: not yet.
    struct Times {
        std::chrono::milliseconds has_a_quest{}, meets_its_monster{}, is_paid{};
    };
    const Times& times() const { return times_; }

private:
    std::chrono::milliseconds since_beginning();
    asio::awaitable<void> ask_around();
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
    Random random_{1}; // her own
    const Tick began_;
    Times times_;
    std::vector<std::string> heard_; // sentence by sentence
    int done_ = 0;
};

} // namespace qm
