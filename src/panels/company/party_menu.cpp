/*
 * Offers one action for another player, an invitation or a kick, in a box above his figure. open()
 * picks the offer, update() withdraws it as soon as it no longer fits, and handle() sends its
 * packet and closes the menu. A set `offer_` is what makes the menu open, and handle() and draw()
 * rely on it. The area for clicks comes from the last draw().
 */
#include "panels/company/party_menu.h"

#include <fmt/format.h>

#include "base/log.h"
#include "base/numbers.h"
#include "play/marks.h"
#include "play/play.h"
#include "ui/presses.h"
#include "world/world.h"

namespace qm {

struct PartyMenu::Offer {
    std::string_view label, packet, done; // `done` is empty for an invitation: the server says what came of it
};

namespace {

constexpr PartyMenu::Offer INVITE{"Invite to Party", "party_invite", ""};
constexpr PartyMenu::Offer KICK{"Kick from Party", "party_kick", "Kicked {} from party."};
constexpr auto PAUSE = 300ms;

} // namespace

// An invitation goes to whoever isn't in the party; a member can be sent away by the leader alone.
// Somebody off the screen gets no offer. The result points to one of two constants, so offers can
// be compared by address.
const PartyMenu::Offer* PartyMenu::offer_for(const std::string& player_id) const {
    if (!play_.world.on_screen(player_id, play_.layout.screen)) return nullptr;
    const Party& party = play_.net.party();
    if (!party.is_member(play_.net.roster().find(player_id))) return &INVITE;
    return party.is_leader(play_.player()) ? &KICK : nullptr;
}

void PartyMenu::open(const Player& other) {
    if (play_.now() < next_opening_) return;
    // The pause starts even if no offer comes of it, so a held key can't open the menu again at
    // once.
    next_opening_ = play_.now() + PAUSE;
    log_line("[P2P] exact tile hit with pid={} at ({},{})", other.id, other.x, other.y);
    other_ = other.id;
    offer_ = offer_for(other_);
    entry_.clear();
}

// When the other player has left the map, or joined meanwhile, the entry must not become another one under the finger.
void PartyMenu::update(Tick) {
    if (offer_ && offer_ != offer_for(other_)) offer_ = nullptr;
}

void PartyMenu::back() {
    offer_ = nullptr;
    play_.sound_of_closing();
}

bool PartyMenu::handle(const Event& event, const Pointer& pointer) {
    const bool clicked = is_left_press(event) && entry_.at(pointer.at, pointer.viewport);
    if (!clicked && !confirms(newly_pressed(event))) return false;
    // If he has left the roster meanwhile, nothing is sent, but the menu closes as usual.
    if (const PlayerPtr other = play_.net.roster().find(other_)) {
        play_.net.send({{"type", offer_->packet}, {"target", other_}});
        if (!offer_->done.empty()) play_.show_party_message(fmt::format(fmt::runtime(offer_->done), other->name));
    }
    offer_ = nullptr;
    play_.sound("menu_confirm");
    return true;
}

void PartyMenu::draw(Canvas& canvas, const Pointer&) {
    constexpr int ABOVE_HIS_NAME = 24;
    const std::optional<Rect> figure = play_.world.on_screen(other_, canvas.size());
    if (!figure) return;
    const Font& font = play_.type.text;
    const Size size{font.width(offer_->label) + 20, font.height() + 14};
    // The box is centred over the figure and pushed back inside at the edges: one 120 wide over a
    // figure centred at x = 40 would begin at -20 and begins at 0 instead.
    const Rect box{bound(figure->centre().x - size.w / 2, 0, canvas.size().w - size.w),
                   std::max(0, figure->y - ABOVE_HIS_NAME - size.h), size.w, size.h};
    canvas.fill(box, {30, 30, 150});
    canvas.frame(box, WHITE, 2);
    canvas.text_in(font, offer_->label, box, {255, 255, 0});
    menu::draw_hand(canvas, play_, play_.type.menu, {box.x + 10, box.centre().y});
    entry_.clear();
    entry_.add(box, true);
}

} // namespace qm
