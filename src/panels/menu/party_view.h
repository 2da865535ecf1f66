#pragma once

#include <vector>

#include "characters/player.h"
#include "panels/menu/view.h"
#include "ui/click_areas.h"
#include "ui/named_cursor.h"

namespace qm {

// How everybody in the party is. The player leaves it here, its leader kicks a member, and a spell that is being aimed
// finds its target.
class PartyView final : public MenuView {
public:
    using MenuView::MenuView;

    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, const Rect& room) override;
    int wanted_height(int width) const override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    // The leader, then the others by name.
    std::vector<PlayerPtr> members() const;
    bool leads() const;
    // The member whom the keys have come to.
    int reached() const;
    bool handle_aiming(const Event& event, const Pointer& pointer);
    void cast_on(const std::string& member);

    int height_of(const Player& member, int width) const;
    void draw_member(Canvas& canvas, const Player& member, const Rect& place, bool chosen);

    NamedCursor target_; // among all members
    NamedCursor kicked_; // among those who follow
    int first_ = 0;      // the first member shown, of a party too large for the screen
    ClickAreas<std::string> places_;
};

} // namespace qm
