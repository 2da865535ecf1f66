/*
 * Shows ranked lists of players on tabs and asks the server for fresh ones while it is open.
 * open() sends the first request and takes what is known at once, so there are lists to paint
 * before an answer comes. update() repeats the request and takes the rankings again when their
 * revision changes. draw() paints the chosen tab and notes in spots_ what a press at a place
 * means, which click() reads later. tab_ has to stay an index into rankings_, so both
 * take_rankings() and show_tab() limit it.
 */
#include "panels/books/leaderboard.h"

#include <fmt/format.h>

#include <algorithm>

#include "characters/snapshot.h"
#include "net/network_client.h"
#include "panels/books/touch_page.h"
#include "play/actions.h"
#include "play/play.h"
#include "rules/leaderboard.h"
#include "ui/panel_parts.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr auto ASKED_EVERY = 5s;
constexpr int LEAST_WIDTH = 620, HEIGHT = 500;
constexpr Rgb ROW{200, 200, 200};

std::vector<Ranking> rank_known_players(const Roster& roster) {
    std::vector<LeaderboardEntry> entries;
    for (const auto& [id, known] : roster.all()) entries.push_back(snapshot_player(to_dict(*known.player)));
    std::vector<const LeaderboardEntry*> players;
    // A loop of its own, once entries is complete: growing the vector could move its elements and
    // leave the pointers dangling.
    for (const LeaderboardEntry& entry : entries) players.push_back(&entry);
    return read_rankings(compute_leaderboard(players));
}

std::string score_text(Ranking::Of of, const Ranking::Entry& entry) {
    switch (of) {
        case Ranking::Of::experience:
            return fmt::format("{} xp (Lv {})", entry.score, entry.level);
        case Ranking::Of::kills:
            return fmt::format("{} kills", entry.score);
        case Ranking::Of::deaths:
            return fmt::format("{} deaths", entry.score);
        case Ranking::Of::time_played:
            // The score is in seconds: 3725 gives "1h 2m", as 3725 % 3600 = 125 and 125 / 60 = 2.
            return fmt::format("{}h {}m", entry.score / 3600, entry.score % 3600 / 60);
        case Ranking::Of::profession:
            // A profession's score is a level, which the last line prints.
            break;
    }
    return fmt::format("Lv {}", entry.score);
}

std::string title_at(WallTime now, const Leaderboard& told) {
    if (!told.made_ms) return "Leaderboards";
    // A stamp that lies ahead of now counts as age 0. Seconds are cut, not rounded: 12'999 ms
    // shows as 12s.
    const std::int64_t age = std::max<std::int64_t>(0, to_epoch_ms(now) - *told.made_ms);
    return fmt::format("Leaderboards  (updated {}s ago)", age / 1000);
}

} // namespace

void Leaderboards::open() {
    open_ = true;
    spots_.clear();
    // Fills rankings_, which draw() needs, before the first picture. The tab of the last visit is
    // kept if it still exists.
    ask_server();
}

void Leaderboards::ask_server() {
    asked_ = play_.now();
    play_.net.send({{"type", "leaderboard_request"}, {"player_id", play_.player().id}});
    // Doesn't wait for the answer. While the server names nobody, this also ranks the known
    // players afresh with each request, though the revision stays the same.
    take_rankings();
}

void Leaderboards::take_rankings() {
    const Leaderboard& told = play_.net.panels().leaderboard;
    revision_ = told.revision;
    rankings_ = told.names_nobody() ? rank_known_players(play_.net.roster()) : told.rankings;
    // If there are fewer lists than before, the tab moves to the last one. The scroll position
    // isn't touched, so a refresh doesn't throw the reader back to the top.
    tab_ = std::min(tab_, int(rankings_.size()) - 1);
}

void Leaderboards::update(Tick now) {
    if (!open_) return;
    // Counts from the last request, not from the last answer, so update() asks a silent server no
    // more often.
    if (now - asked_ >= ASKED_EVERY) ask_server();
    // Answers come between the requests and are noticed by their new revision.
    if (revision_ != play_.net.panels().leaderboard.revision) take_rankings();
}

void Leaderboards::show_tab(int tab) {
    // Stops at the first and the last tab instead of wrapping, so the arrows in draw() may name a
    // tab one beyond either end.
    tab_ = std::clamp(tab, 0, int(rankings_.size()) - 1);
    rows_.choose(0);
}

// ---- Keys and pointer -----------------------------------------------------------------------------------------------

void Leaderboards::back() {
    open_ = false;
    play_.sound_of_closing();
}

bool Leaderboards::handle(const Event& event, const Pointer& pointer) {
    // Compared again after the event, so that one that moves neither the tab nor the rows doesn't
    // make the sound of moving.
    const std::pair before{tab_, rows_.first()};
    const bool used = event.kind == Event::Kind::wheel || event.kind == Event::Kind::mouse_down
                          ? handle_pointer(event, pointer)
                          : handle_key(event);
    if (before != std::pair{tab_, rows_.first()}) play_.sound("menu_move");
    return used;
}

bool Leaderboards::handle_pointer(const Event& event, const Pointer& pointer) {
    if (event.kind == Event::Kind::wheel) {
        // A positive step means up, towards the lower row numbers, hence the minus.
        rows_.scroll(-event.steps.y);
    } else if (is_left_press(event)) {
        click(event, pointer);
    } else if (is_right_press(event)) {
        back();
    } else {
        return false;
    }
    return true;
}

