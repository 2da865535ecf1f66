/*
 * Works out at each update how the fighters look and where they stand. Figures of those who have
 * left are dropped, then each fighter gets his slot and shared state, and after that his pose as
 * an enemy or a member. A pose must set the picture before the place, because feet and visible
 * body are measured from the picture. Hits, swings and deaths are kept as moments in time, from
 * which flashes, tiles and fading are derived.
 */
#include "battle_view/cast.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "base/settings.h"
#include "base/text.h"
#include "battle/balance.h"

namespace qm::battle_view {
namespace {

constexpr auto FLASH = 200ms, SIGIL_GROWS = 140ms, SIGIL_SHRINKS = 160ms, STEP_TIME = 120ms;
constexpr double STEP_FORWARD = 18, DEATH_SHAKE = 8;
constexpr std::int64_t SHAKE_MS = 30;

void show(Figure& figure, Image picture) {
    // The footing is measured again only when the picture is another one, not at each update.
    if (picture.id() != figure.picture.id()) figure.footing = footing_of(picture);
    figure.picture = std::move(picture);
}

// `place` may swell with the breath, so the width of the feet is taken from the width at rest and
// doesn't pulse.
void stand(Figure& figure, const Rect& place, int width_at_rest) {
    figure.place = figure.body = place;
    figure.feet = place.at() + Point{int(figure.footing.x * place.w), int(figure.footing.y * place.h)};
    figure.foot_width = std::max(4, int(figure.footing.width * width_at_rest));
    // Without visible pixels the body remains the whole place, and the divisions below never meet
    // an empty picture.
    if (!figure.picture || figure.picture.visible().empty()) return;
    const Rect box = figure.picture.visible();
    // From pixels of the picture to pixels on the screen. If a picture 100 wide is shown 200 wide,
    // a visible box at 10 with width 60 becomes a body at 20 with width 120.
    const double wide = double(place.w) / figure.picture.width(), high = double(place.h) / figure.picture.height();
    figure.body = {place.x + int(box.x * wide), place.y + int(box.y * high), int(box.w * wide), int(box.h * high)};
}

// A basic attack that takes turns is no spell, and has no sigil.
bool charges_a_spell(const Fighter& fighter) {
    return fighter.charge && fighter.charge->remaining > 0 && fighter.charge->action.type != ActionType::attack;
}

} // namespace

struct Cast::Moment {
    const Layout& layout;
    const Circumstances& around;
    Tick now;

