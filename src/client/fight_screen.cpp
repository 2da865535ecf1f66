#include "client/fight_screen.h"

#include <fmt/format.h>

#include "app/client_context.h"
#include "base/log.h"
#include "battle/balance.h"
#include "battle/battle.h"
#include "net/network_client.h"
#include "play/play.h"
#include "ui/presses.h"
#include "world/world.h"

namespace qm {
namespace {

// clang-format off
constexpr std::pair<Key, MenuKey> KEYS[] = {
    {Key::enter, MenuKey::confirm}, {Key::keypad_enter, MenuKey::confirm}, {Key::space, MenuKey::confirm},
    {Key('x'),   MenuKey::confirm}, {Key('y'),          MenuKey::confirm},
    {Key::escape, MenuKey::back},   {Key::app_back,     MenuKey::back},
    {Key::up,    MenuKey::up},      {Key('w'), MenuKey::up},
    {Key::down,  MenuKey::down},    {Key('s'), MenuKey::down},
    {Key::left,  MenuKey::left},    {Key('a'), MenuKey::left},
    {Key::right, MenuKey::right},   {Key('d'), MenuKey::right},
};
// clang-format on

constexpr auto PAUSE = 300ms; // between keys that don't belong together

MenuKey meaning_of(Key key) {
    for (const auto& [known, meaning] : KEYS) {
        if (known == key) return meaning;
    }
    return MenuKey::other;
}

battle_view::Circumstances circumstances_of(const Play& play, Tick now) {
    battle_view::Circumstances around{.winter = play.world.map().winter(),
                                      .tints = play.context.options.is_on("Tint Overlay"),
                                      .shakes = play.context.options.is_on(option::SCREEN_SHAKE)};
    if (const auto& clock = play.net.mirror().clock())
        around.time_of_day = clock->at(now) / ClockReading::SECONDS_OF_DAY;
    return around;
}

} // namespace

FightScreen::FightScreen(Play& play, std::function<void()> begins)
    : play_(play),
      begins_(std::move(begins)),
      view_({play.type.menu, play.type.menu_small, play.context.sheets, play.context.wardrobe, play.context.effects}) {
    play_.net.watch_fights(this);
}

FightScreen::~FightScreen() { play_.net.watch_fights(nullptr); }

bool FightScreen::shows_defeat() const { return battle_ && battle_->state() == BattleState::defeat; }

void FightScreen::close_defeat() {
    if (shows_defeat()) close();
}

void FightScreen::close() {
    battle_.reset();
    intro_.reset();
    view_.close();
}

void FightScreen::handle(const Event& event) {
    const bool swallowed = keys_.swallows(event);
    keys_.watch(event);
    if (battle_ && battle_->recap() && is_left_press(event)) battle_->press(MenuKey::other, play_.now());
    if (swallowed || pressed(event) == Key::none) return;
    const MenuKey key = meaning_of(event.key);
    const bool is_lost = belongs_to_lost_keys(key), had_menu = battle_ && battle_->menu();
    if (is_lost) keys_.latch(); // it is no more meant when it is held
    if (!battle_ || (is_lost && had_menu)) return;
    // A held key walks through a list, and neither decides anything nor closes the recap.
    const bool walks = had_menu && key != MenuKey::confirm && key != MenuKey::back;
    if (!event.repeated || walks) battle_->press(key, play_.now());
    if (had_menu && !battle_->menu()) typed_ = {}; // he has chosen
}

// A key that was meant for the map, or came before the player's turn, chooses nothing. Neither do those that follow it
// without a pause: half of "down, confirm" is an attack where a spell was meant. Who only confirms, again and again,
// means the same however much of it is lost.
bool FightScreen::belongs_to_lost_keys(MenuKey key) {
    const bool may_choose = battle_ && battle_->menu() && !intro_;
    const Tick now = play_.now();
    if (now - std::exchange(typed_.last, now) >= PAUSE) typed_ = {.last = now};
    typed_.only_confirm = typed_.only_confirm && key == MenuKey::confirm;
    typed_.lost = !may_choose || (typed_.lost && !typed_.only_confirm);
    return typed_.lost;
}

void FightScreen::update(Tick now, Size size) {
    if (intro_) intro_->update(now, size);
    if (intro_ && intro_->over()) {
        intro_.reset();
        log_line("[BINTRO] done");
    }
    if (!intro_) view_.update(now, size, circumstances_of(play_, now));
}

void FightScreen::draw(Canvas& canvas, const Pointer& pointer) {
    intro_ ? intro_->draw(canvas, pointer) : view_.draw(canvas);
}

void FightScreen::fight_begins(std::shared_ptr<Battle> battle) {
    battle_ = std::move(battle);
    view_.fight_begins(battle_);
    Random random; // its own: the picture takes none of the game's chance
    intro_.emplace(random.chance(0.5) ? BattleIntro::Mode::blur_spin : BattleIntro::Mode::checker, battle_->began(),
                   balance::TRANSITION, random);
    sounds("intro");
    log_line("[AUDIO][BINTRO] play 'intro' once at {}ms", (play_.now() - battle_->began()) / 1ms);
    keys_.latch();
    begins_();
}

void FightScreen::turn_begins(const std::string& actor_id) {
    keys_.latch();
    typed_.lost = true;
    view_.turn_begins(actor_id);
}

void FightScreen::fight_ends(FightEnd how) {
    if (how == FightEnd::flight) play_.show_party_message(battle_->message());
    if (how == FightEnd::victory && play_.net.follows()) say_who_reads_on();
    if (how == FightEnd::victory) play_.context.audio.stop_bgm(); // its jingle belongs to the recap
    if (how != FightEnd::defeat) close();
}

void FightScreen::say_who_reads_on() const {
    const Player& leader = *play_.net.party().leader();
    if (leader.in_combat) play_.show_party_message(fmt::format("Waiting for {}, who still reads.", leader.name));
}

void FightScreen::sounds(std::string_view name) {
    if (name != "victory") return play_.sound(name);
    play_.context.audio.stop_bgm();
    play_.context.audio.play_jingle(name);
}

} // namespace qm
