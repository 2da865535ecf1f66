#include "panels/company/friends.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "base/text.h"
#include "engine/font.h"
#include "net/network_client.h"
#include "play/play.h"
#include "ui/glass.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int WIDTH = 320, HEADER = 28, MARGIN = 12, ROW_HEIGHT = 24, MOST_ROWS = 12;
constexpr Rgb TITLE{255, 255, 0};

void draw_glass_with_rule(Canvas& canvas, const Rect& panel, int header) {
    draw_glass_panel(canvas, panel, {.header = header});
    canvas.fill({panel.x + 6, panel.y + header, panel.w - 11, 1}, WHITE);
}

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

bool FriendsUI::is_asked() const { return !play_.net.panels().friend_requests.empty(); }

Grip FriendsUI::grip() const { return open_ || is_asked() ? Grip::halts : Grip::closed; }

// The list of friends changes when the server sends the new one.
void FriendsUI::respond(bool accepted) {
    std::vector<FriendRequest>& requests = play_.net.panels().friend_requests;
    play_.net.send({{"type", accepted ? "friend_accept" : "friend_decline"}, {"from", requests.front().from}});
    requests.erase(requests.begin());
    answers_.clear();
    play_.sound(accepted ? "menu_confirm" : "menu_cancel");
}

void FriendsUI::back() {
    if (is_asked()) return respond(false);
    open_ = false;
    play_.sound_of_closing();
}

bool FriendsUI::handle(const Event& event, const Pointer& pointer) {
    const Key key = newly_pressed(event);
    if (is_asked()) {
        std::optional<bool> answer;
        if (confirms(key) || key == Key('y')) answer = true;
        if (cancels(key) || key == Key('n')) answer = false;
        if (is_left_press(event)) answer = answers_.at(pointer.at, pointer.viewport);
        if (answer) {
            respond(*answer);
            return true;
        }
    }
    if (open_ && key == Key('f')) {
        open_ = false;
        return true;
    }
    if (!open_ || event.kind != Event::Kind::wheel) return false;
    cursor_.scroll(-event.steps.y);
    return true;
}

void FriendsUI::update(Tick) {
    if (!open_) return;
    entries_ = friend_entries(play_.net.roster());
    cursor_.fit(int(entries_.size()), MOST_ROWS);
}

void FriendsUI::draw(Canvas& canvas, const Pointer&) {
    if (open_) draw_list(canvas);
    if (is_asked()) draw_request(canvas);
}

void FriendsUI::draw_list(Canvas& canvas) const {
    const Font &font = play_.type.menu, &small = play_.type.menu_small;
    const int rows = cursor_.end() - cursor_.first();
    const Rect panel{std::max(10, (canvas.size().w - WIDTH) / 2), play_.layout.below_notices(70), WIDTH,
                     entries_.empty() ? 140 : HEADER + 20 + rows * ROW_HEIGHT};
    const Rect inside{panel.x + MARGIN, panel.y + HEADER + 10, panel.w - 2 * MARGIN, rows * ROW_HEIGHT};
    draw_glass_with_rule(canvas, panel, HEADER);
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

void FriendsUI::draw_request(Canvas& canvas) {
    constexpr int HEAD = 26;
    const Font& font = play_.type.menu;
    const FriendRequest& request = play_.net.panels().friend_requests.front();
    const std::string message = ellipsize(
        font, "Friend request from " + (request.name.empty() ? request.from : request.name), canvas.size().w - 60);
    const int width = std::max(WIDTH, font.width(message) + 40), middle = canvas.size().w / 2;
    // A notice would hide who is asking.
    Rect panel{middle - width / 2, play_.layout.below_notices(30), width, 140};
    // So would the chat, which takes the presses on its place even while it is hidden. On a phone that place is here.
    const Rect& chat = play_.layout.chat;
    if (!panel.cut(chat).empty() && chat.bottom() + 6 + panel.h <= play_.layout.floor()) panel.y = chat.bottom() + 6;
    draw_glass_with_rule(canvas, panel, HEAD);
    canvas.text(font, message, {middle, panel.y + std::max(4, (HEAD - font.height()) / 2)}, WHITE, Align::centre);

    answers_.clear();
    const auto button = [&](bool answer, std::string_view label, int x, Rgb fill) {
        const Rect place{x, panel.y + 92, 110, 30};
        canvas.fill_round(place, fill, 6);
        canvas.frame(place, {200, 200, 200}, 1, 6);
        canvas.text_in(play_.type.menu_small, label, place, WHITE);
        answers_.add(place, answer);
    };
    button(true, "Accept", middle - 120, {40, 140, 60});
    button(false, "Decline", middle + 10, {140, 40, 40});
}

} // namespace qm