    std::int64_t ms() const { return milliseconds_of(now.time_since_epoch()); }
    Breath breath(const Fighter& fighter, const Slot& slot) const {
        return fighter->is_alive() ? breath_of(fighter.id(), slot.depth, ms()) : Breath{};
    }
};

Cast::Cast(Wardrobe& wardrobe, MonsterPictures& monsters)
    : wardrobe_(wardrobe), monsters_(monsters), logs_poses_(flag_setting("QM_DEBUG_VICTORY_VERBOSE", false)) {}

const Figure* Cast::find(std::string_view id) const {
    const auto known = figures_.find(id);
    return known == figures_.end() ? nullptr : &known->second;
}

void Cast::update(const Battle& battle, const Layout& layout, const Circumstances& around, Tick now) {
    const Fighters& fighters = battle.fighters();
    // The first update counts as no time passed, and so does a clock that runs backwards.
    const Milliseconds passed = std::max(now - updated_.value_or(now), Tick::duration());
    updated_ = now;
    // Each update covers a share of the way that is left: from 0, two updates of 60 ms lead to 9
    // and then 13.5. The limit of 1 keeps a long pause from carrying the step beyond its goal.
    step_ += (STEP_FORWARD - step_) * std::min(1.0, passed / STEP_TIME);
    // The spin is for a won fight: the recap is there and no enemy lives.
    spin_.update(now, battle.recap() && fighters.living_enemies().empty());
    std::erase_if(figures_, [&](const auto& entry) { return !fighters.find(entry.first); });

    const auto enter = [&](const Fighter& fighter, const Slot& slot) -> Figure& {
        // Creates the figure of a newcomer, or finds the one that carries his sigil, swing and
        // look on from the last update.
        Figure& figure = figures_[fighter.id()];
        figure.slot = slot;
        figure.acts = !battle.recap() && fighter.id() == battle.turn().actor_id;
        figure.flashes = figure.hit && now - *figure.hit < FLASH;
        figure.charges = charges_a_spell(fighter) && !fighters.one_side_is_down();
        // A full sigil takes 140 ms to grow and 160 ms to vanish. A charge broken off halfway
        // shrinks from the size it had reached instead of jumping.
        const double growth = figure.charges ? passed / SIGIL_GROWS : -passed / SIGIL_SHRINKS;
        figure.sigil = bound(figure.sigil + growth, 0.0, 1.0);
        return figure;
    };
    const Moment moment{layout, around, now};
    const std::vector<Fighter>&enemies = fighters.enemies(), &members = fighters.members();
    for (std::size_t i = 0; i < enemies.size(); ++i) {
        const Slot slot = layout.enemy_slot(Layout::enemy_slot_number(i, enemies.size()));
        pose_enemy(enter(enemies[i], slot), enemies[i], moment);
    }
    for (std::size_t i = 0; i < members.size(); ++i) {
        pose_member(enter(members[i], layout.member_slot(i, members.size())), members[i], moment);
    }
}

void Cast::pose_enemy(Figure& figure, const Fighter& enemy, const Moment& moment) {
    const std::string name = lower(first_characters(enemy->name, balance::LONGEST_NAME));
    // The place is empty until `stand` has set it, so the monster's picture is fetched at his
    // first pose and then kept.
    if (figure.place.empty()) {
        figure.portrait = monsters_.get(*enemy.monster());
        show(figure, figure.portrait);
        // Of a file that can't be read the log knows already.
        if (enemy.monster()->sprite_path.empty()) {
            log_line("[BATTLE][SPRITE][MISS] {} has no sprite at draw time.",
                     first_characters(enemy->name, balance::LONGEST_NAME));
        }
    }
    // The name has a say in the size: "boss" in it counts like the boss flag, and "wolf" or
    // "slime" sets `doubled`. It was lowered and cut before, so case doesn't matter, and a word
    // beyond the cut isn't seen.
    const Build build{.picture = figure.picture.size(),
                      .visible = figure.picture ? figure.picture.visible() : Rect(),
                      .boss = enemy.is_boss() || contains(name, "boss"),
                      .doubled = contains_any(name, {"wolf", "slime"})};
    stand(figure, moment.layout.enemy_place(build, figure.slot, moment.breath(enemy, figure.slot)),
          moment.layout.enemy_place(build, figure.slot).w);

    figure.is_dying = !enemy->is_alive();
    // Without a recorded moment of death no time has passed, and he stays fully visible.
    const Milliseconds down_for = figure.is_dying ? moment.now - enemy.fell.value_or(moment.now) : Tick::duration();
    figure.opacity = 1 - bound(down_for / balance::DEATH_FADE, 0.0, 1.0);
    const double shake = figure.is_dying && moment.around.shakes ? DEATH_SHAKE * figure.opacity : 0;
    // The side changes every 30 ms and the width shrinks with the opacity: half faded, he jumps
    // between 4 and -4.
    figure.shake = int(moment.ms() / SHAKE_MS % 2 == 0 ? shake : -shake);
}

void Cast::pose_member(Figure& figure, const Fighter& member, const Moment& moment) {
    if (!figure.look) figure.look.emplace(wardrobe_);
    figure.look->refresh(*member.player());

    // A spin goes before a swing. The portrait follows the spin but not the swing, so it keeps the
    // stance during an attack.
    const std::optional<int> spin = spin_.tile();
    std::optional<int> tile = spin;
    if (!tile && figure.swung) tile = swing_tile(moment.now - *figure.swung);
    const bool tinted = shows_tint(*member.player(), moment.around.tints);
    figure.portrait = figure.look->picture(battle_pose(spin.value_or(STANCE)), tinted);
    const Image picture = tile ? figure.look->picture(battle_pose(*tile), tinted) : figure.portrait;
    // This must come before `show`, which overwrites the old picture that it compares with.
    if (logs_poses_ && picture.id() != figure.picture.id()) {
        log_line("[VICTORY][FRAME_PICK] {} tile={}", member.id(), tile.value_or(STANCE));
    }
    show(figure, picture);

    // A swing or a spin is motion enough: he neither breathes nor stands forward meanwhile.
    Slot slot = figure.slot;
    // Forward is to the left. Only the copy is moved, so `figure.slot` still names the place he
    // steps out from.
    if (figure.acts && !tile) slot.foot.x -= int(step_);
    stand(figure, moment.layout.member_place(slot, tile ? Breath{} : moment.breath(member, slot)),
          moment.layout.member_place(slot).w);
}

} // namespace qm::battle_view
