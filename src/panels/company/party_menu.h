#pragma once

#include <string>

#include "characters/player.h"
#include "play/panel.h"
#include "ui/click_areas.h"

namespace qm {

// What one can do with the player whom one faces, over his head: invite him, or send him away.
class PartyMenu final : public Panel {
public:
    explicit PartyMenu(Play& play) : Panel(play, "P2P") {}

    // The menu stays closed when there is nothing to do with this player.
    void open(const Player& other);

    Grip grip() const override { return offer_ ? Grip::modal : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

    struct Offer;

private:
    const Offer* offer_for(const std::string& player_id) const;

    const Offer* offer_ = nullptr;
    std::string other_;
    Tick next_opening_;
    ClickAreas<bool> entry_;
};

} // namespace qm
