#pragma once

#include <string>

#include "panels/company/request_box.h"

namespace qm {

struct PartyInvitation;

// Somebody asks the player into his party. The question stays as long as the server would take the answer.
class Invitation final : public RequestBox {
public:
    explicit Invitation(Play& play) : RequestBox(play, "PARTY") {}

    void update(Tick now) override;
    std::string question() const override;

private:
    // The newest invitation that is still open; nullptr when there is none.
    const PartyInvitation* current() const;
    void answer(bool accepted) override;

    std::string waiting_; // whose invitation the player has been told about while it waited
};

} // namespace qm
