#include "panels/company/friends.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/text.h"
#include "engine/font.h"
#include "net/network_client.h"
#include "play/play.h"
#include "ui/glass.h"
#include "ui/list_keys.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int WIDTH = 320, HEADER = 28, MARGIN = 12, ROW_HEIGHT = 24, MOST_ROWS = 12;
constexpr Rgb TITLE{255, 255, 0};

} // namespace

std::vector<FriendEntry> friend_entries(const Roster& roster) {
    std::vector<FriendEntry> entries;
    std::set<std::string> passed{"", roster.local_id()};
    for (const json::value& listed : roster.local()->friends) {
        const std::string id(trim(as_text(listed).value_or("")));
        if (!passed.insert(id).second) continue;
        const PlayerPtr player = roster.find(id);
        entries.push_back({player && !player->name.empty() ? player->name : id, player != nullptr});
    }
    std::ranges::stable_sort(entries, {},
                             [](const FriendEntry& one) { return std::pair(!one.online, lower(one.name)); });
    return entries;
}

void FriendsUI::toggle() {
    open_ = !open_;
    if (open_) {
        play_.net.request_places();
    } else {
        cursor_ = {};
    }
}

void FriendsUI::back() {
    open_ = false;
    play_.sound_of_closing();
}

bool FriendsUI::handle(const Event& event, const Pointer&) {
    if (newly_pressed(event) == Key('f')) {
        open_ = false;
        return true;
    }
    const int rows = event.kind == Event::Kind::wheel ? -event.steps.y : menu::step_of(event);
    cursor_.scroll(rows);
    return rows != 0;
}

void FriendsUI::update(Tick) {
    play_.layout.people = {}; // until it is drawn
    if (!open_) return;
    entries_ = friend_entries(play_.net.roster());
    cursor_.fit(int(entries_.size()), MOST_ROWS);
}

void FriendsUI::draw(Canvas& canvas, const Pointer&) {
    const Font &font = play_.type.menu, &small = play_.type.menu_small;
    const int rows = cursor_.end() - cursor_.first();
    const Rect panel{std::max(10, (canvas.size().w - WIDTH) / 2), play_.layout.below_requests(70), WIDTH,
                     entries_.empty() ? 140 : HEADER + 20 + rows * ROW_HEIGHT};
    const Rect inside{panel.x + MARGIN, panel.y + HEADER + 10, panel.w - 2 * MARGIN, rows * ROW_HEIGHT};
    play_.layout.people = panel;
    draw_glass_panel(canvas, panel, {.header = HEADER, .line = true});
    canvas.text(font, fmt::format("Friends ({}){}", entries_.size(), entries_.empty() ? "" : "    [F] Close"),
                {inside.x, panel.y + 6}, TITLE);
    if (entries_.empty()) {
        int y = inside.y + 2;
        for (const std::string& line : wrap_words(font, "Use /friend <player> to add.", inside.w)) {
            canvas.text(font, line, {inside.x, y}, {220, 220, 220});
            y += ROW_HEIGHT;
        }
    }
    for (int i = cursor_.first(); i < cursor_.end(); ++i) {
        const auto& [name, online] = entries_[std::size_t(i)];
        const Rect row = cursor_.place(i, inside, ROW_HEIGHT);
        const std::string_view state = online ? "Online" : "Offline";
        canvas.text(font, ellipsize(font, name, row.w - small.width(state) - 6), row.at(),
                    online ? Rgba(200, 255, 200) : Rgba(200, 200, 200));
        canvas.text(small, state, {row.right(), row.y + 2}, online ? Rgba(120, 255, 120) : Rgba(160, 160, 160),
                    Align::right);
    }
}

} // namespace qm
