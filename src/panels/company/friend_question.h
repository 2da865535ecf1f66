#pragma once

#include <string>

#include "panels/company/request_box.h"

namespace qm {

// Somebody wants to become the player's friend. Who asked first is answered first, and all of them wait for an
// invitation, since that runs out.
class FriendQuestion final : public RequestBox {
public:
    explicit FriendQuestion(Play& play) : RequestBox(play, "FRIENDS") {}

    void update(Tick now) override;
    std::string question() const override;

private:
    void answer(bool accepted) override;
};

} // namespace qm
