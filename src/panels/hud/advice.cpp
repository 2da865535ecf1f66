#include "panels/hud/advice.h"

#include <fmt/format.h>

#include "characters/skill_points.h"
#include "play/play.h"
#include "world/world.h"

namespace qm {
namespace {

constexpr std::int64_t KNOWS_DOORS_FROM = 4; // level

// Whether the player goes where the monsters are, and has nothing but his fists.
bool leaves_unprepared(const Play& play) {
    const Player& me = play.player();
    if (me.level > 1 || !me.magic.empty() || !me.skills.empty()) return false;
    return play.world.map().id() != STARTING_TOWN && !play.world.map().nature().always_day &&
           get_skill_points_available(me) > 0;
}

std::string news_of_level(const Player& me) {
    return fmt::format("You have reached level {}! Skill points to spend, under Menu > Skills: {}.", me.level,
                       get_skill_points_available(me));
}

} // namespace

void Advice::update(Tick) {
    const std::int64_t level = play_.player().level;
    if (level > std::exchange(level_, level)) play_.show_party_message(news_of_level(play_.player()));
    if (play_.layout.modal) return;
    if (!has_told_of_doors_ && play_.player().level < KNOWS_DOORS_FROM && play_.world.faces_closed_door()) {
        has_told_of_doors_ = true;
        play_.show_party_message(play_.mobile ? "This door is closed. What speaks to people also opens doors."
                                              : "This door is closed. Press Space to open it.");
    }
    if (!has_told_of_skills_ && leaves_unprepared(play_)) {
        has_told_of_skills_ = true;
        play_.show_party_message("You have learned nothing yet! Menu > Skills: your first skill point waits there.");
    }
}

} // namespace qm
