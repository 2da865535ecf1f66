/*
 * Draws the party's panel as a stack of rows of equal height, with two bars and their numbers for
 * a member. The texts of all rows are made and measured before the first is drawn, because the
 * widest decides where the common column of numbers begins and how long the bars are. The panel
 * grows with the party until the layout's bottom stops it, and members whose rows no longer fit
 * are left out.
 */
#include "battle_view/rail.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "base/text.h"
#include "battle/balance.h"
#include "battle_view/frame.h"
#include "battle_view/soft_panel.h"
#include "ui/glass.h"

namespace qm::battle_view {
namespace {

constexpr int TOP = 14, ROW = 58, MARGIN = 10, LOWEST_RAIL = 92;
constexpr int BAR_HEIGHT = 9, BAR_PITCH = 14;
constexpr Rgb COL_HP{80, 205, 120}, COL_SP{85, 150, 240}, SEPARATOR{66, 92, 126};

struct Gauge {
    // Keeps the share between 0 and 1: -5 of 100 counts as 0, and 120 of 100 becomes 120 of 120.
    // The maximum is worked out from the value, so the value must stay declared before it.
    Gauge(std::int64_t has, std::int64_t could) : value(std::max<std::int64_t>(0, has)), most(std::max(value, could)) {}
    // The divisor is at least 1, so a maximum of 0 gives an empty bar.
    double filled() const { return double(value) / double(std::max<std::int64_t>(1, most)); }
    std::int64_t value, most;
};

// Refers to the fighter without copying him, so rows mustn't outlive the party's list. The gauges
// must be declared before the texts, which are written from them.
struct Row {
    explicit Row(const Fighter& fighter)
        : member(fighter),
          hp(fighter->hp, fighter->max_hp),
          sp(fighter->mp, fighter->max_mp),
          hp_text(fmt::format("HP {}/{}", hp.value, hp.most)),
          sp_text(fmt::format("SP {}/{}  SH {}/{}", sp.value, sp.most, fighter->barriers.physical,
                              fighter->barriers.magic)) {}

    const Fighter& member;
    Gauge hp, sp;
    std::string hp_text, sp_text;
};

void draw_bar(Canvas& canvas, const Rect& bar, double filled, Rgb colour) {
    canvas.fill(bar, {10, 12, 16});
    Rect inside = bar.inset(1);
    canvas.fill(inside, {18, 24, 36});
    inside.w = int(round_even(inside.w * filled));
    canvas.fill(inside, colour);
    // The upper edge is lighter by 52 and stops at 255: the green of the hit points goes from 205
    // to 255, not 257.
    const auto lit = [](int channel) { return std::min(255, channel + 52); };
    canvas.fill({inside.x + 1, inside.y, inside.w - 2, 1}, {lit(colour.r), lit(colour.g), lit(colour.b)});
}

void draw_row(const Frame& frame, const Row& row, const Rect& rail, int y, int numbers_x) {
    Canvas& canvas = frame.canvas;
    const Font& font = frame.panel_font;
    const int left = rail.x + MARGIN, right = rail.right() - MARGIN;
    const std::string points = fmt::format("BP {}", row.member.boost_points);
    const std::string_view name = first_characters(row.member->name, balance::LONGEST_NAME);
    // The name gives way to the boost points, which are measured first and keep a gap of 4 pixels.
    canvas.outlined_text(font, ellipsize(font, name, right - left - font.width(points) - 4), {left, y}, menu::TEXT);
    canvas.outlined_text(font, points, {right, y}, menu::DIM, Align::right);

    const Rect bar{left, y + font.line_step() + 2, bound(numbers_x - left - MARGIN, 24, rail.w - 28), BAR_HEIGHT};
    draw_bar(canvas, bar, row.hp.filled(), COL_HP);
    draw_bar(canvas, bar.moved(0, BAR_PITCH), row.sp.filled(), COL_SP);
    canvas.outlined_text(font, row.hp_text, {numbers_x, bar.y - 2}, menu::MUTED);
    canvas.outlined_text(font, row.sp_text, {numbers_x, bar.y + BAR_PITCH - 2}, menu::DIM);
}

} // namespace

void draw_rail(const Frame& frame) {
    const Layout& layout = frame.layout;
    const std::vector<Fighter>& members = frame.battle.fighters().members();
    const int height = bound(int(members.size()) * ROW + 2 * MARGIN, LOWEST_RAIL, layout.bottom - TOP - MARGIN);
    const Rect rail = layout.fitted({layout.rail_x, TOP, layout.rail_width, height});
    draw_soft_panel(frame.canvas, rail, PanelStyle::rail);
    // Set after the panel is drawn, so it holds back the rows but not the panel's own border.
    const Clip clip(frame.canvas, rail.inset(2));

    // The numbers of all stand in one column, and the bars get what that leaves.
    const std::vector<Row> rows(members.begin(), members.end());
    int widest = 0;
    for (const Row& row : rows) {
        widest = std::max({widest, frame.panel_font.width(row.hp_text), frame.panel_font.width(row.sp_text)});
    }
    // The cap leaves the bars some width however long the numbers are. In a rail 200 wide with
    // texts up to 100, the numbers start 90 from its left edge and the bars are 70 long.
    const int numbers_x = rail.right() - MARGIN - std::min(widest, std::max(56, rail.w - 2 * MARGIN - 34));

    for (int y = rail.y + ROW; y < rail.bottom() - 12; y += ROW) {
        frame.canvas.fill({rail.x + MARGIN, y, rail.w - 2 * MARGIN + 1, 1}, SEPARATOR);
    }
    int y = rail.y + MARGIN;
    for (const Row& row : rows) {
        if (y + ROW - 4 > rail.bottom()) break;
        draw_row(frame, row, rail, y, numbers_x);
        y += ROW;
    }
}

} // namespace qm::battle_view
