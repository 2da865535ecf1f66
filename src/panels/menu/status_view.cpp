/*
 * Lays the sheet out from top to bottom as blocks of text lines, with the gear grid below them.
 * The text is first made into labels, then broken into lines for the width, then written, and
 * drawing and measuring break the stats in the same way so that they agree on the height. The
 * statuses are the flexible part: they get whatever height the rest leaves over. Everything is
 * built anew from the player on each call, so nothing here has to be told of changes.
 */
#include "panels/menu/status_view.h"

#include <fmt/format.h>

#include "characters/levelling.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "rules/status_list.h"

namespace qm {
namespace {

// clang-format off
constexpr GearGrid::Cell CELLS[] = {
    {GearSlot::weapon,     "Weapon",      "weapon"},
    {GearSlot::offhand,    "Offhand",     "offhand"},
    {GearSlot::helmet,     "Helmet",      "helmet"},
    {GearSlot::chest,      "Chest",       "chest"},
    {GearSlot::gloves,     "Gloves",      "gloves"},
    {GearSlot::legs,       "Legs",        "legs"},
    {GearSlot::boots,      "Boots",       "boots"},
    {GearSlot::lantern,    "Lantern",     "lantern"},
    {GearSlot::accessory1, "Accessory 1", "accessory1"},
    {GearSlot::accessory2, "Accessory 2", "accessory2"},
};
// clang-format on

constexpr int LINE = 25, HINT_LINE = 24, BLOCK_GAP = 15, SMALL_GAP = 10, LABEL_GAP = 40;
constexpr int MOST_LINES_OF_STATS = 3;
constexpr std::string_view LAST_HINT = "Equip cosmetics from Inventory; unequip with Enter/U/Delete.";

using Labels = std::vector<std::string>;

// The six labels take one line each, and fixed_height counts on that number.
Labels head_of(const Player& me) {
    return {"Name: " + me.name,
            "Race: " + (me.race.empty() ? "?" : me.race),
            "Class: " + (me.jobclass.empty() ? "None" : me.jobclass),
            fmt::format("Level: {}", me.level),
            fmt::format("HP: {}/{}   MP: {}/{}", bound<std::int64_t>(me.hp, 0, me.max_hp), me.max_hp,
                        bound<std::int64_t>(me.mp, 0, me.max_mp), me.max_mp),
            fmt::format("EXP: {}       Next Level: {}", me.exp, exp_to_next_level(me))};
}

// What his gear adds to hit points and mana is among the maxima above.
Labels stats_of(const Player& me) {
    Labels labels;
    for (const auto& [stat, value] : me.stats) {
        if (stat != "HP" && stat != "MP") labels.push_back(fmt::format("{}: {}", stat, value));
    }
    return labels;
}

Labels statuses_of(const Player& me) {
    Labels labels;
    for (const auto& [label, turns] : active_statuses(me.statuses))
        labels.push_back(fmt::format("{}: {}T", label, turns));
    return labels;
}

// Labels side by side in as many lines as they need, and in one at least. What goes beyond `most` lines is counted
// instead.
std::vector<Labels> in_lines(const Font& font, const Labels& labels, int width, int most) {
    // The one line exists even without labels, so an empty list takes as much height as a short
    // one.
    std::vector<Labels> lines(1);
    int x = 0;
    for (auto label = labels.begin(); label != labels.end(); ++label) {
        const std::string shown = ellipsize(font, *label, width);
        // The first label of a line is accepted without a test, as it was already cut to the
        // width. In a width of 300, labels of 100 stand at 0 and 140; the third would begin at 280
        // and goes to the next line.
        if (x > 0 && x + font.width(shown) > width) {
            if (std::ssize(lines) >= most) {
                // The count takes the place of the last label shown, hence the + 1 for that one.
                // If the eighth of ten labels finds no room, the seventh gives way and "+4" stands
                // for the last four. Since x > 0, there is a label to replace.
                lines.back().back() = fmt::format("+{}", labels.end() - label + 1);
                break;
            }
            lines.emplace_back();
            x = 0;
        }
        lines.back().push_back(shown);
        x += font.width(shown) + LABEL_GAP;
    }
    return lines;
}

std::vector<Labels> one_a_line(const Font& font, const Labels& labels, int width) {
    std::vector<Labels> lines;
    for (const std::string& label : labels) lines.push_back({ellipsize(font, label, width)});
    return lines;
}

// Returns the y below the lines.
int write_lines(Canvas& canvas, const Font& font, const std::vector<Labels>& lines, Point at,
                Rgb colour = menu::PLAIN) {
    // A line without labels still moves y on, which keeps empty stats in step with the measured
    // height.
    for (const Labels& line : lines) {
        int x = at.x;
        for (const std::string& label : line) {
            menu::write(canvas, font, label, {x, at.y}, colour);
            x += font.width(label) + LABEL_GAP;
        }
        at.y += LINE;
    }
    return at.y;
}

} // namespace

StatusView::StatusView(Play& play, MenuHost& host) : MenuView(play, host), grid_(play, CELLS) {}

// Must follow every change to the layout in `draw`, which works out the room for the statuses from
// it. With two lines of stats and a hint that fits on one line, it is 11 * 25 + 2 * 24 + 60 = 383
// and the grid's height.
int StatusView::fixed_height(int width) const {
    constexpr int HEAD_AND_HEADINGS = 6 + 3;
    const Font& font = play_.type.menu;
    const auto stats = in_lines(font, stats_of(play_.player()), width, MOST_LINES_OF_STATS).size();
    const auto hints = 1 + wrap_words(font, LAST_HINT, width).size();
    return (HEAD_AND_HEADINGS + static_cast<int>(stats)) * LINE + grid_.height() + static_cast<int>(hints) * HINT_LINE +
           2 * BLOCK_GAP + 3 * SMALL_GAP;
}

int StatusView::wanted_height(const Rect& room) const {
    // One line for each status, and one for "None" if there are none. In a room of this height
    // `draw` has no need to let statuses share lines.
    return fixed_height(room.w) + std::max(1, static_cast<int>(active_statuses(play_.player().statuses).size())) * LINE;
}

void StatusView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Font& font = play_.type.menu;
    const Player& me = play_.player();
    int y = room.y;
    // Each call moves y below what it wrote, so the order of the calls is the order on the screen.
    const auto put = [&](const std::vector<Labels>& lines, Rgb colour = menu::PLAIN) {
        y = write_lines(canvas, font, lines, {room.x, y}, colour);
    };
    const auto put_heading = [&](int gap, const char* text) {
        y += gap;
        put({Labels{text}});
    };

