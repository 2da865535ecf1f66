/*
 * Shows the six vanity slots as a grid under a few lines of explanation. The grid keeps the cells
 * and receives the view's events unchanged, so this view adds only the text and the grid's place.
 */
#include "panels/menu/vanity_view.h"

#include "panels/menu/rows.h"
#include "play/play.h"

namespace qm {
namespace {

// clang-format off
constexpr GearGrid::Cell CELLS[] = {
    {GearSlot::vanity_head,    "Head",    "helmet"},
    {GearSlot::vanity_body,    "Body",    "chest"},
    {GearSlot::vanity_legs,    "Legs",    "legs"},
    {GearSlot::vanity_weapon,  "Weapon",  "weapon"},
    {GearSlot::vanity_offhand, "Offhand", "offhand"},
    {GearSlot::vanity_cape,    "Cape",    "accessory1"},
};
// clang-format on

} // namespace

VanityView::VanityView(Play& play, MenuHost& host) : MenuView(play, host), grid_(play, CELLS) {}

void VanityView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Font& font = play_.type.menu;
    menu::write(canvas, font, "Vanity (Paperdoll):", room.at(), menu::PLAIN);
    menu::write(canvas, font, "Cosmetic only. No stat changes.", {room.x, room.y + 25}, {170, 190, 220});
    // The text may wrap in a narrow room, so the grid hangs from where it ended and not from a
    // fixed height.
    const int below = menu::write_wrapped(canvas, font, "Equip from Inventory, unequip with Enter/U/Delete.",
                                          {room.x, room.y + 50}, room.w, 25, {140, 160, 190});
    grid_.draw(canvas, {room.x, below + 5}, room.w);
}

} // namespace qm
