/*
 * Shows the party and serves two purposes: choosing on whom an aimed spell is cast, and leaving
 * the party or kicking a member. Whether `play_.aim()` is set decides which of them an event
 * serves. `members` fixes the order, leader first, that the indexes here refer to; `target_` runs
 * over all members, while `kicked_` leaves out the leader and so counts one lower. `update` brings
 * both cursors in line with the party and finds the first member to show, and `draw` records the
 * places by which later presses are recognised.
 */
#include "panels/menu/party_view.h"

#include <fmt/format.h>

#include "base/text.h"
#include "characters/levelling.h"
#include "net/network_client.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "rules/field_spells.h"
#include "rules/status_list.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int HEADING = 30, HINT = 25;
constexpr int HEAD = 2 * HEADING; // above the members
constexpr std::size_t MOST_LINES_OF_STATUSES = 4;

// A line ends only between two statuses.
std::vector<std::string> status_lines(const Font& font, const Player& member, int width) {
    const std::vector<ActiveStatus> statuses = active_statuses(member.statuses);
    std::vector<std::string> lines{statuses.empty() ? "    Status: None" : "    Status:"};
    for (const ActiveStatus& status : statuses) {
        // The last status gets no comma. It is recognised by its address, so the loop must go by
        // reference.
        const std::string entry =
            fmt::format(" {} {}T{}", status.label, status.turns, &status == &statuses.back() ? "" : ",");
        const bool full = font.width(lines.back() + entry) > width;
        // A new line is indented by the 11 characters of the heading. Once there are four lines,
        // the remaining statuses all go on the last one, which is cut to the width below.
        if (full && lines.size() < MOST_LINES_OF_STATUSES)
            lines.emplace_back(std::string_view("    Status:").size(), ' ');
        lines.back() += entry;
    }
    for (std::string& line : lines) line = ellipsize(font, line, width);
    return lines;
}

} // namespace

std::vector<PlayerPtr> PartyView::members() const {
    std::vector<PlayerPtr> all = play_.net.party().members();
    // An empty list has no `begin() + 1` to sort from.
    if (all.empty()) return all;
    // The leader keeps the first place and the rest follow by name, whatever their case: Zoe as
    // leader with bob and Anna gives Zoe, Anna, bob.
    std::sort(all.begin() + 1, all.end(),
              [](const PlayerPtr& a, const PlayerPtr& b) { return lower(a->name) < lower(b->name); });
    return all;
}

bool PartyView::leads() const { return play_.net.party().is_leader(play_.player()); }

bool PartyView::chooses_member() const { return play_.aim() || (leads() && kicked_.count() > 0); }

int PartyView::reached() const {
    // `kicked_` starts behind the leader, so its place 2 is member 3.
    return play_.aim() || kicked_.count() == 0 ? target_.list().chosen() : kicked_.list().chosen() + 1;
}

