#include "panels/company/friend_question.h"

#include "net/network_client.h"
#include "play/play.h"

namespace qm {

std::string FriendQuestion::question() const {
    const PanelData& told = play_.net.panels();
    return told.friend_requests.empty() || !told.invitations.empty() ? "" : told.friend_requests.front().from;
}

// The list of friends changes when the server sends the new one.
void FriendQuestion::answer(bool accepted) {
    std::vector<FriendRequest>& open = play_.net.panels().friend_requests;
    play_.net.send({{"type", accepted ? "friend_accept" : "friend_decline"}, {"from", open.front().from}});
    open.erase(open.begin());
    play_.sound(accepted ? "menu_confirm" : "menu_cancel");
}

void FriendQuestion::update(Tick) {
    play_.layout.request_bottom = 0; // until somebody asks
    if (grip() == Grip::closed) return;
    const auto& [from, name] = play_.net.panels().friend_requests.front();
    lay_out("Friend request from " + (name.empty() ? from : name));
}

} // namespace qm
