/*
 * Lays out a table of controls, with labels on the left and wrapped descriptions in one column on
 * the right. draw_controls_help() first measures the whole table through row_gap() to settle the
 * font and the gap, and then writes it. Measuring and writing share the same tips and the same
 * indent.
 */
#include "panels/menu/control_tips.h"

#include "base/text.h"
#include "engine/font.h"
#include "panels/menu/entries.h"
#include "panels/menu/rows.h"

namespace qm {
namespace {

struct Tip {
    std::string label, description;
};

std::string menu_items() {
    std::string list;
    for (const MenuEntry& entry : menu_entries()) {
        if (entry.listed) list += (list.empty() ? "" : ", ") + title_case(entry.words());
    }
    return list;
}

// Built at the first call and then kept, so the list from menu_items() stays as it was at that
// moment.
const std::vector<Tip>& controls_tips() {
    // clang-format off
    static const std::vector<Tip> TIPS{
        {"Move:",            "WASD or Arrow Keys"},
        {"Interact / Talk:", "Spacebar (NPCs, doors, chests, etc.)"},
        {"Main Menu:",       "Press X; navigate with W/S or Arrows; Enter/Space selects; ESC backs out"},
        {"Status Gear:",     "Main Menu > Status: W/S or Up/Down moves slots, A/D or Left/Right switches columns, "
                             "Enter/Space/U unequips."},
        {"Chat:",            "T to open chat, Enter to send; before T, Tab swaps Global/Map/Friends"},
        {"Quest Tracker:",   "Q toggles the tracker"},
        {"Online List:",     "O toggles player list; press R to refresh while it is open"},
        {"Friends List:",    "F toggles your friends"},
        {"Mini-map:",        "M toggles the mini-map"},
        {"Leaderboards:",    "L opens leaderboards"},
        {"Quick Bar:",       "1 to 3 use its items, 4 to 6 aim its spells"},
        {"Quick Actions:",   "Quick bar supports mouse click; controller: LT+right-stick Left/Up/Right uses quick "
                             "consumables 1/2/3, RT+right-stick Left/Up/Right arms quick cast, then Left/Right picks "
                             "target, A confirms, B cancels."},
        {"Premium Shop:",    "K opens premium shop"},
        {"Monster Codex:",   "B opens the monster codex"},
        {"Options:",         "Main Menu > Options for audio, screen shake, FPS, and tint"},
        {"Menu Items:",      menu_items()},
        {"Barber:",          "Hair styles are available from a Barber NPC."},
        {"Auction:",         "Requires level 10 to open (Main Menu > Auction)."},
    };
    // clang-format on
    return TIPS;
}

constexpr int COLUMN_GAP = 14, ROW_GAP = 6;

// Depends on the font, so it has to be asked again when the smaller one is used.
int indent_of(const Font& font) {
    int widest = 0;
    for (const Tip& tip : controls_tips()) widest = std::max(widest, font.width(tip.label));
    return widest + COLUMN_GAP;
}

// The gap between two rows with which the table fits; negative when there is none.
int row_gap(const Font& font, Size room) {
    // The descriptions must be wrapped here to the same width as in draw_controls_help(), or the
    // measured height would not be the drawn one.
    const int width = room.w - indent_of(font);
    int free = room.h;
    for (const Tip& tip : controls_tips()) {
        free -= static_cast<int>(wrap_words(font, tip.description, width).size()) * font.height();
    }
    // The 18 tips have 17 gaps between them. 51 free pixels give a gap of 3, 10 give 0, and 500
    // would give 29 but are held to 6. The division needs at least two tips.
    return free < 0 ? -1 : std::min(ROW_GAP, free / static_cast<int>(controls_tips().size() - 1));
}

} // namespace

void draw_controls_help(Canvas& canvas, const Font& font, const Font& smaller, const Rect& room) {
    const Font& used = row_gap(font, room.size()) >= 0 ? font : smaller;
    // The smaller font may not fit either. The -1 then becomes 0, so that the rows touch and don't
    // overlap.
    const int gap = std::max(0, row_gap(used, room.size())), indent = indent_of(used);
    int y = room.y;
    for (const Tip& tip : controls_tips()) {
        menu::write(canvas, used, tip.label, {room.x, y}, menu::HEADING);
        // write_wrapped() gives the y below the description, so a description on several lines
        // pushes the next label down.
        y = gap + menu::write_wrapped(canvas, used, tip.description, {room.x + indent, y}, room.w - indent,
                                      used.height(), {230, 230, 230});
    }
}

} // namespace qm
