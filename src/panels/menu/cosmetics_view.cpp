/*
 * Lists the offered skins, then the familiars, each group led by a row for wearing none, and asks
 * the server to put on the chosen one. handle() moves the cursor or sends the request through
 * apply_chosen(); listen() collects the answer and allows the next request. update() fits the
 * cursor to the room before draw() paints the visible rows and records their areas for later
 * clicks.
 */
#include "panels/menu/cosmetics_view.h"

#include <fmt/format.h>

#include "characters/cosmetics.h"
#include "net/network_client.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr auto PATIENCE = 12s;
constexpr int LIST_TOP = 26, ROWS = 12;

// Being active is tested first, so the row for none reads "Active skin" or "Active familiar" while
// nothing of its kind is worn.
std::string_view note_on(bool is_skin, bool active, bool is_none) {
    if (active) return is_skin ? "Active skin" : "Active familiar";
    if (is_none) return is_skin ? "Class sprite (default look)" : "No familiar equipped";
    return is_skin ? "Owned premium skin" : "Owned premium familiar";
}

} // namespace

// The list is built once and stays as it is, so the row numbers in cursor_ and rows_ remain valid
// indices into entries_.
CosmeticsView::CosmeticsView(Play& play, MenuHost& host) : MenuView(play, host) {
    entries_.push_back({true, "", "Skin: Class Default"});
    for (const Cosmetic& skin : premium_skins().offers()) entries_.push_back({true, skin.id, "Skin: " + skin.name});
    entries_.push_back({false, "", "Familiar: None"});
    for (const Cosmetic& familiar : premium_familiars().offers()) {
        entries_.push_back({false, familiar.id, "Familiar: " + familiar.name});
    }
}

bool CosmeticsView::is_active(const Entry& entry) const {
    const Appearance& look = play_.player().look;
    // The player's selection is normalized before the comparison. A row for none has an empty id
    // and is active exactly when the normalized selection is empty too.
    return entry.id == (entry.is_skin ? premium_skins().normalize(look.premium_selected_skin)
                                      : premium_familiars().normalize(look.premium_selected_familiar));
}

// ---- Choosing -------------------------------------------------------------------------------------------------------

bool CosmeticsView::handle(const Event& event, const Pointer& pointer) {
    if (menu::move_in_list(cursor_, int(entries_.size()), event)) {
        play_.sound("menu_move");
        return true;
    }
    if (confirms(newly_pressed(event))) {
        // While an answer is awaited the key is still taken, but silently, because apply_chosen()
        // will send nothing. A click in that time moves the cursor and also sends nothing.
        if (!waits_until_) play_.sound("menu_confirm");
    } else if (const auto row = rows_.at(pointer.at, pointer.viewport); row && is_left_press(event)) {
        cursor_.choose(*row);
    } else {
        return false;
    }
    apply_chosen();
    return true;
}

void CosmeticsView::apply_chosen() {
    if (waits_until_) return;
    // Setting the deadline is what blocks further requests; listen() clears it when an answer
    // arrives or the time runs out.
    waits_until_ = play_.now() + PATIENCE;
    const Entry& entry = entries_[std::size_t(cursor_.chosen())];
    entry.is_skin ? play_.net.select_premium_skin(entry.id) : play_.net.select_premium_familiar(entry.id);
}

// An answer that comes after the patience has ended is shown too: the server has done what it says.
void CosmeticsView::listen(Tick now) {
    // Taking the answer out of the shared state makes sure that it is shown once and not again at
    // the next call.
    std::optional<std::string> answer = std::exchange(play_.net.panels().cosmetic_answer, std::nullopt);
    // Time running out counts only when no answer is there, so one that arrives at the last moment
    // still wins.
    if (!answer && waits_until_ && now >= *waits_until_) answer = "No response from server.";
    if (!answer) return;
    waits_until_.reset();
    play_.show_party_message(*std::move(answer));
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

int CosmeticsView::pitch() const { return play_.type.menu_small.line_step() + play_.type.menu.line_step() + 8; }

int CosmeticsView::foot() const { return 2 * play_.type.menu.line_step() + 32; }

// Asks for twelve rows however many entries there are; update() works out how many really fit.
int CosmeticsView::wanted_height(const Rect&) const { return LIST_TOP + ROWS * pitch() + foot(); }

void CosmeticsView::update(Tick, const Rect& room) {
    // The division drops a row that would fit only in part. With a height of 500, a foot of 72 and
    // a pitch of 40, (500 - 26 - 72) / 40 gives 10 rows.
    cursor_.fit(int(entries_.size()), (room.h - LIST_TOP - foot()) / pitch());
    cursor_.choose(cursor_.chosen());
}

void CosmeticsView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Font& font = play_.type.menu;
    const auto say = [&](std::string_view text, int y, Rgb colour) {
        // A line too wide for the room is written in the small font instead of being cut.
        const Font& fitting = font.width(text) <= room.w ? font : play_.type.small;
        menu::write(canvas, fitting, text, {room.x, y}, colour);
    };
    say("Select an owned skin or familiar and press Enter (or click).", room.y, menu::MUTED);

    Rect place{room.x, room.y + LIST_TOP, room.w - 8, pitch()};
    rows_.clear();
    for (int row = cursor_.first(); row < cursor_.end(); ++row, place.y += place.h) draw_entry(canvas, row, place);
    int y = place.y;
    // The range is shown only when some rows are out of sight. first() counts from zero and end()
    // lies one past the last row, so 3 and 15 read as "Showing 4-15".
    if (const int total = int(entries_.size()); cursor_.end() - cursor_.first() < total) {
        say(fmt::format("Showing {}-{} of {}", cursor_.first() + 1, cursor_.end(), total), y + 2, menu::DIM);
        y += font.line_step() + 6;
    }
    say("Tip: Skins change your sprite; familiars follow behind you.", y + 12, menu::DIM);
}

void CosmeticsView::draw_entry(Canvas& canvas, int row, const Rect& place) {
    const Entry& entry = entries_[std::size_t(row)];
    const Font& small = play_.type.menu_small;
    const bool chosen = row == cursor_.chosen(), active = is_active(entry);
    // The same shift applies to each row, so the click areas stay one pitch apart, just like the
    // rows.
    const Rect target = place.moved(-4, -3);
    rows_.add(target, row);
    if (chosen) menu::mark_chosen(canvas, play_, small, target, {target.x, place.y + small.line_step() / 2});
    // The active colour goes before the chosen one, so what is worn stays recognizable under the
    // cursor.
    menu::write(canvas, small, entry.name, {place.x + 8, place.y},
                active   ? Rgb{160, 235, 175}
                : chosen ? menu::TEXT
                         : menu::MUTED);
    menu::write(canvas, play_.type.menu, note_on(entry.is_skin, active, entry.id.empty()),
                {place.x + 20, place.y + small.line_step() + 2}, active ? Rgb{140, 220, 160} : menu::DIM);
}

} // namespace qm
