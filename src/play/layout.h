#pragma once

#include <algorithm>

#include "engine/geometry.h"

namespace qm {

// Where the fixtures stand in this frame, so that other panels can keep clear of them. Each fixture writes its own
// place in its `update`.
struct Layout {
    static constexpr Rect MINIMAP{16, 16, 176, 176};

    Size screen;
    int top = 0;            // where large panels begin
    int bar_top = 0;        // 0: there is no bar
    Rect condition;         // the player's name, hit points and mana
    int touch_top = 0;      // of the row of round buttons; 0: there is none
    Rect right_thumb;       // the round buttons that lie under it; empty without a touch screen
    Rect minimap;           // empty while it is hidden
    int speech_top = 0;     // of a spoken line with its speaker's face; 0: nobody speaks
    int banner_bottom = 0;  // 0: nothing is announced
    int status_bottom = 0;  // of the status message below the banner; 0: there is none
    int request_bottom = 0; // of the box in which another player asks for something; 0: nobody does
    Rect people;            // the list of players, or of friends; empty while both are closed
    Rect quests;            // the list of the active ones; empty while it is hidden
    Rect chat;              // empty while it takes no press
    bool modal = false;     // a panel has the player all to itself

    // The first row, from `y` on, that no notice covers.
    int below_notices(int y) const { return std::max({y, banner_bottom + 6, status_bottom + 6}); }
    // The first row, from `y` on, that neither a notice nor another player's request covers.
    int below_requests(int y) const { return std::max(below_notices(y), request_bottom + 6); }
    // Notices stand in the middle, and beside the list of quests while that can be read: their widest text, and where
    // one of this width begins.
    int widest_notice() const { return shows_quests() ? quests.x - minimap.right() - 44 : screen.w - 40; }
    int left_of_notice(int width) const {
        const int centred = (screen.w - width) / 2;
        return shows_quests() ? std::min(centred, quests.x - 6 - width) : centred;
    }
    bool shows_quests() const { return !quests.empty() && !modal; }
    // Where something ends on the right that reaches down to the round buttons.
    int beside_thumb(int right) const { return right_thumb.empty() ? right : std::min(right, right_thumb.x - 8); }
    // Where the free part of the screen ends.
    int floor() const { return std::min(bar_top > 0 ? bar_top : screen.h, touch_top > 0 ? touch_top : screen.h); }
    // A panel in the middle of the free part of the screen, made smaller where it wouldn't fit.
    Rect above_bar(Size wanted) const {
        constexpr int MARGIN = 8;
        const int bottom = floor() - MARGIN;
        return centred({std::min(wanted.w, screen.w - 2 * MARGIN), std::min(wanted.h, bottom - top)},
                       {screen.w / 2, (top + bottom) / 2});
    }
};

} // namespace qm
