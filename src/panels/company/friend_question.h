#pragma once

#include <string>

#include "panels/company/request_box.h"
#include "play/panel.h"

namespace qm {

// Somebody wants to become the player's friend. Who asked first is answered first.
class FriendQuestion final : public Panel {
public:
    explicit FriendQuestion(Play& play) : Panel(play, "FRIENDS") {}

    Grip grip() const override;
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer&) override { box_.draw(canvas, play_); }
    std::string question() const override;
    void back() override { answer(false); }
    void make_way() override {} // the question waits

private:
    void answer(bool accepted);

    RequestBox box_;
};

} // namespace qm
