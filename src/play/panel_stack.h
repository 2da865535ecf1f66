#pragma once

#include <set>
#include <utility>
#include <vector>

#include "play/panel.h"
#include "ui/double_click.h"
#include "ui/first_moment.h"
#include "ui/key_latch.h"

namespace qm {

// Hands events to the panels and lets them draw. It knows none of them by name: all that it decides follows from their
// order and their grips. And it does once what each of them would have to do:
//
// - A key that was down when any grip changed means nothing until it is pressed anew, unless it is a modal panel's all
//   the while.
// - A question that has come by itself takes no answer in its first moment. All else hears the next press at once.
// - The second half of a double click ends at what the first one has opened.
// - Who took a press of the pointer gets its moves and its release. A window that loses the focus lets go.
// - What the pointer lies on shows no card once the arrows choose, until the pointer is used again.
// - A panel that throws costs only its own turn, and one line in the log.
class PanelStack {
public:
    // The first panel of an order hears first, or is drawn first. A panel may be missing in one of the two.
    PanelStack(std::vector<Panel*> order_of_input, std::vector<Panel*> order_of_drawing);

    // False when the event is left for the map.
    bool handle(const Event& event, const Pointer& pointer);
    void update(Tick now);
    void draw(Canvas& canvas, const Pointer& pointer);
    std::optional<Rect> text_field() const;

    Grip strongest_grip() const;
    bool may_walk() const { return strongest_grip() < Grip::halts; }
    // The most that an open panel asks of the monsters.
    Attention attention() const;
    // A step back goes to the panel with the strongest grip, and among equals to the first in the order of input, but
    // not to a question that takes no answer yet. False when nothing is open.
    bool back();
    // Closes all panels but the fixtures for a fight. One that won't close waits unseen.
    void make_way();
    // Closes one panel in the way in which a fight closes it.
    void make_way(Panel& panel);
    // Keys and pointer are somebody else's from now on, so their releases won't come. A question that waits is new when
    // it is seen again.
    void let_go();

private:
    struct Member {
        Panel* panel;
        // Since the last event or frame.
        Grip grip = Grip::closed;
        FirstMoment first_moment{};
        std::optional<std::string> clicked_page{}; // what the last click found here; none when it was closed
        bool opened_by_click = false;              // by the first half of the double click that ends now
    };

    const Member* strongest() const;
    Member& member(const Panel& panel);
    void follow_panels();
    void follow_click(const Event& event);
    bool handle_key(const Event& event, const Pointer& pointer);
    bool handle_pointer(const Event& event, const Pointer& pointer);
    void release_pointer();
    bool offer(Panel& panel, const Event& event, const Pointer& pointer);
    template <class Call>
    void guard(Panel& panel, std::string_view step, Call call);

    std::vector<Panel*> hearing_, drawing_;
    std::vector<Member> all_; // in the order of input, and then those that hear nothing
    KeyLatch keys_;
    const Panel* has_all_keys_ = nullptr;

    Panel* holder_ = nullptr; // of the pointer
    int held_button_ = 0;
    Pointer last_pointer_;
    bool pointer_rests_ = false; // since the arrows have chosen something: what it lies on isn't meant
    DoubleClick double_click_;

    std::set<std::pair<const Panel*, std::string_view>> failed_;
};

} // namespace qm