void PartyView::update(Tick now, const Rect& room) {
    const std::vector<PlayerPtr> all = members();
    std::vector<std::string> ids;
    for (const PlayerPtr& member : all) ids.push_back(member->id);
    // The cursors are given ids, so what `name()` returns for a cast or a kick is an id and not
    // the name on screen.
    target_.follow(ids, static_cast<int>(ids.size()));
    // Without members there is neither a second one to start from nor one to measure below.
    if (ids.empty()) return;
    kicked_.follow({ids.begin() + 1, ids.end()}, static_cast<int>(ids.size()));
    kicked_.update(now);

    // Members are shown from as far up as still shows the one whom the keys have come to.
    int free = room.h - HEAD - foot(room);
    // With 200 free, members 80 high and the keys on member 4, members 4 and 3 fit and 2 does not,
    // so the loop stops at 2 and the list starts at 3.
    for (first_ = reached(); first_ >= 0; --first_) {
        free -= height_of(*all[static_cast<std::size_t>(first_)], room.w);
        if (free < 0) break;
    }
    // If all fit, the loop ends at -1 and this gives 0. If not even the reached member fits, the
    // list still starts with him and not behind him.
    first_ = std::min(first_ + 1, reached());
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool PartyView::handle(const Event& event, const Pointer& pointer) {
    // Up and Down choose a member as long as there is one to choose; otherwise they fall through
    // and move between the buttons.
    if (const int step = menu::step_of(event); step != 0 && chooses_member()) {
        NamedCursor& cursor = play_.aim() ? target_ : kicked_;
        cursor.choose(cursor.list().chosen() + step);
        play_.sound("menu_move");
        return true;
    }
    return play_.aim() ? handle_aiming(event, pointer) : handle_deeds(event, pointer);
}

// The places hold ids, not indexes, because the party may have changed since they were drawn. A
// press beside the members, or on one who has gone since, finds nobody.
std::optional<int> PartyView::member_at(const Pointer& pointer) const {
    const std::optional<std::string> id = places_.at(pointer.at, pointer.viewport);
    const std::vector<PlayerPtr> all = members();
    const auto found = std::ranges::find_if(all, [&](const PlayerPtr& one) { return one->id == id; });
    return found == all.end() ? std::nullopt : std::optional(static_cast<int>(found - all.begin()));
}

bool PartyView::handle_aiming(const Event& event, const Pointer& pointer) {
    if (confirms(newly_pressed(event))) {
        cast_on(target_.name());
        return true;
    }
    if (!is_left_press(event)) return false;
    const std::optional<int> clicked = member_at(pointer);
    // A press that hits nobody is used up with a hint, and the spell stays aimed.
    if (!clicked) {
        play_.show_party_message("Select a party member to cast.");
        return true;
    }
    target_.choose(*clicked);
    cast_on(target_.name());
    return true;
}

// The order matters: a label's place plus one is its `Deed`, both when drawn and when chosen by
// arrow.
std::vector<std::string_view> PartyView::deeds() const {
    if (!leads() || kicked_.count() == 0) return {"[L] Leave Party"};
    return {"[L] Leave Party", "[K] Kick Member (select a name with Up/Down)"};
}

PartyView::Deed PartyView::deed_of(const Event& event, const Pointer& pointer) const {
    if (is_left_press(event)) return buttons_.at(pointer.at, pointer.viewport).value_or(Deed::none);
    const Key key = newly_pressed(event);
    // This is `none` until an arrow has chosen a button, so a confirm key does nothing before
    // that.
    if (confirms(key)) return chosen_;
    if (key == Key('l')) return Deed::leave;
    return key == Key('k') ? Deed::kick : Deed::none;
}

bool PartyView::handle_deeds(const Event& event, const Pointer& pointer) {
    const int count = static_cast<int>(deeds().size());
    const Key arrow = arrow_key(pressed(event));
    if (arrow == Key::left || arrow == Key::right || menu::step_of(event) != 0) {
        const int step = arrow == Key::left || arrow == Key::up ? -1 : 1;
        // The first arrow chooses the first button, whichever way it points. After that the choice
        // goes round: with two buttons, a step back from the first gives floor_mod(-1, 2) = 1, the
        // second.
        const int next = chosen_ == Deed::none ? 0 : floor_mod(static_cast<int>(chosen_) - 1 + step, count);
        chosen_ = static_cast<Deed>(next + 1);
        play_.sound("menu_move");
        return true;
    }
    // The bound turns away a kick that isn't offered, whether it comes from the K key or from a
    // choice made while it still was.
    if (const Deed deed = deed_of(event, pointer); deed != Deed::none && static_cast<int>(deed) <= count) {
        carry_out(deed);
        return true;
    }
    const std::optional<int> clicked = is_left_press(event) && chooses_member() ? member_at(pointer) : std::nullopt;
    if (!clicked || *clicked == 0) return false; // nobody kicks the leader
    kicked_.choose(*clicked - 1);
    play_.sound("menu_move");
    return true;
}

// This only sends the request; the list changes when the party held by `net` does.
void PartyView::carry_out(Deed deed) {
    if (deed == Deed::kick && kicked_.refuses()) return;
    if (deed == Deed::leave) play_.net.send({{"type", "party_leave"}});
    if (deed == Deed::kick) play_.net.send({{"type", "party_kick"}, {"target", kicked_.name()}});
    play_.sound("menu_confirm");
}

// A spell that he can't cast yet stays aimed.
void PartyView::cast_on(const std::string& member) {
    if (member.empty()) return play_.show_party_message("No party members.");
    // `aim()` is dereferenced here, so this may be called only while a spell is aimed, as `handle`
    // sees to.
    if (std::string fault = fault_in_field_cast(play_.player(), play_.aim()->spell); !fault.empty()) {
        return play_.show_party_message(std::move(fault));
    }
    play_.cast_aimed_spell(member);
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

std::vector<Rect> PartyView::places_of_deeds(Point at, int width) const {
    return menu::places_of_buttons(play_, deeds(), {at.x, at.y + HINT, width, 0});
}

// The height kept free below the members. With one row of buttons 30 high it is 25 + 30 + 20 = 75,
// and 25 more when there is nobody to kick and the hint on inviting is shown.
int PartyView::foot(const Rect& room) const {
    const int hint = kicked_.count() == 0 ? HINT : 0;
    return places_of_deeds(room.at(), room.w).back().bottom() - room.y + hint + 20;
}

// This must agree with `draw_member`, which wraps the statuses at the same width: one row, one
// line for the experience and one for each line of statuses. Two lines of statuses thus take the
// row and three steps.
int PartyView::height_of(const Player& member, int width) const {
    const Font& font = play_.type.menu_small;
    const int lines = 1 + static_cast<int>(status_lines(font, member, width - menu::ROOM_FOR_HAND).size());
    return menu::row_pitch(play_) + lines * (font.line_step() + 4);
}

int PartyView::wanted_height(const Rect& room) const {
    int height = HEAD + foot(room);
    for (const PlayerPtr& member : play_.net.party().members()) height += height_of(*member, room.w);
    return height;
}

void PartyView::draw(Canvas& canvas, const Rect& room, const Pointer& pointer) {
    const Font& font = play_.type.menu;
    const std::vector<PlayerPtr> all = members();
    // Both are cleared before the early return, so that without a party no old place can be
    // pressed.
    places_.clear();
    buttons_.clear();
    if (all.empty()) return menu::write(canvas, font, "You are not in a party.", room.at(), menu::PLAIN);
    menu::write(canvas, font, ellipsize(font, "Party Leader: " + all.front()->name, room.w), room.at(), menu::PLAIN);
    menu::write(canvas, font, "Members:", {room.x, room.y + HEADING}, menu::PLAIN);

    const int floor = room.bottom() - foot(room);
    int y = room.y + HEAD, index = first_;
    for (; index < std::ssize(all); ++index) {
        const Player& member = *all[static_cast<std::size_t>(index)];
        const Rect place{room.x, y, room.w, height_of(member, room.w)};
        // Members are drawn whole or not at all, so that the buttons keep their room.
        if (place.bottom() > floor) break;
        draw_member(canvas, member, {place.x + menu::ROOM_FOR_HAND, y, place.w - menu::ROOM_FOR_HAND, place.h},
                    chooses_member() && index == reached());
        places_.add(place, member.id);
        y = place.bottom();
    }
    // With `first_` at 2 and `index` stopped at 5 out of 6, this reads "Showing 3-5 of 6".
    if (index - first_ < std::ssize(all)) {
        menu::write(canvas, play_.type.menu_small, fmt::format("Showing {}-{} of {}", first_ + 1, index, all.size()),
                    {room.right(), room.y + HEADING}, menu::DIM, Align::right);
    }

    const std::vector<std::string_view> labels = deeds();
    // The buttons follow directly under the last member drawn, not at the bottom of the room.
    const std::vector<Rect> places = places_of_deeds({room.x, y}, room.w);
    for (std::size_t i = 0; i < labels.size(); ++i) {
        const Deed deed{static_cast<int>(i) + 1};
        menu::draw_button(canvas, play_, labels[i], places[i], chosen_ == deed || pointer.on(places[i]), menu::HEADING);
        buttons_.add(places[i], deed);
    }
    if (all.size() > 1) return;
    menu::write(canvas, font,
                play_.mobile ? "To invite somebody, stand before him and speak to him."
                             : "To invite somebody, stand before him and press E.",
                {room.x, places.back().bottom() + HINT / 2}, menu::NOTE);
}

void PartyView::draw_member(Canvas& canvas, const Player& member, const Rect& place, bool chosen) {
    const Font& font = play_.type.menu_small;
    // Health and magic are held between 0 and their maximum for display, so -5 of 40 reads 0/40.
    menu::draw_row(
        canvas, play_,
        fmt::format("{:<12}  HP: {}/{:<3}  MP: {}/{}", member.name, bound<std::int64_t>(member.hp, 0, member.max_hp),
                    member.max_hp, bound<std::int64_t>(member.mp, 0, member.max_mp), member.max_mp),
        place.at(), place.w, chosen);
    Point at{place.x, place.y + menu::row_pitch(play_)};
    menu::write(canvas, font, fmt::format("    EXP: {}/{}", member.exp, exp_to_next_level(member)), at, menu::MUTED);
    for (const std::string& line : status_lines(font, member, place.w)) {
        // The step comes before each line, because the experience already stands on the first.
        at.y += font.line_step() + 4;
        menu::write(canvas, font, line, at, menu::DIM);
    }
}

} // namespace qm
