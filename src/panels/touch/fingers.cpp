/*
 * Turns raw finger events into button presses, cursor steps, a walking direction and new sizes for
 * zones or the chat. A finger gets its role when it lands and is looked up by its id until it
 * lifts; after landing, the role changes only through a pinch, which takes over both of its
 * fingers and leaves them swallowed. Buttons fire on lifting, while steps of the cursor fire at
 * once and then through repeat, which has to be called regularly. The caller passes the current
 * ground each time, so the layout may change under a resting finger.
 */
#include "panels/touch/fingers.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace qm {
namespace {

constexpr auto FIRST_REPEAT = 210ms, NEXT_REPEAT = 95ms;
constexpr int LEAST_SLOP = 8;

// How far apart two fingers must land, and how much one pinch can do.
struct PinchRange {
    double apart, least, most;
};
// The least and most bound the ratio to the distance at the start, not the resulting scale, so a
// second pinch can go on from where the first one ended.
constexpr PinchRange CHAT_PINCH{24, 0.65, 2.75}, ZONE_PINCH{26, 0.55, 2.2};

double distance(Point a, Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Buttons that the player has made large may lie closer to each other than a finger's slop: the one that is hit in
// fact comes before the one that is nearly hit.
const RoundButton* button_under(Point at, const Fingers::Ground& ground) {
    const TouchLayout& layout = ground.layout;
    const RoundButton* found = button_at(layout.face, at, 0);
    if (!found) found = button_at(layout.utility, at, 0);
    // On crowded ground the face buttons keep a small slop and the utility row none, so that near
    // misses are left to the panel's own buttons.
    if (!found) found = button_at(layout.face, at, ground.crowded ? LEAST_SLOP : layout.slop);
    if (!found && !ground.crowded) found = button_at(layout.utility, at, layout.slop);
    return found;
}

// Looks the button up by name in the present layout, so a button that has gone from it counts as
// left. The D-pad is not searched, as its fingers steer instead.
bool still_on(TouchButton button, Point at, const TouchLayout& layout) {
    const auto is_it = [&](const RoundButton& one) {
        return one.name == button && one.square(layout.slop).contains(at);
    };
    return std::any_of(layout.face.begin(), layout.face.end(), is_it) ||
           std::any_of(layout.utility.begin(), layout.utility.end(), is_it);
}

} // namespace

Fingers::Finger* Fingers::find(std::int64_t id) {
    const auto found = std::find_if(down_.begin(), down_.end(), [id](const Finger& one) { return one.id == id; });
    return found == down_.end() ? nullptr : &*found;
}

const Fingers::Finger* Fingers::steering() const {
    const auto found =
        std::find_if(down_.begin(), down_.end(), [](const Finger& one) { return one.role == Role::steering; });
    return found == down_.end() ? nullptr : &*found;
}

// ---- A finger's life ------------------------------------------------------------------------------------------------

Fingers::Outcome Fingers::handle(const Event& event, const Ground& ground, Tick now) {
    if (event.kind == Event::Kind::finger_down) return land(event, ground, now);
    Finger* finger = find(event.device);
    if (!finger) return {.used = false};
    finger->at = event.at;
    if (event.kind == Event::Kind::finger_move) return move(*finger, ground, now);

    Outcome outcome{.used = finger->role != Role::mouse};
    // The press counts if the finger was on the button at its last move or is on it now. One that
    // slid off and lifts outside fires nothing. This must be read before lift, which erases the
    // finger.
    if (finger->role == Role::button && (finger->on_button || still_on(*finger->button, event.at, ground.layout))) {
        outcome.pressed = finger->button;
    }
    lift(event.device);
    return outcome;
}

Fingers::Outcome Fingers::land(const Event& event, const Ground& ground, Tick now) {
    lift(event.device); // if the finger is down still, its lift got lost
    const TouchLayout& layout = ground.layout;
    const RoundButton* button = button_under(event.at, ground);
    const bool on_a_button = button && button->square().contains(event.at);
    // The finger joins the list before its role is known, because begin_pinch searches that list
    // and pinch reads both places from it.
    Finger& finger = down_.emplace_back(Finger{event.device, event.at, ground.chat.contains(event.at)});

    // A further finger on the chat during a chat pinch, or off it during a zone pinch, must not
    // start anything of its own.
    if (pinch_ && finger.on_chat == !pinch_->zone) {
        finger.role = Role::swallowed;
    } else if (begin_pinch(finger, ground)) {
        return pinch();
    } else if (!on_a_button && !steering() && layout.direction_at(finger.at, std::nullopt)) {
        finger.role = Role::steering;
        return steer(finger, ground, now);
    } else if (button) {
        finger.role = Role::button;
        finger.button = button->name;
    } else if (layout.on_thumb_controls(finger.at, ground.crowded ? 0 : std::max(LEAST_SLOP, layout.slop / 2))) {
        finger.role = Role::swallowed;
    }
    return {.used = finger.role != Role::mouse};
}

Fingers::Outcome Fingers::move(Finger& finger, const Ground& ground, Tick now) {
    if (finger.role == Role::steering) return steer(finger, ground, now);
    if (finger.role == Role::pinching) return pinch();
    if (finger.role == Role::button) finger.on_button = still_on(*finger.button, finger.at, ground.layout);
    return {.used = finger.role != Role::mouse};
}

void Fingers::lift(std::int64_t id) {
    // The pinch has to end before the finger is erased, since pinch counts on finding two.
    if (const Finger* finger = find(id); finger && finger->role == Role::pinching) end_pinch();
    std::erase_if(down_, [id](const Finger& one) { return one.id == id; });
}

void Fingers::lift_all() {
    down_.clear();
    pinch_.reset();
}

// A steering finger keeps on_button true, so its direction lights up as well.
bool Fingers::shows_pressed(TouchButton button) const {
    return std::any_of(down_.begin(), down_.end(),
                       [button](const Finger& one) { return one.button == button && one.on_button; });
}

// ---- Steering -------------------------------------------------------------------------------------------------------

// Only a finger that moves changes between walking and stepping through a list. So a thumb that rests while a menu
// opens or closes does nothing by accident.
Fingers::Outcome Fingers::steer(Finger& finger, const Ground& ground, Tick now) {
    const auto before = std::exchange(finger.button, ground.layout.direction_at(finger.at, finger.button));
    const bool walked = std::exchange(finger.walks, !ground.navigates);
    // A step fires when the direction changes, or when a finger that walked first moves after
    // navigation began, even if its direction is the same. Landing counts as a change from no
    // direction.
    if (finger.walks || (finger.button == before && !walked)) return {};
    next_repeat_ = now + FIRST_REPEAT;
    return {.pressed = finger.button};
}

std::optional<TouchButton> Fingers::repeat(const Ground& ground, Tick now) {
    const Finger* finger = steering();
    if (!finger || finger->walks || !ground.navigates || now < next_repeat_) return std::nullopt;
    // Counted from now and not from the time that was due, so a late call gives one step and no
    // burst. With punctual calls the steps after a press at 0 come at 210, 305 and 400 ms.
    next_repeat_ = now + NEXT_REPEAT;
    return finger->button;
}

PointF Fingers::axis() const {
    const Finger* finger = steering();
    if (!finger || !finger->walks) return {};
    // One direction at a time, so there are no diagonals: left gives -1, 0 and up gives 0, -1.
    const auto is = [finger](TouchButton way) { return finger->button == way ? 1.0f : 0.0f; };
    return {is(TouchButton::right) - is(TouchButton::left), is(TouchButton::down) - is(TouchButton::up)};
}

// ---- Pinching -------------------------------------------------------------------------------------------------------

bool Fingers::begin_pinch(Finger& newest, const Ground& ground) {
    // Land has already swallowed fingers of the running pinch's own kind. What is left is a chat
    // finger during a zone pinch, which may replace it, and an outside finger during a chat pinch,
    // which may not.
    if (pinch_ && !newest.on_chat) return false;
    const std::optional<Zone> zone = newest.on_chat ? std::nullopt : ground.layout.zone_at(newest.at);
    if (!newest.on_chat && !zone) return false;
    for (Finger& other : down_) {
        const double apart = distance(other.at, newest.at);
        // The newest finger is in the list too; its distance of 0 to itself rules it out. The
        // minimum also keeps pinch from dividing by zero.
        if (other.on_chat != newest.on_chat || apart < (zone ? ZONE_PINCH : CHAT_PINCH).apart) continue;
        if (zone && ground.layout.zone_at(other.at) != zone) continue;

        end_pinch();
        pinch_ = Pinch{zone, apart, zone ? ground.scales.of(*zone) : 1, ground.chat};
        for (Finger* finger : {&other, &newest}) {
            finger->role = Role::pinching;
            // Without its button a finger that held one no longer shows it as pressed.
            finger->button.reset();
        }
        return true;
    }
    return false;
}

Fingers::Outcome Fingers::pinch() const {
    std::vector<Point> both;
    for (const Finger& finger : down_) {
        if (finger.role == Role::pinching) both.push_back(finger.at);
    }
    const PinchRange& range = pinch_->zone ? ZONE_PINCH : CHAT_PINCH;
    // Measured from the start each time, so errors do not add up. A zone at scale 1.2 whose
    // fingers go from 100 to 150 apart gets 1.8; at 300 the ratio stops at 2.2 and gives 2.64.
    const double ratio = bound(distance(both[0], both[1]) / pinch_->distance, range.least, range.most);
    if (pinch_->zone) return {.zone = Scaled{*pinch_->zone, pinch_->scale * ratio}};
    const Rect& chat = pinch_->chat;
    return {.chat = centred({int(round_even(chat.w * ratio)), int(round_even(chat.h * ratio))}, chat.centre())};
}

void Fingers::end_pinch() {
    pinch_.reset();
    for (Finger& finger : down_) {
        // The finger that stays down must not turn into a press or a click.
        if (finger.role == Role::pinching) finger.role = Role::swallowed;
    }
}

} // namespace qm
