#pragma once

#include <map>
#include <string>

#include "pilgrim/body.h"

namespace qm {

// His part in the fights: he looks at what each choice would do, and takes the best one. It also gets him past what
// follows a fight: the recap, a defeat, the question of level 10.
class Fencer {
public:
    struct Report {
        MapId map;
        std::map<std::string, int> enemies; // by their names
        std::chrono::milliseconds lasted{};
        bool won = false, had_a_turn = false;
        bool asked_for = false;         // by a quest
        double lost = 0;                // of his hit points, as a share of them; what he drinks doesn't count
        std::vector<std::string> story; // blow by blow
    };

    // Who is plain uses none of his abilities, as good as they may be: he attacks, boosts and drinks.
    Fencer(Body& body, bool plain) : is_plain(plain), body_(body), random_(1) {}
    const bool is_plain;

    // Goes on for as long as the pilgrim lives.
    asio::awaitable<void> stand_ready();
    // Whether a quest asks for this monster.
    std::function<bool(const std::string&)> wants;
    // Is told of each fight that is over.
    std::function<void(const Report&)> on_end;

private:
    asio::awaitable<void> fight();
    asio::awaitable<void> take_turn();
    asio::awaitable<void> go_to_entry(std::string_view text);

    Body& body_;
    Random random_; // his own: thinking takes none of the game's chance
};

} // namespace qm
