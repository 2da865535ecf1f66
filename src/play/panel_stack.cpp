#include "play/panel_stack.h"

#include <algorithm>

#include "base/log.h"
#include "ui/presses.h"

namespace qm {

using Kind = Event::Kind;

PanelStack::PanelStack(std::vector<Panel*> order_of_input, std::vector<Panel*> order_of_drawing)
    : hearing_(std::move(order_of_input)), drawing_(std::move(order_of_drawing)) {
    for (const std::vector<Panel*>& order : {hearing_, drawing_}) {
        for (Panel* panel : order) {
            if (std::ranges::find(all_, panel, &Member::panel) == all_.end()) all_.push_back({panel});
        }
    }
}

template <class Call>
void PanelStack::guard(Panel& panel, std::string_view step, Call call) {
    try {
        call();
    } catch (const std::exception& error) {
        if (failed_.emplace(&panel, step).second) log_line("[{}][{}][WARN] {}", panel.tag(), step, error.what());
    }
}

// ---- Grips ----------------------------------------------------------------------------------------------------------

const PanelStack::Member* PanelStack::strongest() const {
    const auto found = std::ranges::max_element(all_, {}, [](const Member& one) { return one.panel->grip(); });
    return found == all_.end() ? nullptr : &*found;
}

Grip PanelStack::strongest_grip() const {
    const Member* member = strongest();
    return member ? member->panel->grip() : Grip::closed;
}

Attention PanelStack::attention() const {
    Attention most = Attention::free;
    for (const Member& one : all_) {
        if (one.panel->grip() != Grip::closed) most = std::max(most, one.panel->attention());
    }
    return most;
}

bool PanelStack::back() {
    const auto grip = [](const Member& one) { return one.first_moment.lasts() ? Grip::closed : one.panel->grip(); };
    const auto meant = std::ranges::max_element(all_, {}, grip);
    if (meant == all_.end() || grip(*meant) <= Grip::fixture) return false;
    guard(*meant->panel, "BACK", [&] { meant->panel->back(); });
    return true;
}

void PanelStack::make_way() {
    for (const Member& one : all_) make_way(*one.panel);
}

void PanelStack::make_way(Panel& panel) {
    constexpr int MOST_STEPS = 50;
    for (int steps = 0; panel.grip() > Grip::fixture && steps < MOST_STEPS; ++steps)
        guard(panel, "BACK", [&] { panel.make_way(); });
}

PanelStack::Member& PanelStack::member(const Panel& panel) { return *std::ranges::find(all_, &panel, &Member::panel); }

void PanelStack::follow_panels() {
    const Member* top = strongest();
    const Panel* before = std::exchange(has_all_keys_, strongest_grip() >= Grip::modal ? top->panel : nullptr);
    for (Member& one : all_) {
        const Grip grip = one.panel->grip();
        const bool changed = grip != std::exchange(one.grip, grip);
        if (changed && (!has_all_keys_ || has_all_keys_ != before)) keys_.latch();
    }
    // Behind a panel that has all keys to itself nothing is asked yet.
    for (Member& one : all_) {
        const bool is_asked = one.grip > Grip::closed && (&one == top || top->grip < Grip::modal);
        one.first_moment.ask(is_asked ? one.panel->question() : "");
    }
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool PanelStack::handle(const Event& event, const Pointer& pointer) {
    follow_panels();
    if (keys_.swallows(event)) return true;
    keys_.watch(event);
    for (Member& one : all_) one.first_moment.watch(event);
    switch (event.kind) {
        case Kind::key_down:
        case Kind::key_up:
        case Kind::text:
        case Kind::text_editing:
            return handle_key(event, pointer);
        case Kind::mouse_down:
        case Kind::mouse_up:
        case Kind::mouse_move:
        case Kind::wheel:
            return handle_pointer(event, pointer);
        case Kind::focus_lost:
        case Kind::to_background:
            let_go();
            return false;
        default:
            return std::any_of(hearing_.begin(), hearing_.end(),
                               [&](Panel* panel) { return offer(*panel, event, pointer); });
    }
}

// What fails half-way counts as used: it may have done its work.
bool PanelStack::offer(Panel& panel, const Event& event, const Pointer& pointer) {
    if (panel.grip() == Grip::closed || member(panel).first_moment.refuses(event)) return false;
    bool used = true;
    guard(panel, "EVENT", [&] { used = panel.handle(event, pointer); });
    return used;
}

bool PanelStack::handle_key(const Event& event, const Pointer& pointer) {
    const Grip grip = strongest_grip();
    const bool used = grip >= Grip::modal ? offer(*strongest()->panel, event, pointer)
                                          : std::any_of(hearing_.begin(), hearing_.end(),
                                                        [&](Panel* panel) { return offer(*panel, event, pointer); });
    if (used && grip != Grip::typing && pressed(event) != Key::none && !decides(event)) pointer_rests_ = true;
    if (used) return true;
    const Key key = newly_pressed(event);
    const bool goes_back = key == Key::app_back || (cancels(key) && grip >= Grip::halts);
    if (goes_back && back()) return true;
    // A step back that comes too early for a question means nothing on the map either.
    return grip >= Grip::modal || (goes_back && strongest()->first_moment.lasts());
}

bool PanelStack::handle_pointer(const Event& event, const Pointer& pointer) {
    last_pointer_ = pointer;
    pointer_rests_ = false;
    if (event.kind == Kind::mouse_down && event.button == held_button_) release_pointer(); // its release got lost
    if (holder_) {
        Panel& holder = *holder_;
        if (event.kind == Kind::mouse_up && event.button == held_button_) holder_ = nullptr;
        offer(holder, event, pointer);
        return true;
    }
    if (event.kind == Kind::mouse_up) return false;

    if (is_left_press(event)) follow_click(event);
    for (Panel* panel : hearing_) {
        if (is_left_press(event) && member(*panel).opened_by_click) return true;
        if (offer(*panel, event, pointer)) {
            if (event.kind == Kind::mouse_down) {
                holder_ = panel;
                held_button_ = event.button;
            }
            return true;
        }
        if (panel->grip() == Grip::modal) return true;
        if (panel->grip() == Grip::typing && event.kind == Kind::mouse_down)
            guard(*panel, "BACK", [&] { panel->back(); });
    }
    return false;
}

void PanelStack::follow_click(const Event& event) {
    const bool ends = double_click_.ends_with(event);
    for (Member& one : all_) {
        const bool is_open = one.grip > Grip::fixture;
        const auto before = std::exchange(one.clicked_page, is_open ? std::optional(one.panel->page()) : std::nullopt);
        one.opened_by_click = ends && is_open && one.clicked_page != before;
    }
}

void PanelStack::release_pointer() {
    if (!holder_) return;
    Event release;
    release.kind = Kind::mouse_up;
    release.button = held_button_;
    release.at = last_pointer_.at;
    offer(*std::exchange(holder_, nullptr), release, last_pointer_);
}

void PanelStack::let_go() {
    keys_ = {};
    for (Member& one : all_) one = {one.panel};
    release_pointer();
}

// ---- The frame ------------------------------------------------------------------------------------------------------

void PanelStack::update(Tick now) {
    for (const Member& one : all_) guard(*one.panel, "UPDATE", [&] { one.panel->update(now); });
    follow_panels();
    for (Member& one : all_) one.first_moment.update(now);
    double_click_.update(now);
}

void PanelStack::draw(Canvas& canvas, const Pointer& pointer) {
    const auto modal =
        std::find_if(hearing_.begin(), hearing_.end(), [](const Panel* panel) { return panel->grip() == Grip::modal; });
    for (Panel* panel : drawing_) {
        if (panel->grip() == Grip::closed) continue;
        // Buttons light up only where a press would reach them.
        const bool reached = std::find(hearing_.begin(), hearing_.end(), panel) <= modal;
        guard(*panel, "DRAW", [&] { panel->draw(canvas, reached && !pointer_rests_ ? pointer : pointer.away()); });
    }
}

std::optional<Rect> PanelStack::text_field() const {
    for (const Panel* panel : hearing_) {
        if (panel->grip() == Grip::closed) continue;
        if (const auto field = panel->text_field()) return field;
    }
    return std::nullopt;
}

} // namespace qm