bool Leaderboards::handle_key(const Event& event) {
    const Key key = pressed(event), arrow = arrow_key(key), letter = newly_pressed(event);
    if (arrow == Key::left || arrow == Key::right) {
        show_tab(tab_ + (arrow == Key::left ? -1 : 1));
    } else if (key == Key::up || key == Key::down) {
        rows_.scroll(key == Key::up ? -1 : 1);
    } else if (letter == Key('l') || letter == Key('b')) {
        back();
        // This book has shut by now, which matters because the codex is modal too.
        if (letter == Key('b')) play_.ask(Action::codex);
    } else {
        return false;
    }
    return true;
}

void Leaderboards::click(const Event& event, const Pointer& pointer) {
    const std::optional<Spot> spot = spots_.at(event.at, pointer.viewport);
    if (!spot && play_.mobile) return; // a thumb has missed its button
    // A press beside the panel closes the book just as the close button does. One on the bare
    // panel passes the lines below without effect.
    if (!spot || spot->kind == Spot::close) return back();
    if (spot->kind == Spot::scroll) rows_.scroll(spot->number);
    if (spot->kind == Spot::tab) show_tab(spot->number);
}

// ---- The picture ----------------------------------------------------------------------------------------------------

void Leaderboards::draw(Canvas& canvas, const Pointer& pointer) {
    const Font& font = play_.type.menu;
    std::vector<std::string_view> labels;
    int width = 44;
    // Adds up the tabs' widths, so that the panel can grow beyond LEAST_WIDTH for them. The labels
    // are views of the titles in rankings_, which must not change before the tabs are drawn.
    for (const Ranking& ranking : rankings_) width += font.width(labels.emplace_back(ranking.title)) + 12;

    const bool touch = has_touch_layout(play_);
    const Rect panel =
        touch ? touch_page(play_.layout) : play_.layout.above_bar({std::max(LEAST_WIDTH, width), HEIGHT});
    const std::string title = title_at(play_.net.wall_time(), play_.net.panels().leaderboard);
    const Framed frame = draw_titled_frame(canvas, font, panel, title, pointer, {.title = {255, 235, 180}});
    spots_.clear();
    spots_.add(panel, {Spot::panel});
    spots_.add(frame.close, {Spot::close});

    const std::vector<Rect> tabs = draw_tabs(canvas, font, frame.inside, labels, tab_, pointer);
    for (std::size_t i = 0; i < tabs.size(); ++i) spots_.add(tabs[i], {Spot::tab, int(i)});
    // Needs at least one tab, so draw() counts on open() having filled rankings_.
    int top = tabs.back().bottom() + 10;
    if (touch) {
        draw_arrow(canvas, "<", {panel.x + 26, top + 12}, {Spot::tab, tab_ - 1}, pointer);
        // Both arrows stand at the same height, so the lower edge of one is enough to place the
        // rows.
        top = draw_arrow(canvas, ">", {panel.right() - 26, top + 12}, {Spot::tab, tab_ + 1}, pointer).bottom() + 8;
    }
    draw_rows(canvas, {frame.inside.x, top, frame.inside.w, frame.inside.bottom() - top}, pointer);
}

Rect Leaderboards::draw_arrow(Canvas& canvas, std::string_view label, Point centre, Spot spot, const Pointer& pointer) {
    const Rect button = centred(small_button_size(play_.type.menu, label), centre);
    draw_small_button(canvas, play_.type.menu, button, label, {210, 210, 220}, pointer.on(button));
    spots_.add(button, spot);
    return button;
}

void Leaderboards::draw_rows(Canvas& canvas, const Rect& room, const Pointer& pointer) {
    const Font& font = play_.type.menu;
    const Ranking& ranking = rankings_[std::size_t(tab_)];
    const int step = font.height() + 8;
    // Comes before first() and end() are used, for the list and the room may have changed since
    // the last picture. Only whole rows count: 400 pixels at a step of 30 give 13.
    rows_.fit(int(ranking.entries.size()), room.h / step);
    // Returns before the scroll areas are added, so a press on an empty list meets the bare panel.
    if (ranking.entries.empty()) return canvas.text(font, "No entries yet.", room.at(), ROW);

    for (int i = rows_.first(); i < rows_.end(); ++i) {
        const Ranking::Entry& entry = ranking.entries[std::size_t(i)];
        const Rect row = rows_.place(i, room, step);
        // At their own size the icons would cover each other.
        const Rect icon{row.x, row.y, step - 1, step - 1};
        canvas.draw(play_.icons.get_menu_icon(class_icon_key(entry.jobclass)), icon, {.smooth = true});
        const std::string line = fmt::format("{}. {} - {}", i + 1, entry.name, score_text(ranking.of, entry));
        // The 24 pixels are the gap of 6 after the icon and 18 left free on the right, where the
        // scroll bar runs.
        canvas.text(font, ellipsize(font, line, row.w - icon.w - 24), {icon.right() + 6, row.y + 4}, ROW);
    }
    // As tall as the rows shown, not as the room, which may have a part of a row left over.
    const Rect track{room.right() - 6, room.y, 6, (rows_.end() - rows_.first()) * step};
    draw_scroll_bar(canvas, track, rows_.thumb(track));
    // The whole room scrolls down by a row, but its upper half, laid over it next, scrolls up
    // instead.
    spots_.add(room, {Spot::scroll, 1});
    spots_.add({room.x, room.y, room.w, room.h / 2}, {Spot::scroll, -1});
    if (!has_touch_layout(play_) || rows_.thumb(track).empty()) return;
    // Added after the two halves, because the arrows lie on top of them.
    draw_arrow(canvas, "^", {track.x, track.y + 11}, {Spot::scroll, -1}, pointer);
    draw_arrow(canvas, "v", {track.x, track.bottom() - 11}, {Spot::scroll, 1}, pointer);
}

} // namespace qm
