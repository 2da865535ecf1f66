#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"
#include "model/tile.h"

namespace qm {

// What floats over players' heads for a moment: the line that somebody said to those around him, and that he has
// reached a level. Players are named by their ids, since they may leave meanwhile.
class Overheads {
public:
    static constexpr auto BUBBLE_TIME = 5s;
    static constexpr auto LEVEL_UP_TIME = 1500ms;

    struct Bubble {
        std::string text;
        Tick said;
    };
    struct LevelUp {
        std::string player_id;
        Tile tile;                // where it stays when he is gone
        std::optional<Tick> born; // in the first frame that shows it, so that none goes by behind a fight
    };

    // Takes the place of his last line. Without a text he has no bubble.
    void say(const std::string& player_id, std::string_view text, Tick now);
    void level_up(std::string player_id, Tile tile);
    // Forgets what has had its time.
    void update(Tick now);

    const std::map<std::string, Bubble>& bubbles() const { return bubbles_; }
    const std::vector<LevelUp>& level_ups() const { return level_ups_; }
    Tick::duration age(const LevelUp& level_up) const { return now_ - level_up.born.value_or(now_); }

private:
    std::map<std::string, Bubble> bubbles_;
    std::vector<LevelUp> level_ups_;
    Tick now_;
};

} // namespace qm
