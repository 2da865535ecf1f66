#include "panels/company/invitation.h"

#include <fmt/format.h>

#include "net/network_client.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

std::string question_of(std::string_view inviter) {
    return fmt::format("Party invite from {}. Press Y/Enter/Space to accept, N/ESC/Backspace to decline.", inviter);
}

} // namespace

void Invitation::update(Tick) {
    if (auto told = std::exchange(play_.net.panels().invitation, std::nullopt)) {
        inviter_ = *std::move(told);
        play_.show_party_message(question_of(inviter_));
    }
}

// Without a `type` the inviter hears nothing.
void Invitation::answer(std::string_view type) {
    if (!type.empty()) {
        play_.net.send({{"type", type}, {"from", play_.player().id}, {"to", inviter_}});
        type == "party_invite_accept" ? play_.sound("menu_confirm") : play_.sound_of_closing();
    }
    // Its keys mean something else again.
    if (play_.status().text == question_of(inviter_)) play_.show_party_message("");
    inviter_.clear();
}

bool Invitation::handle(const Event& event, const Pointer&) {
    const Key key = answer_key(newly_pressed(event));
    if (key == Key::none || key == Key::app_back) return false;
    answer(confirms(key) ? "party_invite_accept" : cancels(key) ? "party_invite_decline" : "");
    return confirms(key) || cancels(key);
}

} // namespace qm
