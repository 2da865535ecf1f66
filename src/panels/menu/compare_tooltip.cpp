/*
 * Draws a box that compares one item with what the player wears in its slot. head_of() and
 * value_of() turn the comparison into coloured lines, fit() cuts and measures them, and the box
 * gets its size from that before anything is drawn. The cutting has to come before the writing,
 * because write_column() puts the lines down as they are.
 */
#include "panels/menu/compare_tooltip.h"

#include <fmt/format.h>

#include "base/text.h"
#include "characters/gear_comparison.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/panel_parts.h"

namespace qm {
namespace {

constexpr int INSIDE = 12, ROW_GAP = 2, BLOCK_GAP = 6, COLUMN_GAP = 12, SCREEN_EDGE = 8;
constexpr int WIDEST_LINE = 640;
constexpr Rgb LABEL{220, 220, 220}, SET{200, 255, 200};
constexpr Rgb BETTER{120, 255, 120}, WORSE{255, 120, 120}, SAME{200, 200, 200};

std::vector<TooltipLine> head_of(const Item& item, const GearComparison& comparison) {
    const std::string name = item.name.empty() ? "Unknown" : item.name;
    std::vector<TooltipLine> lines{
        {item.rarity.empty() ? name : fmt::format("{} [{}]", name, capitalize(item.rarity)), menu::PLAIN},
        {"SLOT: " + upper(gear_slot_name(comparison.slot)), LABEL},
        {fmt::format("LEVEL REQ: {}", std::max<std::int64_t>(1, item.level_req)), LABEL},
        {"CURRENTLY: " + (comparison.displaced.empty() ? "NONE" : upper(comparison.displaced)), LABEL},
    };
    for (const std::string& set : comparison.broken_sets) lines.push_back({"BREAKS SET: " + upper(set), WORSE});
    lines.push_back({"STATS (new vs current):", LABEL});
    // Without a set id or a positive set size the head ends here. Bonuses are written with their
    // sign, so 5 becomes +5.
    if (item.set_id.empty() || item.set_size <= 0) return lines;
    lines.push_back({fmt::format("SET: {} ({}/{})", upper(item.set_id), comparison.set_pieces, item.set_size), SET});
    for (const auto& [stat, amount] : item.set_bonus) lines.push_back({fmt::format("  {:+} {}", amount, stat), SET});
    return lines;
}

// An offered 12 against a current 9 gives 12 (+3) in green, 7 gives 7 (-2) in red, and equal
// values show the number alone in grey.
TooltipLine value_of(const GearComparison::Row& row) {
    if (row.offered == row.current) return {std::to_string(row.offered), SAME};
    return {fmt::format("{} ({:+})", row.offered, row.offered - row.current),
            row.offered > row.current ? BETTER : WORSE};
}

// Cuts what is too long, and gives the width of the widest.
int fit(const Font& font, std::vector<TooltipLine>& lines) {
    int widest = 0;
    for (TooltipLine& line : lines) {
        line.text = ellipsize(font, line.text, WIDEST_LINE);
        widest = std::max(widest, font.width(line.text));
    }
    return widest;
}

// Returns the y below them.
int write_column(Canvas& canvas, const Font& font, const std::vector<TooltipLine>& lines, Point at) {
    for (const TooltipLine& line : lines) {
        menu::write(canvas, font, line.text, at, line.colour);
        at.y += font.height() + ROW_GAP;
    }
    return at.y;
}

} // namespace

void draw_item_compare_tooltip(Canvas& canvas, const Play& play, const Item& item, const Pointer& pointer,
                               std::string_view hint) {
    const std::optional<GearComparison> comparison = compare_gear(play.player(), item, play.around.paper_doll);
    if (!comparison) return;
    std::vector<TooltipLine> head = head_of(item, *comparison), labels, values;
    for (const GearComparison::Row& row : comparison->rows) {
        labels.push_back({row.stat + ":", LABEL});
        values.push_back(value_of(row));
    }

    const Font& font = play.type.menu;
    // The values start to the right of the widest label, so that they form one straight column.
    const int value_column = fit(font, labels) + COLUMN_GAP;
    const int lines = static_cast<int>(head.size() + labels.size());
    // The width is that of the widest among head, table and hint. With a font 10 high, five head
    // lines, three stats and no hint, the height is 24 + 8 * 12 - 2 + 6 = 124.
    const Size size{2 * INSIDE + std::max({fit(font, head), value_column + fit(font, values), font.width(hint)}),
                    2 * INSIDE + lines * (font.height() + ROW_GAP) - ROW_GAP + BLOCK_GAP +
                        (hint.empty() ? 0 : BLOCK_GAP + font.height())};
    // The box stands off to the right of the pointer and below it. Where it would cross the right
    // or lower edge it moves back in: 300 wide at x 600 on a canvas of 800 goes to 800 - 300 - 8 =
    // 492.
    Point at = pointer.logical() + Point{51, 16};
    if (at.x + size.w > canvas.size().w) at.x = canvas.size().w - size.w - SCREEN_EDGE;
    if (at.y + size.h > canvas.size().h) at.y = canvas.size().h - size.h - SCREEN_EDGE;
    const Rect box{at.x, at.y, size.w, size.h}, inside = box.inset(INSIDE);
    canvas.fill(box, {16, 48, 160});
    canvas.frame(box, WHITE, 2);

    const int rule = write_column(canvas, font, head, inside.at()) + ROW_GAP;
    canvas.fill({inside.x, rule, inside.w, 1}, WHITE);
    // Labels and values begin at the same y, with the same font and as many lines, which is what
    // keeps each value beside its label.
    write_column(canvas, font, labels, {inside.x, rule + BLOCK_GAP});
    const int below = write_column(canvas, font, values, {inside.x + value_column, rule + BLOCK_GAP});
    menu::write(canvas, font, hint, {inside.x, below + BLOCK_GAP}, {180, 220, 255});
}

} // namespace qm
