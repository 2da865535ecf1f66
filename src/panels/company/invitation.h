#pragma once

#include <string>

#include "panels/company/request_box.h"
#include "play/panel.h"

namespace qm {

struct PartyInvitation;

// Somebody asks the player into his party. He may walk on meanwhile; a panel that has the keys to itself, a fight and a
// request for his friendship come first. The question stays as long as the server would take the answer.
class Invitation final : public Panel {
public:
    explicit Invitation(Play& play) : Panel(play, "PARTY") {}

    Grip grip() const override;
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer&) override { box_.draw(canvas, play_); }
    std::string question() const override;
    void back() override { answer(false); }
    void make_way() override {} // the invitation waits

private:
    // The newest invitation that is still open; nullptr when there is none.
    const PartyInvitation* current() const;
    void answer(bool accepted);

    RequestBox box_;
    std::string waiting_; // whose invitation the player has been told about while it waited
};

} // namespace qm
