/*
 * Lists the players of the network client's roster in a glass panel and keeps that roster fresh
 * while the panel is open. Opening, the R key and a timer in update() ask the server for places;
 * draw() waits for no answer and shows what the roster holds at that moment. The rows are built
 * and sorted anew for each picture and then filled one by one by draw_row(). The area of the panel
 * goes into the shared layout, which update() empties, so update() has to come before draw() in a
 * frame.
 */
#include "panels/company/online_list.h"

#include <fmt/format.h>

#include "base/text.h"
#include "model/map_title.h"
#include "net/network_client.h"
#include "play/play.h"
#include "ui/glass.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int WIDTH = 360, HEADER = 28, MARGIN = 12, ROW_HEIGHT = 26, MOST_ROWS = 18;
constexpr auto ASKED_EVERY = 5s;
constexpr Rgb PLACE{200, 220, 255};

} // namespace

struct OnlineList::Row {
    const Player* player; // for one frame
    bool here;
    std::string key;

    // Falls back to the id, so that a player without a name still has something to sort by and to
    // show.
    std::string_view name() const { return player->name.empty() ? player->id : player->name; }
};

void OnlineList::toggle() {
    open_ = !open_;
    if (open_) refresh();
}

void OnlineList::back() {
    open_ = false;
    play_.sound_of_closing();
}

void OnlineList::refresh() {
    // The time is noted for every request, so pressing R also puts off the next automatic one by
    // the full five seconds.
    asked_ = play_.now();
    play_.net.request_places();
}

bool OnlineList::handle(const Event& event, const Pointer&) {
    const Key key = newly_pressed(event);
    if (key == Key('r')) refresh();
    if (cancels(key)) back();
    return key == Key('r') || cancels(key);
}

void OnlineList::update(Tick now) {
    play_.layout.people = {}; // until it is drawn
    if (open_ && now - asked_ >= ASKED_EVERY) refresh();
}

void OnlineList::draw(Canvas& canvas, const Pointer&) {
    const MapId own_map(play_.player().map);
    std::vector<Row> rows;
    for (const auto& [id, known] : play_.net.roster().all()) {
        Row& row = rows.emplace_back(Row{known.player.get(), MapId(known.player->map) == own_map});
        // The leading digit outweighs the name: "Zoe" on the own map becomes "0zoe" and stands
        // before "Al" elsewhere, who becomes "1al". Lower case keeps capitals from deciding the
        // order.
        row.key = (row.here ? '0' : '1') + lower(row.name());
    }
    const int count = static_cast<int>(rows.size()), shown = std::min(count, MOST_ROWS);
    // Just the rows that will be drawn are put in order. Those behind them stay unsorted, and
    // nothing but their number is used.
    std::partial_sort(rows.begin(), rows.begin() + shown, rows.end(),
                      [](const Row& a, const Row& b) { return a.key < b.key; });

    // The list makes way for whatever would hide its first rows.
    const int top = play_.layout.below_requests(20);
    // Three rows give a height of 28 + 20 + 78 = 126. With 20 players 18 rows are shown, and 20
    // pixels are added for the line that counts the other two.
    const Rect panel{std::max(10, (canvas.size().w - WIDTH) / 2), top, WIDTH,
                     HEADER + 20 + shown * ROW_HEIGHT + (count > shown ? 20 : 0)};
    play_.layout.people = panel;
    draw_glass_panel(canvas, panel, {.header = HEADER, .line = true});
    const Font& small = play_.type.text;
    canvas.outlined_text(small, fmt::format("Online ({})            [R] Refresh", count),
                         {panel.x + MARGIN, panel.y + HEADER - small.height()}, {255, 255, 0});
    Rect place{panel.x + MARGIN, panel.y + HEADER + 10, WIDTH - 2 * MARGIN, ROW_HEIGHT};
    for (const Row& row : std::span(rows).first(static_cast<std::size_t>(shown))) {
        draw_row(canvas, row, place);
        place.y += ROW_HEIGHT;
    }
    if (count == shown) return;
    canvas.outlined_text(small, fmt::format("+ {} more...", count - shown),
                         {place.x, panel.bottom() - small.height() - 8}, PLACE);
}

// A row is filled from both ends inwards; the name gets the room that is left.
void OnlineList::draw_row(Canvas& canvas, const Row& row, const Rect& place) const {
    const Font &large = play_.type.names, &small = play_.type.text;
    const Player& player = *row.player;
    int left = place.x, right = place.right();
    const auto from_left = [&](const Font& font, std::string_view text, Rgb colour, int gap) {
        canvas.outlined_text(font, text, {left, place.y + (&font == &small ? 2 : 0)}, colour);
        left += font.width(text) + gap;
    };
    const auto from_right = [&](std::string_view text, Rgb colour) {
        canvas.outlined_text(small, text, {right, place.y + 2}, colour, Align::right);
        right -= small.width(text) + 12;
    };

    if (player.staff.is_gm) from_left(large, "[GM]", {255, 0, 0}, 8);
    if (player.staff.is_mod) from_left(large, "[MOD]", {180, 100, 255}, 8);
    const std::string level = fmt::format("[{}]", player.level);
    // Measured afresh at each call, because every tag moves `left` or `right`. The level and the
    // gap before it are set aside here, although they are drawn last.
    const auto room = [&] { return right - left - small.width(level) - 10; };

    const bool is_other = player.id != play_.player().id, fights = is_other && player.in_combat;
    if (fights) from_right("In Combat", {255, 160, 120});
    // Two tags may leave nothing of the name, and the order of the rows also tells who is on the same map.
    const bool crowded = fights && room() - small.width("Same Map") - 12 < large.width(row.name());
    if (is_other && row.here && !crowded) from_right("Same Map", {120, 255, 120});
    // An untouched right end means that no tag was drawn, as is so in the player's own row; then
    // the map's title goes there, at most half a row wide.
    if (right == place.right()) from_right(ellipsize(small, map_title(player.map), place.w / 2), PLACE);

    // The name comes after everything at the right end, or room() would promise it space that a
    // tag takes.
    from_left(large, ellipsize(large, row.name(), room()), WHITE.rgb(), 10);
    from_left(small, level, WHITE.rgb(), 0);
}

} // namespace qm
