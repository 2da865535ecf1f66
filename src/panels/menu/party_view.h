#pragma once

#include <optional>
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

    void opened() override { chosen_ = Deed::none; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, const Rect& room) override;
    int wanted_height(const Rect& room) const override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    // The leader, then the others by name.
    std::vector<PlayerPtr> members() const;
    bool leads() const;
    // Whether Up and Down choose a member: as the spell's target, or to be kicked.
    bool chooses_member() const;
    // The member whom the keys have come to, and the one under the pointer.
    int reached() const;
    std::optional<int> member_at(const Pointer& pointer) const;
    bool handle_aiming(const Event& event, const Pointer& pointer);
    void cast_on(const std::string& member);

    // What one can do here. Each has a key and a button; Left and Right choose one, and then Return does it.
    enum class Deed { none, leave, kick };
    std::vector<std::string_view> deeds() const; // by their labels, from `leave` on
    // The one that an event asks for.
    Deed deed_of(const Event& event, const Pointer& pointer) const;
    bool handle_deeds(const Event& event, const Pointer& pointer);
    void carry_out(Deed deed);

    std::vector<Rect> places_of_deeds(Point at, int width) const;
    // The height of what stands below the members.
    int foot(const Rect& room) const;
    int height_of(const Player& member, int width) const;
    void draw_member(Canvas& canvas, const Player& member, const Rect& place, bool chosen);

    NamedCursor target_; // among all members
    NamedCursor kicked_; // among those who follow
    int first_ = 0;      // the first member shown, of a party too large for the screen
    ClickAreas<std::string> places_;
    Deed chosen_ = Deed::none;
    ClickAreas<Deed> buttons_;
};

} // namespace qm
