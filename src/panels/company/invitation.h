#pragma once

#include <string>

#include "play/panel.h"

namespace qm {

// Somebody asks the player into his party. The status message says so, and the next key that is pressed answers: yes,
// no, or by doing something else.
class Invitation final : public Panel {
public:
    explicit Invitation(Play& play) : Panel(play, "PARTY") {}

    Grip grip() const override { return inviter_.empty() ? Grip::closed : Grip::beside; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void back() override { answer("party_invite_decline"); }
    void make_way() override { answer({}); }

private:
    void answer(std::string_view type);

    std::string inviter_;
};

} // namespace qm
