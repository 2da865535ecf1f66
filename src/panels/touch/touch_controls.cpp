/*
 * Joins the finger logic, the layout and the looks of the buttons to the play screen, and keeps
 * the players' zone sizes in the options. Both update and use_finger lay everything out first,
 * from the situation that the screen reports, so fingers meet the present state. What the fingers
 * yield goes out through the wires as presses and chat sizes, while a zone's scale waits in
 * pinched_ until its pinch ends. The utility row shares this state, but handles the mouse by
 * itself.
 */
#include "panels/touch/touch_controls.h"

#include "app/client_context.h"
#include "base/log.h"
#include "base/numbers.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

struct ZoneOption {
    Zone zone;
    std::string_view name, option;
};
// keep_scale uses the zone's number as an index here, so the rows must stand in the order of Zone.
constexpr ZoneOption ZONES[] = {{Zone::dpad, "dpad", "_mobile_ctrl_scale_dpad"},
                                {Zone::face, "face", "_mobile_ctrl_scale_face"},
                                {Zone::util, "util", "_mobile_ctrl_scale_util"}};

constexpr double LARGEST_UI_SCALE = 1.75;

ZoneScales stored_scales(const Options& options) {
    ZoneScales scales;
    for (const ZoneOption& row : ZONES) {
        // A missing option counts as 1. A stored 0 is passed over and leaves the scale that
        // ZoneScales starts with.
        if (const double scale = real_or(options.all(), row.option, 1); scale != 0) scales.set(row.zone, scale);
    }
    return scales;
}

} // namespace

TouchControls::TouchControls(Play& play, Wires wires)
    : Panel(play, "MOBILE"), wires_(std::move(wires)), looks_(play), row_(play, *this) {}

Grip TouchControls::grip() const { return play_.mobile && !situation_.hidden ? Grip::fixture : Grip::closed; }

void TouchControls::lay_out() {
    situation_ = wires_.situation();
    Layout& around = play_.layout;
    ground_.scales = stored_scales(play_.context.options);
    // The stored scale is still the old one during a pinch; without this line the group would not
    // follow the fingers.
    if (pinched_) ground_.scales.set(pinched_->zone, pinched_->scale);
    ground_.chat = situation_.in_combat ? Rect() : around.chat;
    ground_.navigates = situation_.navigates;
    ground_.crowded = around.modal;
    ground_.layout = layout_ =
        TouchLayout({around.screen, std::min(play_.ui_scale, LARGEST_UI_SCALE), ground_.scales, situation_.menu_open,
                     situation_.in_combat, around.bar_top, ground_.chat, around.condition});
    // Only the copy for presses loses the row. It is still in layout_, so it is drawn but takes
    // neither finger nor mouse.
    if (situation_.row_rests) ground_.layout.utility.clear();
    // Emptied first because the squares are joined to it one by one. When this panel is closed it
    // stays empty.
    around.right_thumb = {};
    if (grip() != Grip::closed) {
        for (const RoundButton& button : layout_.face) around.right_thumb = around.right_thumb.joined(button.square());
    }
    around.touch_top = layout_.utility.empty() || situation_.hidden ? 0 : layout_.utility[0].square().y;
}

void TouchControls::update(Tick now) {
    lay_out();
    // Fingers that are down when the controls get hidden are dropped without firing, and a scale
    // in the making is saved.
    if (situation_.hidden) return lift_all();
    if (const auto step = fingers_.repeat(ground_, now)) wires_.press(*step, true);
}

void TouchControls::draw(Canvas& canvas, const Pointer&) {
    for (const auto* buttons : {&layout_.dpad, &layout_.face}) {
        for (const RoundButton& button : *buttons) looks_.draw(canvas, button, fingers_.shows_pressed(button.name));
    }
}

// ---- Fingers --------------------------------------------------------------------------------------------------------

bool TouchControls::use_finger(const Event& event, const Viewport& viewport) {
    lay_out(); // the last event may have opened something
    if (grip() == Grip::closed) return false;
    Event finger = event;
    finger.at = viewport.to_logical(event.at);
    const Fingers::Outcome outcome = fingers_.handle(finger, ground_, play_.now());
    // This stands before the next line so that it stores the scale of the last move once the pinch
    // has ended. While a zone pinch runs, nothing is written to the options.
    if (!fingers_.pinches_zone()) keep_scale();
    if (outcome.zone) pinched_ = outcome.zone;
    if (outcome.chat) wires_.resize_chat(*outcome.chat);
    if (outcome.pressed) wires_.press(*outcome.pressed, false);
    return outcome.used;
}

void TouchControls::lift_all() {
    fingers_.lift_all();
    keep_scale();
}

void TouchControls::keep_scale() {
    if (!pinched_) return;
    // Taking the value out clears it, so a pinch is saved once however often this is called.
    const auto [zone, wanted] = *std::exchange(pinched_, std::nullopt);
    Options& options = play_.context.options;
    ZoneScales scales = stored_scales(options);
    const double before = scales.of(zone);
    scales.set(zone, wanted);
    // Compared as read back from ZoneScales, before and after. A pinch that ends where it began
    // leaves the options alone.
    if (std::abs(scales.of(zone) - before) < 0.001) return;
    const ZoneOption& row = ZONES[static_cast<std::size_t>(zone)];
    // Kept to three places: 1.23456 is stored as 1.235.
    options.set(row.option, double(round_even(scales.of(zone) * 1000)) / 1000);
    log_line("[MOBILE][CTRL][SCALE] {}={:.2f}", row.name, scales.of(zone));
}

// ---- The row --------------------------------------------------------------------------------------------------------

std::optional<TouchButton> TouchControls::Row::under(const Pointer& pointer) const {
    const std::vector<RoundButton>& row = controls_.ground_.layout.utility;
    // In mobile mode the row is pressed through use_finger, so the mouse finds no button here.
    if (play_.mobile || row.empty()) return std::nullopt;
    // The margin grows with the buttons and is at least 8: a radius of 40 gives 18, one of 10
    // gives 8.
    const RoundButton* button = button_at(row, pointer.logical(), std::max(8, int(round_even(row[0].radius * 0.45))));
    return button ? std::optional(button->name) : std::nullopt;
}

bool TouchControls::Row::handle(const Event& event, const Pointer& pointer) {
    // Letting go anywhere ends the hold, and the event is still reported as unused. The press
    // itself fires on the way down, unlike a finger's.
    if (event.kind == Event::Kind::mouse_up && event.button == 1) held_.reset();
    if (!is_left_press(event)) return false;
    held_ = under(pointer);
    if (held_) controls_.wires_.press(*held_, false);
    return held_.has_value();
}

void TouchControls::Row::draw(Canvas& canvas, const Pointer& pointer) {
    // While a button is held it alone is lit by the mouse, even if the pointer wanders over
    // another one.
    const auto lit = held_ ? held_ : under(pointer);
    for (const RoundButton& button : controls_.layout_.utility) {
        controls_.looks_.draw(canvas, button, lit == button.name || controls_.fingers_.shows_pressed(button.name));
    }
}

} // namespace qm
