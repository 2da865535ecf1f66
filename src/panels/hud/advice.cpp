#include "panels/hud/advice.h"

#include <fmt/format.h>

#include "base/text.h"
#include "characters/skill_points.h"
#include "play/play.h"
#include "world/world.h"

namespace qm {
namespace {

constexpr std::int64_t KNOWS_DOORS_FROM = 4; // level

// What somebody lacks who goes where the monsters are for the first time. Empty when he is ready for them.
std::string lacking(const Play& play) {
    const Player& me = play.player();
    const MapState& map = play.world.map();
    if (me.level > 1 || map.id() == STARTING_TOWN || map.nature().always_day) return {};
    std::vector<std::string> needs;
    if (me.magic.empty() && me.skills.empty() && get_skill_points_available(me) > 0)
        needs.push_back("You have learned nothing yet! Menu > Skills: your first skill point waits there.");
    if (!me.gear[GearSlot::weapon]) needs.push_back("You have no weapon yet! Brod in town sells them.");
    return join(needs, " ");
}

std::string news_of_level(const Player& me) {
    return fmt::format("Level {}! Skill points to spend under Menu > Skills: {}.", me.level,
                       get_skill_points_available(me));
}

} // namespace

// When the next fight begins at once, nobody has read the news, and they come again after it.
void Advice::tell_of_level(Tick now) {
    constexpr auto READ = 3s, LONGEST_FRAME = 1s;
    const Tick before = std::exchange(updated_, now);
    const bool was_covered = told_level_ && now - before > LONGEST_FRAME && before - *told_level_ < READ;
    const std::int64_t level = play_.player().level;
    if (level <= std::exchange(level_, level) && !was_covered) return;
    told_level_ = now;
    play_.show_party_message(news_of_level(play_.player()));
}

void Advice::update(Tick now) {
    tell_of_level(now);
    if (play_.layout.modal) return;
    if (!has_told_of_doors_ && play_.player().level < KNOWS_DOORS_FROM && play_.world.faces_closed_door()) {
        has_told_of_doors_ = true;
        play_.show_party_message(play_.mobile ? "This door is closed. What speaks to people also opens doors."
                                              : "This door is closed. Press Space to open it.");
    }
    if (has_told_of_needs_) return;
    if (std::string needs = lacking(play_); !needs.empty()) {
        has_told_of_needs_ = true;
        play_.show_party_message(std::move(needs));
    }
}

} // namespace qm
