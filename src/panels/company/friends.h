#pragma once

#include <string>
#include <vector>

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

// The list of friends.
class FriendsUI final : public Panel {
public:
    explicit FriendsUI(Play& play) : Panel(play, "FRIENDS") {}

    void toggle();

    Grip grip() const override { return open_ ? Grip::halts : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    bool open_ = false;
    std::vector<FriendEntry> entries_;
    ListCursor cursor_;
};

} // namespace qm
