#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/clock.h"
#include "model/tile.h"

namespace qm {

// What floats over players' heads for a moment: the line that somebody said to those around him, that he has
// reached a level, and what came of his work. Players are named by their ids, since they may leave meanwhile.
class Overheads {
public:
    static constexpr auto BUBBLE_TIME = 5s;
    static constexpr auto LEVEL_UP_TIME = 1500ms;
    static constexpr auto POPUP_TIME = 1400ms;

    struct Bubble {
        std::string text;
        Tick said;
    };
    struct LevelUp {
        std::string player_id;
        Tile tile;                // where it stays when he is gone
        std::optional<Tick> born; // nothing: in the first frame that shows it, so that it doesn't go by behind a fight
    };
    struct Popup {
        std::string player_id, text;
        bool success;
        Tick born;
    };

    // Puts a line over the player, in place of his last one. Without a text he has no bubble.
    void say(const std::string& player_id, std::string_view text, Tick now);
    void level_up(LevelUp one) { level_ups_.push_back(std::move(one)); }
    void add_profession_popup(Popup popup) { popups_.push_back(std::move(popup)); }
    // The map is another now, and no place for the levels of those who stayed behind.
    void forget_levels_but(std::string_view player_id);
    // Forgets what has had its time.
    void update(Tick now);

    const std::map<std::string, Bubble>& bubbles() const { return bubbles_; }
    const std::vector<LevelUp>& level_ups() const { return level_ups_; }
    const std::vector<Popup>& popups() const { return popups_; }
    Tick::duration age(const LevelUp& level_up) const { return now_ - level_up.born.value_or(now_); }

private:
    std::map<std::string, Bubble> bubbles_;
    std::vector<LevelUp> level_ups_;
    std::vector<Popup> popups_;
    Tick now_;
};

} // namespace qm
