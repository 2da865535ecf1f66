/*
 * Keeps the bubbles, level-ups and popups over players' heads, each with the time it began, and
 * drops them in `update`, once their time is over.
 */
#include "world/overheads.h"

#include "base/text.h"

namespace qm {

void Overheads::say(const std::string& player_id, std::string_view text, Tick now) {
    if (trim(text).empty()) {
        bubbles_.erase(player_id);
    } else {
        bubbles_[player_id] = {std::string(trim(text)), now};
    }
}

void Overheads::forget_levels_but(std::string_view player_id) {
    std::erase_if(level_ups_, [player_id](const LevelUp& one) { return one.player_id != player_id; });
}

void Overheads::update(Tick now) {
    now_ = now;
    // A new level-up begins its time here, at age zero. `age` reads `now_`, which therefore has to
    // be set before.
    for (LevelUp& one : level_ups_) one.born = one.born.value_or(now);
    std::erase_if(bubbles_, [now](const auto& entry) { return now - entry.second.said > BUBBLE_TIME; });
    std::erase_if(level_ups_, [this](const LevelUp& one) { return age(one) >= LEVEL_UP_TIME; });
    std::erase_if(popups_, [now](const Popup& one) { return now - one.born >= POPUP_TIME; });
}

} // namespace qm
