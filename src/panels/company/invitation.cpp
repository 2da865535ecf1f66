#include "panels/company/invitation.h"

#include <fmt/format.h>

#include "net/network_client.h"
#include "play/play.h"

namespace qm {
namespace {

constexpr std::string_view KEYS = "Press Y/Enter/Space to accept, N/ESC/Backspace to decline.";

} // namespace

const PartyInvitation* Invitation::current() const {
    const std::vector<PartyInvitation>& open = play_.net.panels().invitations;
    return open.empty() ? nullptr : &open.back();
}

std::string Invitation::question() const { return current() ? current()->from : ""; }

void Invitation::answer(bool accepted) {
    play_.net.send({{"type", accepted ? "party_invite_accept" : "party_invite_decline"},
                    {"from", play_.player().id},
                    {"to", current()->from}});
    play_.net.panels().invitations.pop_back();
    accepted ? play_.sound("menu_confirm") : play_.sound_of_closing();
}

void Invitation::update(Tick now) {
    std::vector<PartyInvitation>& open = play_.net.panels().invitations;
    std::erase_if(open, [&](const PartyInvitation& one) {
        if (play_.net.party().is_member(play_.net.roster().find(one.from))) return true; // by whatever way
        if (now < one.until) return false;
        play_.show_party_message(fmt::format("{}'s party invite has run out.", one.from));
        return true;
    });
    if (!current()) return waiting_.clear();
    const std::string question = fmt::format("Party invite from {}.", current()->from);
    if (grip() != Grip::closed) {
        waiting_.clear();
        lay_out(question, play_.mobile ? "" : KEYS);
    } else if (std::exchange(waiting_, current()->from) != current()->from) {
        play_.show_party_message(question + " You can answer when you are done here.");
    }
}

} // namespace qm
