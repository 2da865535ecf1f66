#pragma once

#include <string>
#include <vector>

#include "panels/company/request_box.h"
#include "play/panel.h"
#include "ui/list_cursor.h"

namespace qm {

class Roster;

struct FriendEntry {
    std::string name;
    bool online = false;
    bool operator==(const FriendEntry&) const = default;
};
// The local player's friends: those who are online first, each group by name.
std::vector<FriendEntry> friend_entries(const Roster& roster);

// The list of friends, and the question that pops up when somebody wants to become one, whether the list is open or
// not.
class FriendsUI final : public Panel {
public:
    explicit FriendsUI(Play& play) : Panel(play, "FRIENDS") {}

    void toggle();

    Grip grip() const override;
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    std::string question() const override;
    void back() override;
    void make_way() override { open_ = false; } // a request waits for the end of the fight

private:
    bool is_asked() const;
    void respond(bool accepted);
    void draw_list(Canvas& canvas) const;

    bool open_ = false;
    std::vector<FriendEntry> entries_;
    ListCursor cursor_;
    RequestBox request_;
};

} // namespace qm