    put(one_a_line(font, head_of(me), room.w));
    put_heading(SMALL_GAP, "Stats:");
    put(in_lines(font, stats_of(me), room.w, MOST_LINES_OF_STATS));

    put_heading(BLOCK_GAP, "Status Effects:");
    const Labels statuses = statuses_of(me);
    // If 83 pixels are left over, three lines fit. In a room that is too low this can be zero or
    // negative; in_lines then still gives one line.
    const int most = (room.h - fixed_height(room.w)) / LINE;
    if (statuses.empty()) {
        put({Labels{"None"}}, {160, 160, 160});
    } else {
        // Five statuses in a room for three lines share those lines, and any that still don't fit
        // are counted at the end.
        put(std::ssize(statuses) <= most ? one_a_line(font, statuses, room.w) : in_lines(font, statuses, room.w, most));
    }

    put_heading(BLOCK_GAP, "Equipment:");
    grid_.draw(canvas, {room.x, y}, room.w);
    y += grid_.height() + SMALL_GAP;
    menu::write(canvas, font, "Vanity is in the VANITY tab.", {room.x, y}, {170, 190, 220});
    menu::write_wrapped(canvas, font, LAST_HINT, {room.x, y + HINT_LINE}, room.w, HINT_LINE, {140, 160, 190});
}

} // namespace qm
