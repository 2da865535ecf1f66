/*
 * Lets the player browse quests under three tabs, accept them and hand them in. Rows are a copy
 * built from the quest log: update() compares the log's revision with the one they were made from
 * and rebuilds them when it differs. A deed is only sent as a message, and the log's next change
 * shows its result. Each rebuild passes through keep_accepted() and then follow_rows(), which
 * keeps the cursor on its quest by id. Drawing records the clickable spots that handle_press()
 * looks up.
 */
#include "panels/town/quest_menu.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "net/network_client.h"
#include "play/marks.h"
#include "play/play.h"
#include "play/quest_rewards.h"
#include "ui/glass.h"
#include "ui/list_keys.h"
#include "ui/panel_parts.h"
#include "ui/presses.h"

namespace qm {
namespace {

using Deed = QuestRow::Deed;

constexpr std::string_view TABS[] = {"Active", "Available", "Completed"};
constexpr int TAB_COUNT = std::ssize(TABS);
constexpr auto ASKS_AGAIN_AFTER = 1s;
constexpr Rgb GOLDEN{255, 235, 180}, PLAIN{220, 220, 220};
constexpr std::string_view KEYS = "[Up/Down] Move   [Left/Right] Tab   [Enter] Accept/Turn-In   ",
                           CLOSE = "[Esc] Close";

} // namespace

// Shows what the log already holds at once, while the fresh list is still on its way; when that
// changes the log, update() makes the rows again.
void QuestMenu::open(const std::string& giver) {
    open_ = true;
    tab_ = first_tab(play_.net.panels().quests, play_.net.wall_time(), play_.player().level);
    giver_ = giver;
    ask_for_list();
    turn_to(tab_);
    log_line("[QUEST][WORLD] Opened quest menu at {}", giver);
}

void QuestMenu::back() {
    open_ = false;
    log_line("[QUEST][UI] closed");
}

void QuestMenu::ask_for_list() {
    // Noted at each request, so that update() waits a full second before it asks again.
    asked_ = play_.now();
    play_.net.request_quest_list();
}

void QuestMenu::make_rows() {
    const QuestLog& log = play_.net.panels().quests;
    revision_ = log.revision();
    // The exchange puts the new rows in place before keep_accepted() runs, so that method receives
    // the old rows and inserts into the new ones.
    keep_accepted(std::exchange(rows_, build_quest_menu_items(log, tab_, play_.net.wall_time(), play_.player().level)));
    follow_rows();
}

// Must follow every change of rows_, or the cursor would keep ids and a choice that no longer
// match. The second argument is how many rows fit: a list 424 high with a pitch of 52 holds 8.
void QuestMenu::follow_rows() {
    std::vector<std::string> ids;
    for (const QuestRow& row : rows_) ids.push_back(row.quest.id);
    cursor_.follow(std::move(ids), list().h / pitch());
}

// What the player has just taken stays where it stood, so that no other quest comes under a second press.
void QuestMenu::keep_accepted(std::vector<QuestRow> before) {
    if (tab_ != QuestTab::available) return;
    const QuestLog& log = play_.net.panels().quests;
    // The quest just taken is already in the log here, so a single active one means it is the
    // player's first, and only then is the hint given.
    const bool knows_tracker = log.active().size() > 1;
    for (std::size_t i = 0; i < before.size(); ++i) {
        QuestRow& row = before[i];
        // Old rows without progress are left to the new list, which has them if they are still on
        // offer.
        if (!log.progress_of(row.quest.id)) continue;
        // The deed becomes noop below, so later rebuilds keep the row without announcing it a
        // second time.
        if (row.deed == Deed::accept) {
            const char* hint = play_.mobile || knows_tracker ? "" : " Q shows the way, and counts along.";
            play_.show_party_message(fmt::format("Accepted: {}.{}", row.quest.title, hint));
        }
        row.deed = Deed::noop;
        row.status = "Accepted";
        // Going upwards through the old places puts each row back where it was. If B of A, B, C is
        // taken, the new list is A, C and B goes in at 1. The minimum guards against a list that
        // has become shorter than that place.
        rows_.insert(rows_.begin() + std::min(std::ssize(rows_), std::ptrdiff_t(i)), std::move(row));
    }
}

void QuestMenu::update(Tick now) {
    if (!open_) return;
    const QuestLog& log = play_.net.panels().quests;
    // Asks once a second until the definitions have come, in case a request went unanswered.
    if (!log.has_definitions() && now - asked_ > ASKS_AGAIN_AFTER) ask_for_list();
    if (log.revision() != revision_) make_rows();
}

// ---- What the player does -------------------------------------------------------------------------------------------

bool QuestMenu::handle(const Event& event, const Pointer& pointer) {
    if (is_left_press(event) || is_right_press(event)) return handle_press(event, pointer);
    const Key key = pressed(event);
    // The app's back key is left unhandled, for the caller to deal with.
    if (key == Key::none || key == Key::app_back) return false;
    const int sideways = key == Key::left || key == Key('q') ? -1 : key == Key::right || key == Key('e') ? 1 : 0;
    if (const int step = menu::step_of(event); step != 0 || sideways != 0) {
        cursor_.choose(cursor_.list().chosen() + step);
        // The tab wraps round: left from the first gives floor_mod(-1, 3) = 2, the last. turn_to()
        // resets the cursor, so a step made in the same event does not outlast the change of tab.
        if (sideways != 0) turn_to(static_cast<QuestTab>(floor_mod(static_cast<int>(tab_) + sideways, TAB_COUNT)));
        play_.sound("menu_move");
    } else if (event.repeated) {
        // Only the choice moves on while a key is held.
    } else if (confirms(key)) {
        act();
    } else if (key == Key::escape) {
        leave();
    } else {
        play_.sound("menu_select");
    }
    // Other keys are taken as well, even those that do nothing here, so they do not act behind the
    // menu.
    return true;
}

bool QuestMenu::handle_press(const Event& event, const Pointer& pointer) {
    const std::optional<Spot> spot = spots_.at(pointer.at, pointer.viewport);
    // A right press leaves wherever the pointer is. A left press that hits no spot does nothing,
    // yet is still taken.
    if (is_right_press(event) || spot == Spot{Spot::close}) {
        leave();
    } else if (spot == Spot{Spot::deed}) {
        act();
    } else if (spot) {
        spot->kind == Spot::tab ? turn_to(static_cast<QuestTab>(spot->number)) : cursor_.choose(spot->number);
        play_.sound("menu_move");
    }
    return true;
}

void QuestMenu::leave() {
    // The sound belongs here and not in back(), which closes silently when called on its own.
    play_.sound("menu_back");
    back();
}

void QuestMenu::turn_to(QuestTab tab) {
    tab_ = tab;
    cursor_ = {};
    // Emptied before the rebuild so that keep_accepted() finds no old rows. Otherwise rows of the
    // tab just left could be carried into Available.
    rows_.clear();
    make_rows();
}

void QuestMenu::act() {
    if (rows_.empty()) return;
    // A reference into rows_, so it must not be used after the erase below. An accept leaves the
    // row alone until the log changes and keep_accepted() marks it.
    const QuestRow& row = rows_[std::size_t(cursor_.list().chosen())];
    if (row.deed == Deed::noop) return;
    play_.net.send({{"type", row.deed == Deed::accept ? "quest_accept" : "quest_turnin"}, {"quest_id", row.quest.id}});
    // What he hands in is out of his hands, however long the server takes to say so: his next press is for the next
    // one.
    if (row.deed != Deed::turnin) return;
    rows_.erase(rows_.begin() + cursor_.list().chosen());
    // The row that moved up needs a cursor to match, without waiting for the log.
    follow_rows();
}

// ---- How it looks ---------------------------------------------------------------------------------------------------

Rect QuestMenu::panel() const {
    const auto [w, h] = play_.layout.screen;
    // Leaves a margin of 20 on each side of a small screen: 800 by 600 gives a panel of 760 by
    // 520.
    return centred({std::min(920, w - 40), std::min(520, h - 40)}, {w / 2, h / 2});
}

Rect QuestMenu::list() const { return {panel().x + 16, panel().y + 48, panel().w * 55 / 100, panel().h - 96}; }

// A row holds one line of the menu font and two small ones. Drawing and scrolling both use this
// height, so that the rows counted as fitting are the ones that fit.
int QuestMenu::pitch() const {
    return std::max(52, play_.type.menu.height() + 2 * play_.type.menu_small.height() + 10);
}

void QuestMenu::draw(Canvas& canvas, const Pointer& pointer) {
    const Font& font = play_.type.menu;
    const Rect whole = panel(), left = list();
    spots_.clear();
    draw_glass_panel(canvas, whole, {.header = 32});
    canvas.text(font, "Quests - " + (giver_.empty() ? "Quest Log" : giver_), whole.at() + Point{14, 10}, GOLDEN);
    draw_tab_names(canvas);
    draw_keys(canvas, {left.x, whole.bottom() - 12 - font.height()});
    // Completed never comes here, and neither does Available while loading, because their lists
    // then hold a placeholder row.
    if (rows_.empty()) {
        const char* why =
            tab_ == QuestTab::active ? "No active quests. New ones come under Available." : "No quests available.";
        return canvas.text(font, why, whole.at() + Point{14, 56}, PLAIN);
    }

    const QuestRow* pointed_at = draw_rows(canvas, pointer);
    const Rect pane{left.right() + 16, left.y, whole.right() - left.right() - 32, left.h};
    draw_details(canvas, rows_[std::size_t(cursor_.list().chosen())], pane, pointer);
    // Drawn last, so that the tooltip lies over the details and the other rows.
    if (pointed_at) draw_reward_tooltip(canvas, play_.type.menu_small, pointed_at->quest, pointer);
}

void QuestMenu::draw_keys(Canvas& canvas, Point at) {
    const Font& font = play_.type.menu;
    // The line is written in two pieces so that only the closing words become a clickable spot.
    canvas.text(font, KEYS, at, PLAIN);
    at.x += font.width(KEYS);
    canvas.text(font, CLOSE, at, PLAIN);
    spots_.add(Rect{at.x, at.y, font.width(CLOSE), font.height()}.inset(-6), {Spot::close});
}

void QuestMenu::draw_tab_names(Canvas& canvas) {
    const Font& font = play_.type.menu;
    const int room_for_hand = play_.icons.cursor(play_.type.menu_small).width() + 16;
    Point at{panel().right() - 14, panel().y + 10};
    for (int i = TAB_COUNT - 1; i >= 0; --i) {
        const bool current = i == static_cast<int>(tab_);
        at.x -= font.width(TABS[i]);
        canvas.text(font, TABS[i], at, current ? GOLDEN : Rgb{200, 200, 200});
        if (current) menu::draw_hand(canvas, play_, play_.type.menu_small, at + Point{-8, font.height() / 2});
        spots_.add(Rect{at.x, at.y, font.width(TABS[i]), font.height()}.inset(-8), {Spot::tab, i});
        // Each name leaves room for the hand, current or not, so the tabs keep their places when
        // another is chosen.
        at.x -= room_for_hand;
    }
}

const QuestRow* QuestMenu::draw_rows(Canvas& canvas, const Pointer& pointer) {
    const ListCursor& rows = cursor_.list();
    const QuestRow* pointed_at = nullptr;
    // Only the rows scrolled into view are drawn and clickable. The pointer returned leads into
    // rows_ and holds until the rows next change.
    for (int i = rows.first(); i < rows.end(); ++i) {
        const Rect place = rows.place(i, list(), pitch()), box{place.x - 8, place.y - 2, place.w + 16, place.h - 2};
        const bool chosen = i == rows.chosen();
        draw_row_box(canvas, box, chosen);
        draw_row(canvas, rows_[std::size_t(i)], place, chosen);
        if (pointer.on(box)) pointed_at = &rows_[std::size_t(i)];
        spots_.add(box, {Spot::row, i});
    }
    return pointed_at;
}

void QuestMenu::draw_row(Canvas& canvas, const QuestRow& row, const Rect& place, bool chosen) const {
    const Font &font = play_.type.menu, &small = play_.type.menu_small;
    if (chosen) menu::draw_hand(canvas, play_, small, {place.x + 6, place.centre().y});
    const Rect inside = place.inset(8, 0);
    canvas.text(small, row.status, {inside.right(), inside.y + 2}, GOLDEN, Align::right);
    // The label gives way to the status on its right, and is shortened to the width that is left.
    canvas.text(font, ellipsize(font, row.label, inside.w - small.width(row.status)), inside.at(),
                row.deed == Deed::noop ? Rgba(190, 190, 190) : WHITE);
    const Point tags{inside.x, inside.y + font.height() + 2};
    canvas.text(small, ellipsize(small, row.tags, inside.w), tags, {180, 180, 180});
    canvas.text(small, ellipsize(small, row.goal_line(), inside.w), tags + Point{0, small.height() + 2},
                {170, 220, 190});
}

void QuestMenu::draw_details(Canvas& canvas, const QuestRow& row, const Rect& pane, const Pointer& pointer) {
    const Font &font = play_.type.menu, &small = play_.type.menu_small;
    const Quest& quest = row.quest;
    draw_row_box(canvas, pane.inset(-6));
    // A placeholder row has no quest id, so it gets the empty frame and no button.
    if (quest.id.empty()) return;
    if (row.deed != Deed::noop) {
        const Rect button{pane.right() - 110, pane.bottom() - 30, 110, 30};
        draw_pill(canvas, button, {.fill = pointer.on(button) ? 110 : 55, .border = 190});
        canvas.text_in(font, row.deed == Deed::accept ? "Accept" : "Turn In", button, GOLDEN);
        spots_.add(button, {Spot::deed});
    }
    // Holds to the end of the method, so a long description or list of goals is cut off at the
    // pane's edge.
    const Clip clip(canvas, pane);
    canvas.text(font, ellipsize(font, quest.title, pane.w), pane.at(), {230, 230, 230});
    canvas.text(small, join(quest_reward_lines(quest), " | "), pane.at() + Point{0, 24}, {210, 210, 140});

    Point at = pane.at() + Point{0, 42};
    // Moves the shared position down as it writes, so each paragraph begins 6 below the one
    // before, however many lines that took.
    const auto write_paragraph = [&](const std::vector<std::string>& lines, Rgb colour) {
        for (const std::string& line : lines) {
            canvas.text(small, line, at, colour);
            at.y += small.height() + 2;
        }
        at.y += 6;
    };
    write_paragraph(quest_metadata_lines(quest, play_.net.panels().quests), {180, 200, 230});
    write_paragraph(wrap_words(small, quest.description, pane.w - 10), {200, 200, 200});
    if (row.goals.empty()) return;

    canvas.text(font, "Goals", at, {180, 220, 255});
    at = at + Point{8, font.height() + 4};
    for (const QuestRow::Goal& goal : row.goals) {
        canvas.text(small, goal.text, at, goal.done ? Rgb{140, 200, 140} : PLAIN);
        at.y += small.height() + 4;
    }
}

} // namespace qm
