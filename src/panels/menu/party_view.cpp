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
constexpr int HEAD = 2 * HEADING, FOOT = 3 * HINT + 10; // above and below the members
constexpr std::size_t MOST_LINES_OF_STATUSES = 4;

// A line ends only between two statuses.
std::vector<std::string> status_lines(const Font& font, const Player& member, int width) {
    const std::vector<ActiveStatus> statuses = active_statuses(member.statuses);
    std::vector<std::string> lines{statuses.empty() ? "    Status: None" : "    Status:"};
    for (const ActiveStatus& status : statuses) {
        const std::string entry =
            fmt::format(" {} {}T{}", status.label, status.turns, &status == &statuses.back() ? "" : ",");
        const bool full = font.width(lines.back() + entry) > width;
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
    if (all.empty()) return all;
    std::sort(all.begin() + 1, all.end(),
              [](const PlayerPtr& a, const PlayerPtr& b) { return lower(a->name) < lower(b->name); });
    return all;
}

bool PartyView::leads() const { return play_.net.party().is_leader(play_.player()); }

int PartyView::reached() const {
    return play_.aim() || kicked_.count() == 0 ? target_.list().chosen() : kicked_.list().chosen() + 1;
}

void PartyView::update(Tick now, const Rect& room) {
    const std::vector<PlayerPtr> all = members();
    std::vector<std::string> ids;
    for (const PlayerPtr& member : all) ids.push_back(member->id);
    target_.follow(ids, static_cast<int>(ids.size()));
    if (ids.empty()) return;
    kicked_.follow({ids.begin() + 1, ids.end()}, static_cast<int>(ids.size()));
    kicked_.update(now);

    // Members are shown from as far up as still shows the one whom the keys have come to.
    int free = room.h - HEAD - FOOT;
    for (first_ = reached(); first_ >= 0; --first_) {
        free -= height_of(*all[static_cast<std::size_t>(first_)], room.w);
        if (free < 0) break;
    }
    first_ = std::min(first_ + 1, reached());
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool PartyView::handle(const Event& event, const Pointer& pointer) {
    if (const int step = menu::step_of(event)) {
        NamedCursor& cursor = play_.aim() ? target_ : kicked_;
        cursor.choose(cursor.list().chosen() + step);
        play_.sound("menu_move");
        return true;
    }
    if (play_.aim()) return handle_aiming(event, pointer);

    const Key key = newly_pressed(event);
    if (key == Key('l')) {
        play_.net.send({{"type", "party_leave"}});
    } else if (key == Key('k') && leads() && kicked_.count() > 0 && !kicked_.refuses()) {
        play_.net.send({{"type", "party_kick"}, {"target", kicked_.name()}});
    } else {
        return false;
    }
    play_.sound("menu_confirm");
    return true;
}

bool PartyView::handle_aiming(const Event& event, const Pointer& pointer) {
    if (confirms(newly_pressed(event))) {
        cast_on(target_.name());
        return true;
    }
    if (!is_left_press(event)) return false;
    const std::optional<std::string> clicked = places_.at(pointer.at, pointer.viewport);
    const std::vector<PlayerPtr> all = members();
    const auto found = std::find_if(all.begin(), all.end(), [&](const PlayerPtr& one) { return one->id == clicked; });
    if (found == all.end()) {
        play_.show_party_message("Select a party member to cast.");
    } else {
        target_.choose(static_cast<int>(found - all.begin()));
        cast_on(*clicked);
    }
    return true;
}

// A spell that he can't cast yet stays aimed.
void PartyView::cast_on(const std::string& member) {
    if (member.empty()) return play_.show_party_message("No party members.");
    if (std::string fault = fault_in_field_cast(play_.player(), play_.aim()->spell); !fault.empty()) {
        return play_.show_party_message(std::move(fault));
    }
    play_.cast_aimed_spell(member);
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

int PartyView::height_of(const Player& member, int width) const {
    const Font& font = play_.type.menu_small;
    const int lines = 1 + static_cast<int>(status_lines(font, member, width - menu::ROOM_FOR_HAND).size());
    return menu::row_pitch(play_) + lines * (font.line_step() + 4);
}

int PartyView::wanted_height(int width) const {
    int height = HEAD + FOOT;
    for (const PlayerPtr& member : play_.net.party().members()) height += height_of(*member, width);
    return height;
}

void PartyView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Font& font = play_.type.menu;
    const std::vector<PlayerPtr> all = members();
    places_.clear();
    if (all.empty()) return menu::write(canvas, font, "You are not in a party.", room.at(), menu::PLAIN);
    menu::write(canvas, font, ellipsize(font, "Party Leader: " + all.front()->name, room.w), room.at(), menu::PLAIN);
    menu::write(canvas, font, "Members:", {room.x, room.y + HEADING}, menu::PLAIN);

    const bool chooses = play_.aim() || (leads() && all.size() > 1);
    int y = room.y + HEAD, index = first_;
    for (; index < std::ssize(all); ++index) {
        const Player& member = *all[static_cast<std::size_t>(index)];
        const Rect place{room.x, y, room.w, height_of(member, room.w)};
        if (place.bottom() > room.bottom() - FOOT) break;
        draw_member(canvas, member, {place.x + menu::ROOM_FOR_HAND, y, place.w - menu::ROOM_FOR_HAND, place.h},
                    chooses && index == reached());
        places_.add(place, member.id);
        y = place.bottom();
    }
    if (index - first_ < std::ssize(all)) {
        menu::write(canvas, play_.type.menu_small, fmt::format("Showing {}-{} of {}", first_ + 1, index, all.size()),
                    {room.right(), room.y + HEADING}, menu::DIM, Align::right);
    }

    if (all.size() == 1) {
        menu::write(canvas, font,
                    play_.mobile ? "To invite somebody, stand before him and speak to him."
                                 : "To invite somebody, stand before him and press E.",
                    {room.x, y + HINT}, menu::HEADING);
        return;
    }
    menu::write(canvas, font, "[L] Leave Party", {room.x, y + HINT}, menu::HEADING);
    if (leads()) {
        menu::write(canvas, font, "[K] Kick Member (select a name with Up/Down)", {room.x, y + 2 * HINT},
                    menu::HEADING);
    }
}

void PartyView::draw_member(Canvas& canvas, const Player& member, const Rect& place, bool chosen) {
    const Font& font = play_.type.menu_small;
    menu::draw_row(
        canvas, play_,
        fmt::format("{:<12}  HP: {}/{:<3}  MP: {}/{}", member.name, bound<std::int64_t>(member.hp, 0, member.max_hp),
                    member.max_hp, bound<std::int64_t>(member.mp, 0, member.max_mp), member.max_mp),
        place.at(), place.w, chosen);
    Point at{place.x, place.y + menu::row_pitch(play_)};
    menu::write(canvas, font, fmt::format("    EXP: {}/{}", member.exp, exp_to_next_level(member)), at, menu::MUTED);
    for (const std::string& line : status_lines(font, member, place.w)) {
        at.y += font.line_step() + 4;
        menu::write(canvas, font, line, at, menu::DIM);
    }
}

} // namespace qm
