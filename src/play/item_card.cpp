/*
 * Builds a card of text about an item and draws it in a box. For gear, the comparison with what
 * the player wears fills a head and a table of stats; without a comparison the tooltip draws
 * nothing, and the ware card falls back on a name and a use. The parts are gathered first, then
 * cut to width and measured, and after that drawn, as the box must be painted before the text.
 */
#include "play/item_card.h"

#include <fmt/format.h>

#include "base/text.h"
#include "characters/gear_comparison.h"
#include "play/play.h"
#include "rules/item_use.h"
#include "ui/glass.h"
#include "ui/panel_parts.h"

namespace qm {
namespace {

constexpr int INSIDE = 12, ROW_GAP = 2, BLOCK_GAP = 10, COLUMN_GAP = 12, SCREEN_EDGE = 8;
constexpr int WIDEST_LINE = 640;
constexpr Rgb NAME{255, 255, 255}, LABEL{220, 220, 220}, SET{200, 255, 200};
constexpr Rgb BETTER{120, 255, 120}, WORSE{255, 120, 120}, SAME{200, 200, 200};
constexpr Rgb HINT{180, 220, 255};

struct Card {
    // labels and values belong together by index, one of each for a stat, and have to stay equally
    // long.
    std::vector<TooltipLine> head, labels{}, values{};
    TooltipLine foot{}; // may be empty
};

TooltipLine title_of(const Item& item) {
    const std::string name = item.name.empty() ? "Unknown" : item.name;
    return {item.rarity.empty() ? name : fmt::format("{} [{}]", name, capitalize(item.rarity)), NAME};
}

std::vector<TooltipLine> head_of(const Item& item, const GearComparison& comparison, std::int64_t level) {
    // A level requirement below 1 is shown as 1, and one equal to the player's level is met.
    std::vector<TooltipLine> lines{
        title_of(item),
        {"SLOT: " + upper(gear_slot_name(comparison.slot)), LABEL},
        {fmt::format("LEVEL REQ: {}", std::max<std::int64_t>(1, item.level_req)),
         item.level_req > level ? WORSE : LABEL},
        {"CURRENTLY: " + (comparison.displaced.empty() ? "NONE" : upper(comparison.displaced)), LABEL},
    };
    for (const std::string& set : comparison.broken_sets) lines.push_back({"BREAKS SET: " + upper(set), WORSE});
    lines.push_back({"STATS (new vs current):", LABEL});
    // The set lines come last, so this return skips nothing else.
    if (item.set_id.empty() || item.set_size <= 0) return lines;
    lines.push_back({fmt::format("SET: {} ({}/{})", upper(item.set_id), comparison.set_pieces, item.set_size), SET});
    for (const auto& [stat, amount] : item.set_bonus) lines.push_back({fmt::format("  {:+} {}", amount, stat), SET});
    return lines;
}

// Offered 12 against 9 gives "12 (+3)", 7 against 9 gives "7 (-2)", and equal values show no
// difference.
TooltipLine value_of(const GearComparison::Row& row) {
    if (row.offered == row.current) return {std::to_string(row.offered), SAME};
    return {fmt::format("{} ({:+})", row.offered, row.offered - row.current),
            row.offered > row.current ? BETTER : WORSE};
}

// Cuts lines that are too long, and gives the width of the widest.
int fit(const Font& font, std::vector<TooltipLine>& lines) {
    // Lines are cut in place, so this has to run before they are written.
    int widest = 0;
    for (TooltipLine& line : lines) {
        line.text = ellipsize(font, line.text, WIDEST_LINE);
        widest = std::max(widest, font.width(line.text));
    }
    return widest;
}

// Returns the y below the lines.
int write_column(Canvas& canvas, const Font& font, const std::vector<TooltipLine>& lines, Point at) {
    for (const TooltipLine& line : lines) {
        canvas.outlined_text(font, line.text, at, line.colour, Align::left, 1);
        at.y += font.height() + ROW_GAP;
    }
    return at.y;
}

void draw_card(Canvas& canvas, const Font& font, Card card, Point at) {
    std::vector<TooltipLine> foot;
    if (!card.foot.text.empty()) foot.push_back(std::move(card.foot));
    const int value_column = fit(font, card.labels) + COLUMN_GAP;
    const int lines = static_cast<int>(card.head.size() + card.labels.size() + foot.size());
    const int blocks = !card.labels.empty() + !foot.empty();
    // Labels and values share rows, so just the labels are counted. With a font 14 high, 6 lines
    // of head, 3 stats and a foot, that is 10 lines and 2 blocks: 24 + 10 * 16 - 2 + 2 * 10 = 202.
    const Size size{
        2 * INSIDE + std::max({fit(font, card.head), value_column + fit(font, card.values), fit(font, foot)}),
        2 * INSIDE + lines * (font.height() + ROW_GAP) - ROW_GAP + blocks * BLOCK_GAP};
    // A card that would stick out is put 8 short of the edge: at 600 with a width of 300 on a
    // canvas of 800, it moves to 492.
    if (at.x + size.w > canvas.size().w) at.x = canvas.size().w - size.w - SCREEN_EDGE;
    if (at.y + size.h > canvas.size().h) at.y = canvas.size().h - size.h - SCREEN_EDGE;
    const Rect box{at.x, at.y, size.w, size.h}, inside = box.inset(INSIDE);
    canvas.fill(box, {16, 48, 160});
    canvas.frame(box, WHITE, 2);

    int y = write_column(canvas, font, card.head, inside.at());
    if (!card.labels.empty()) {
        canvas.fill({inside.x, y + BLOCK_GAP / 2 - ROW_GAP, inside.w, 1}, WHITE);
        y += BLOCK_GAP;
        // Both columns start at the same y, and either one's end would do for placing the foot.
        write_column(canvas, font, card.labels, {inside.x, y});
        y = write_column(canvas, font, card.values, {inside.x + value_column, y});
    }
    write_column(canvas, font, foot, {inside.x, y + BLOCK_GAP});
}

std::optional<Card> card_of_gear(const Play& play, const Item& item) {
    const std::optional<GearComparison> comparison = compare_gear(play.player(), item, play.around.paper_doll);
    if (!comparison) return std::nullopt;
    Card card{head_of(item, *comparison, play.player().level)};
    for (const GearComparison::Row& row : comparison->rows) {
        card.labels.push_back({row.stat + ":", LABEL});
        card.values.push_back(value_of(row));
    }
    return card;
}

} // namespace

void draw_item_compare_tooltip(Canvas& canvas, const Play& play, const Item& item, const Pointer& pointer,
                               std::string_view hint) {
    std::optional<Card> card = card_of_gear(play, item);
    if (!card) return;
    card->foot = {std::string(hint), HINT};
    draw_card(canvas, play.type.menu, *std::move(card), pointer.logical() + Point{51, 16});
}

void draw_ware_card(Canvas& canvas, const Play& play, const Item& item, TooltipLine price, Point corner) {
    std::optional<Card> card = card_of_gear(play, item);
    // Without a comparison the card is the title and the use, with no table and so no rule across
    // it.
    if (!card) card = Card{{title_of(item), {use_of(item), LABEL}}};
    card->foot = std::move(price);
    draw_card(canvas, play.type.menu, *std::move(card), corner);
}

} // namespace qm
