#pragma once

#include <string>
#include <string_view>

#include "base/clock.h"
#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/pointer.h"

namespace qm {

class Play;

// What a view can ask of the menu around it, and the little that views leave for each other.
class MenuHost {
public:
    // Another view takes the place of the open one, without a sound.
    virtual void show(std::string_view key) = 0;
    // Closes the whole menu.
    virtual void close() = 0;
    virtual void log_out() = 0;

    // The name of what the bag's cursor is on, which the auction house can list; empty when there is nothing.
    std::string item_for_sale;
    // Whoever opens the auction house from his bag has said by that what he wants to list.
    bool lists_at_once = false;

protected:
    ~MenuHost() = default;
};

// What the menu's right panel shows: the bag, the party, the options. It lives, with its cursor, from login to logout,
// and does at once what is asked of it. entries.cpp gives it its place.
//
// The `room` begins below the panel's header, keeps 20 pixels from both sides, and ends with the panel's lower edge.
// It is 860 wide on the usual screen and less on others; only tooltips leave it.
class MenuView {
public:
    MenuView(Play& play, MenuHost& host) : play_(play), menu_(host) {}
    virtual ~MenuView() = default;
    MenuView(const MenuView&) = delete;
    MenuView& operator=(const MenuView&) = delete;

    virtual void opened() {}
    // However the view is left: by Escape, by a click on the list, by a fight.
    virtual void closed() {}
    // The view was asked for by somebody below the level of its entry.
    virtual void refused() {}

    // Is given every key but Escape, and the pointer unless it is on the list. Says whether the view used the event.
    virtual bool handle(const Event&, const Pointer&) { return false; }
    // Escape. False when there is nothing within the view to step out of, so that the view itself closes.
    virtual bool back() { return false; }

    // As `Panel::page`, within the view.
    virtual std::string page() const { return {}; }

    // While the view is open: in every frame, and before every event, which so finds the cursors on what exists.
    virtual void update(Tick, const Rect& /*room*/) {}
    // In every frame, open or not: for what the server answers late.
    virtual void listen(Tick) {}
    virtual void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) = 0;
    // How high this room should be, when the panel is to grow beyond that of its entry. It never leaves the screen.
    virtual int wanted_height(const Rect& /*room*/) const { return 0; }

protected:
    Play& play_;
    MenuHost& menu_;
};

} // namespace qm
