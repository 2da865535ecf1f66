#pragma once

#include "play/panel.h"

namespace qm {

// Who is in the game and where, those on the player's own map first.
class OnlineList final : public Panel {
public:
    explicit OnlineList(Play& play) : Panel(play, "ONLINE") {}

    void toggle();

    Grip grip() const override { return open_ ? Grip::beside : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    struct Row;

    void refresh();
    void draw_row(Canvas& canvas, const Row& row, const Rect& place) const;

    bool open_ = false;
    Tick asked_; // when the server was last asked for the list
};

} // namespace qm
