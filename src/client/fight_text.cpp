/*
 * Paints a fight as plain lines of text over a dark background. draw_fight_as_text puts the
 * message on top, the enemies at the left, the members from the middle on, and below them the menu
 * and the recap, if the battle has them. The parts write through a Column, which is passed by
 * value: each moves its own copy of the position, while the canvas and the font are shared by
 * reference. A black cover comes last, because it has to lie over everything else.
 */
#include "client/fight_text.h"

#include <fmt/format.h>

#include "battle/balance.h"
#include "battle/battle.h"
#include "ui/glass.h"

namespace qm {
namespace {

constexpr int MARGIN = 40;
constexpr Rgb NIGHT{12, 16, 28};

// Writes line under line.
struct Column {
    Canvas& canvas;
    const Font& font;
    Point at;

    void line(std::string_view text, Rgb colour = menu::TEXT) {
        canvas.text(font, text, at, colour);
        at.y += font.line_step();
    }
    // The accent colour replaces `colour` when the entry is chosen, so a fighter who is aimed at
    // doesn't show by his colour that he acts.
    void entry(std::string_view text, bool chosen, Rgb colour = menu::MUTED) {
        line(fmt::format("{} {}", chosen ? ">" : " ", text), chosen ? menu::ACCENT : colour);
    }
};

void write_side(Column column, const Battle& battle, const std::vector<Fighter>& side) {
    // The mark in the loop compares addresses, so the loop must go over the battle's own fighters
    // by reference; a copy would never match. Without a menu this is null, and nobody is marked.
    const Fighter* aimed_at = battle.menu() ? battle.menu()->aimed_at() : nullptr;
    for (const Fighter& one : side) {
        const bool acts = !battle.turn().spent && battle.turn().actor_id == one.id();
        // Being dead outranks acting.
        const Rgb colour = !one->is_alive() ? menu::DIM : acts ? menu::WARN : menu::TEXT;
        std::string line = fmt::format("{}  HP {}/{}", one->name, one->hp, one->max_hp);
        if (one.is_member()) line += fmt::format("  MP {}/{}  BP {}", one->mp, one->max_mp, one.boost_points);
        column.entry(line, &one == aimed_at, colour);

        std::string state = fmt::format("SH {}/{}", one->barriers.physical, one->barriers.magic);
        for (const auto& [status, turns] : one->statuses)
            state += turns > 0 ? fmt::format("  {} {}", status, turns) : "";
        if (one.charge) state += fmt::format("  {} in {}", one.charge->label, one.charge->remaining);
        column.entry(state, false, menu::DIM);
    }
}

void write_menu(Column column, const BattleMenu& choices) {
    if (choices.aimed_at()) return column.line("SELECT TARGET");
    column.line(fmt::format("BOOST x{} (BP {})", choices.boost(), choices.actor().boost_points), menu::DIM);
    // With a height of 720 and a line step of 24, the column starts at 432 and the boost line
    // moves it to 456, which leaves (720 - 456) / 24 = 11 entries. At least 1, since the next line
    // divides by it.
    const auto room =
        static_cast<std::size_t>(std::max(1, (column.canvas.size().h - column.at.y) / column.font.line_step()));
    // The list turns by whole pages: with room for 11 and the cursor at 13, it begins at 13 / 11 *
    // 11 = 11.
    const std::size_t first = choices.cursor() / room * room;
    for (std::size_t i = first; i < std::min(first + room, choices.entries().size()); ++i) {
        column.entry(choices.entries()[i], i == choices.cursor());
    }
}

void write_recap(Column column, const Recap& recap) {
    for (const Recap::Share& share : recap.shares) {
        column.line(fmt::format("{}: +{} EXP, +{} G", share.name, share.exp, share.gold));
    }
    for (const Item& item : recap.loot) column.line("- " + item.name, item.get_color());
    column.line("PRESS ANY KEY", menu::DIM);
}

} // namespace

void draw_fight_as_text(Canvas& canvas, const Typefaces& type, const Battle& battle, Tick now) {
    const Size size = canvas.size();
    canvas.fill(canvas.area(), NIGHT);
    canvas.text(type.text, battle.message(), {size.w / 2, MARGIN}, menu::TEXT, Align::centre);
    write_side({canvas, type.small, {MARGIN, 3 * MARGIN}}, battle, battle.fighters().enemies());
    write_side({canvas, type.small, {size.w / 2, 3 * MARGIN}}, battle, battle.fighters().members());
    const Column below{canvas, type.text, {size.w / 3, size.h * 3 / 5}};
    if (battle.menu()) write_menu(below, *battle.menu());
    if (battle.recap()) write_recap(below, *battle.recap());

    // At the start of the fight `left` is the whole transition and the cover is opaque at 255;
    // half way through it is about 127. From the end on nothing is drawn.
    const auto left = balance::TRANSITION - (now - battle.began());
    if (left > 0ms) canvas.fill(canvas.area(), {0, 0, 0, static_cast<std::uint8_t>(255 * left / balance::TRANSITION)});
}

} // namespace qm
