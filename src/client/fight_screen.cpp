#include "client/fight_screen.h"

#include "battle/battle.h"
#include "client/fight_text.h"
#include "net/network_client.h"
#include "play/play.h"
#include "ui/presses.h"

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

MenuKey meaning_of(Key key) {
    for (const auto& [known, meaning] : KEYS) {
        if (known == key) return meaning;
    }
    return MenuKey::other;
}

} // namespace

FightScreen::FightScreen(Play& play, std::function<void()> begins) : play_(play), begins_(std::move(begins)) {
    play_.net.watch_fights(this);
}

FightScreen::~FightScreen() { play_.net.watch_fights(nullptr); }

bool FightScreen::shows_defeat() const { return battle_ && battle_->state() == BattleState::defeat; }

void FightScreen::close_defeat() {
    if (shows_defeat()) battle_.reset();
}

void FightScreen::handle(const Event& event) {
    const bool swallowed = keys_.swallows(event);
    keys_.watch(event);
    if (!battle_ || swallowed || pressed(event) == Key::none) return;
    // A held key walks through a list, and neither decides anything nor closes the recap.
    const MenuKey key = meaning_of(event.key);
    const bool walks = battle_->menu() && key != MenuKey::confirm && key != MenuKey::back;
    if (!event.repeated || walks) battle_->press(key, play_.now());
}

void FightScreen::draw(Canvas& canvas) const { draw_fight_as_text(canvas, play_.type, *battle_, play_.now()); }

void FightScreen::fight_begins(std::shared_ptr<Battle> battle) {
    battle_ = std::move(battle);
    keys_.latch();
    begins_();
}

void FightScreen::fight_ends(FightEnd how) {
    if (how == FightEnd::flight) play_.show_party_message(battle_->message());
    if (how != FightEnd::defeat) battle_.reset();
}

void FightScreen::sounds(std::string_view name) { play_.sound(name); }

} // namespace qm
