/*
 * Shows the panel of rewards after a victory, and draws nothing while the frame has no recap. The
 * texts are all made first, since their number and width decide the panel's size. A column then
 * writes them downwards, moving its own position on after each line, so the calls must come in the
 * order of reading. The foot is placed from the panel's lower edge instead, apart from that flow.
 */
#include "battle_view/recap.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "base/text.h"
#include "battle/balance.h"
#include "battle_view/frame.h"
#include "ui/glass.h"

namespace qm::battle_view {
namespace {

constexpr int HEADER_H = 34, GAP_BELOW_HEADER = 6, FOOTER = 30, MARGIN = 14, INDENT = 22;
constexpr Rgb YELLOW{255, 255, 0}, GREY{200, 200, 200};
constexpr std::string_view TITLE = "VICTORY", FOOT = "PRESS ANY KEY";
constexpr std::size_t MOST_LOOT_LINES = 60; // more would lie below any screen

struct Line {
    std::string text;
    Rgb colour = WHITE.rgb();
};
using Lines = std::vector<Line>;

std::string_view short_name(std::string_view name, std::string_view missing) {
    return name.empty() ? missing : first_characters(name, balance::LONGEST_NAME);
}

std::string each_of(const Recap::Split& split) {
    // A remainder is named only if there is one: 33 each with 1 left over reads "(each: 33, +1 to
    // leader)".
    if (split.rest == 0) return fmt::format("(each: {})", split.each);
    return fmt::format("(each: {}, +{} to leader)", split.each, split.rest);
}

Lines sums_of(const Recap& recap) {
    // A line without a colour of its own takes the white of Line.
    return {{fmt::format("EXP: {}   {}", recap.exp.total, each_of(recap.exp))},
            {fmt::format("GIL: {}  {}", recap.gold.total, each_of(recap.gold))},
            {fmt::format("PARTY SIZE: {}   (Alive used for split: {})", recap.shares.size(), recap.standing), GREY}};
}

Lines shares_of(const Recap& recap) {
    Lines lines;
    for (const Recap::Share& share : recap.shares) {
        lines.push_back({fmt::format("- {}{}: +{} EXP, +{} G", short_name(share.name, "???"),
                                     share.is_leader ? " (LEADER)" : "", share.exp, share.gold)});
    }
    return lines;
}

Lines loot_of(const Recap& recap) {
    Lines lines;
    // The smaller of the two counts is taken because a span may not be asked for more than it
    // holds.
    for (const Item& item : std::span(recap.loot).first(std::min(recap.loot.size(), MOST_LOOT_LINES))) {
        lines.push_back({fmt::format("- {}", short_name(item.name, "Unknown")), item.get_color()});
    }
    return lines;
}

// In company the recap closes by itself, and says so in time.
std::string foot_of(const Recap& recap, Tick now) {
    // Without a closing time the rest is huge, which leads to the plain foot just as a time
    // already past does.
    const auto left = recap.closes().value_or(Tick::max()) - now;
    if (left > balance::LAST_SECONDS || left <= 0s) return std::string(FOOT);
    // Rounds up, so 2.1 seconds left read as 3 and the count never shows 0.
    return fmt::format("{} (closes in {} s)", FOOT, std::chrono::ceil<std::chrono::seconds>(left).count());
}

// Writes down the panel, row under row.
struct Column {
    const Frame& frame;
    Rect panel;
    int row, y;

    void write(const Lines& lines, int indent) {
        for (const Line& line : lines) {
            frame.canvas.outlined_text(frame.panel_font, line.text, {panel.x + indent, y}, line.colour);
            y += row;
        }
    }
    // Draws the rule `gap` pixels below the last row and the heading 6 further down. Whoever
    // changes that 6 must also change the height in draw_recap, which counts gap and 6 together as
    // 14 for the loot.
    void section(int gap, std::string heading, const Lines& lines) {
        frame.canvas.fill({panel.x + MARGIN, y + gap, panel.w - 2 * MARGIN + 1, 1}, WHITE);
        y += gap + 6;
        write({{std::move(heading), YELLOW}}, MARGIN);
        write(lines, INDENT);
    }
};

} // namespace

void draw_recap(const Frame& frame) {
    const Recap* recap = frame.recap();
    if (!recap) return;
    const Lines sums = sums_of(*recap), shares = shares_of(*recap), loot = loot_of(*recap);
    const Size screen = frame.layout.screen;

    int widest = 0;
    for (const Lines* lines : {&sums, &shares, &loot}) {
        for (const Line& line : *lines) widest = std::max(widest, frame.font.width(line.text));
    }
    const int row = std::max(18, frame.panel_font.line_step() + 1);
    // The 1 beside the shares is their heading. With four shares and rows of 18 this comes to 246,
    // and two pieces of loot add 68.
    int height = 12 + HEADER_H + GAP_BELOW_HEADER + 20 + int(sums.size() + 1 + shares.size()) * row + FOOTER;
    if (!loot.empty()) height += 14 + int(1 + loot.size()) * row;
    // The screen has the last word over the text, but not below 300: on a screen 400 wide the
    // panel is 380, although 420 is the usual least.
    const int width = std::min(std::max(420, widest + 2 * MARGIN + 20), std::max(300, screen.w - 20));
    // The upper edge follows the screen between 8 and 18 pixels: a height of 480 gives 14, one of
    // 720 gives 18. The panel takes up to 60 percent of the height, or 170 if that is more.
    const Rect panel{(screen.w - width) / 2, bound(int(screen.h * 0.03), 8, 18), width,
                     std::min(std::max(186, height), std::max(170, int(screen.h * 0.6)))};

    Canvas& canvas = frame.canvas;
    draw_glass_panel(canvas, panel, {.header = HEADER_H, .shadow = false, .line = true});
    canvas.outlined_text(frame.font, TITLE, {panel.centre().x, panel.y + 10}, YELLOW, Align::centre);
    Column column{frame, panel, row, panel.y + HEADER_H + GAP_BELOW_HEADER};
    column.write(sums, MARGIN);
    column.section(6, "PARTY REWARDS:", shares);
    if (!loot.empty()) column.section(8, "LOOT:", loot);
    canvas.outlined_text(frame.panel_font, foot_of(*recap, frame.now), {panel.centre().x, panel.bottom() - 26}, GREY,
                         Align::centre);
}

} // namespace qm::battle_view
