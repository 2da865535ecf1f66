/*
 * Lists the player's spells with their cost and begins to cast the chosen one outside a fight.
 * `update` fits the cursor to the spells of the moment, and `handle` and `draw` index the spell
 * list with that cursor, so it has to run before them; the menu does so ahead of each event that
 * it passes on.
 */
#include "panels/menu/magic_view.h"

#include <fmt/format.h>

#include "panels/menu/rows.h"
#include "play/play.h"
#include "rules/field_spells.h"
#include "ui/panel_parts.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr std::string_view NO_SPELLS = "No spells learned.";
constexpr int LIST_TOP = 12;
// How far below the end of the list the rule and the description lie.
constexpr int RULE = 8, DESCRIPTION = RULE + 12;

int description_step(const Font& font) { return font.line_step() + 2; }

} // namespace

int MagicView::count() const { return static_cast<int>(play_.player().magic.size()); }

// The list leaves room for the longest description, so that it keeps its length while the cursor moves.
void MagicView::update(Tick, const Rect& room) {
    const Font& font = play_.type.menu;
    std::size_t lines = 1;
    for (const AbilityPtr& spell : play_.player().magic) {
        const std::string& words = spell->facts().description;
        // A description that fits on one line needs no wrapping, since `lines` starts at 1.
        if (font.width(words) > room.w) lines = std::max(lines, wrap_words(font, words, room.w).size());
    }
    // With 3 lines and a step of 18 this is 20 + 54 + 6 = 80. A room 400 high then leaves 400 - 12
    // - 80 = 308 for the list, which is 11 rows at a pitch of 28.
    const int below = DESCRIPTION + static_cast<int>(lines) * description_step(font) + 6;
    cursor_.fit(count(), (room.h - LIST_TOP - below) / menu::row_pitch(play_));
    cursor_.choose(cursor_.chosen());
}

// Without spells the arrows count as unused, but a confirm key is still taken, and `cast` answers
// it with a message.
bool MagicView::handle(const Event& event, const Pointer&) {
    if (confirms(newly_pressed(event))) {
        cast();
    } else if (count() > 0 && menu::move_in_list(cursor_, count(), event)) {
        play_.sound("menu_move");
    } else {
        return false;
    }
    return true;
}

void MagicView::cast() {
    if (count() == 0) return play_.show_party_message(std::string(NO_SPELLS));
    const Ability& spell = *play_.player().magic.at(static_cast<std::size_t>(cursor_.chosen()));
    if (!spell_ok_outside(spell)) return play_.show_party_message("That spell can't be used outside of combat.");
    // The menu closes only if this returns true; otherwise it stays open.
    if (play_.prepare_spell(spell.name(), Play::AimBy::keys)) menu_.close();
}

void MagicView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Font& font = play_.type.menu;
    if (count() == 0) return menu::write(canvas, font, NO_SPELLS, room.at(), menu::PLAIN);
    const auto facts_of = [&](int row) -> const AbilityFacts& {
        return play_.player().magic.at(static_cast<std::size_t>(row))->facts();
    };

    // `y` is where the list ends, so the rule and the description move up under a short list.
    const int y =
        menu::draw_list(canvas, play_, cursor_, {room.x, room.y + LIST_TOP, room.w, room.h - LIST_TOP},
                        [&](int row) { return fmt::format("{}  (MP {})", facts_of(row).name, facts_of(row).cost); });
    canvas.fill({room.x, y + RULE, room.w, 1}, WHITE);
    menu::write_wrapped(canvas, font, facts_of(cursor_.chosen()).description, {room.x, y + DESCRIPTION}, room.w,
                        description_step(font), {220, 220, 220});
}

} // namespace qm
