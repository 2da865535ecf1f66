/*
 * Lets the player mix a tint from hue, saturation, brightness and strength, and wear it on trial
 * while he does. Wheel, bars and keys change colour_ and strength_; chosen() joins the two into
 * one overlay, and preview() hands that to the world. A confirming key alone writes it to the
 * options, and closed() ends the trial however the view is left. update() places the wheel and the
 * bars which handle() tests and draw() paints, so it has to run before either.
 */
#include "panels/menu/tint_picker.h"

#include <fmt/format.h>

#include <cmath>

#include "app/client_context.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr double BRIGHTNESS_STEP = 0.05;
constexpr int STRENGTH_STEP = 10;
constexpr Rgb BORDER{200, 200, 220};
constexpr std::string_view HINTS[] = {"Click/drag wheel to pick hue/sat.", "Drag brightness bar or use Up/Down.",
                                      "Drag strength bar or use <-/-> to change strength.", "Enter: apply   Esc: back"};

// Clamped, so a drag past either end stays at 0 or 1. On a bar at x 300 that is 180 wide, x 345
// gives 45 / 180 = 0.25. The lower bound of 1 keeps a bar without width from dividing by zero.
double share_of(const Rect& bar, Point at) { return std::clamp(double(at.x - bar.x) / std::max(1, bar.w), 0.0, 1.0); }

PointF middle_of(Point pixel) { return {static_cast<float>(pixel.x) + 0.5f, static_cast<float>(pixel.y) + 0.5f}; }

void draw_border_and_knob(Canvas& canvas, const Rect& bar, int filled) {
    canvas.frame(bar, BORDER);
    canvas.fill_circle(middle_of({bar.x + filled, bar.centre().y}), 6, WHITE);
}

} // namespace

Appearance::Overlay TintPicker::chosen() const {
    const Rgb rgb = to_rgb(colour_);
    return {rgb.r, rgb.g, rgb.b, strength_};
}

void TintPicker::preview() { play_.world.try_tint(chosen()); }

void TintPicker::opened() {
    // The picker starts from the tint in the options, or from the defaults when there is none.
    // Clearing the drag keeps one that was cut short on an earlier visit from going on here.
    const Tint worn = play_.context.options.tint();
    colour_ = worn ? to_hsv(Rgba(int(worn->r), int(worn->g), int(worn->b)).rgb()) : Hsv();
    strength_ = worn ? static_cast<int>(worn->a) : CHARACTER_TINT_DEFAULT_ALPHA;
    drag_ = Drag::none;
}

void TintPicker::closed() { play_.world.try_tint(std::nullopt); }

bool TintPicker::back() {
    menu_.show("options");
    return true;
}

void TintPicker::update(Tick, const Rect& room) {
    // A room of 860 by 400 gives min(280, 600) / 2 = 140. The bounds hold the wheel between 70 and
    // 160 in rooms of other sizes.
    const int radius = std::clamp(std::min(room.h - 120, room.w - 260) / 2, 70, 160);
    wheel_ = {room.at() + Point{radius + 10, radius + 10}, radius};
    const int left = wheel_.centre.x + radius + 40;
    sample_ = {left, room.y + 10, std::clamp(room.right() - left - 10, 120, 180), 120};
    // The 62 pixels under the sample hold the two lines of text that draw() writes 10 and 34
    // pixels below it.
    brightness_bar_ = {left, sample_.bottom() + 62, sample_.w, 14};
    strength_bar_ = brightness_bar_.moved(0, brightness_bar_.h + 18);
}

// ---- Events ---------------------------------------------------------------------------------------------------------

bool TintPicker::handle(const Event& event, const Pointer& pointer) {
    if (event.kind == Event::Kind::key_down) return handle_key(event);
    // Letting go ends the drag, and the event counts as used only if there was one.
    if (event.kind == Event::Kind::mouse_up && event.button == 1) return std::exchange(drag_, Drag::none) != Drag::none;
    if (is_left_press(event)) {
        // A press only decides what is being dragged, so the brightness given to pick() doesn't
        // matter here. The same event then goes on to drag_to(), so a plain click already sets a
        // value.
        drag_ = wheel_.pick(pointer.logical(), 1) ? Drag::wheel
                : pointer.on(brightness_bar_)     ? Drag::brightness
                : pointer.on(strength_bar_)       ? Drag::strength
                                                  : Drag::none;
    } else if (event.kind != Event::Kind::mouse_move) {
        return false;
    }
    if (drag_ == Drag::none) return false;
    drag_to(pointer.logical());
    return true;
}

void TintPicker::drag_to(Point at) {
    // The wheel knows no brightness, so the present one is passed through. Where pick() finds no
    // colour, the last one stays.
    if (drag_ == Drag::wheel) colour_ = wheel_.pick(at, colour_.value).value_or(colour_);
    if (drag_ == Drag::brightness) colour_.value = share_of(brightness_bar_, at);
    // Cut to a whole number: the middle of the bar gives 127, and only its right end gives 255.
    if (drag_ == Drag::strength) strength_ = static_cast<int>(share_of(strength_bar_, at) * 255);
    preview();
}

bool TintPicker::handle_key(const Event& event) {
    if (confirms(newly_pressed(event))) {
        // Stored before leaving, since leaving takes the tried tint away.
        play_.context.options.set_tint(chosen());
        return back();
    }
    if (newly_pressed(event) == Key::backspace) return back();

    if (const int step = menu::step_of(event)) {
        // Subtracted, so a step of -1 brightens: 0.50 becomes 0.55.
        colour_.value = std::clamp(colour_.value - step * BRIGHTNESS_STEP, 0.0, 1.0);
    } else if (event.key == Key::left || event.key == Key::right) {
        strength_ = std::clamp(strength_ + (event.key == Key::left ? -STRENGTH_STEP : STRENGTH_STEP), 0, 255);
    } else {
        return false;
    }
    preview();
    return true;
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void TintPicker::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    wheel_.draw(canvas);
    canvas.circle(middle_of(wheel_.centre), static_cast<float>(wheel_.radius + 2), {20, 20, 30}, 2);
    draw_colour_marker(canvas, wheel_.place_of(colour_), 6);

    // The dark ground shows through the colour laid over it, which makes the strength visible.
    canvas.fill(sample_, {30, 30, 40});
    canvas.fill(sample_, {to_rgb(colour_), strength_});
    canvas.frame(sample_, BORDER);
    const Font& font = play_.type.menu;
    menu::write(canvas, font, fmt::format("{}  {}%", hex_label(chosen()), strength_in_percent(chosen())),
                {sample_.x, sample_.bottom() + 10}, menu::PLAIN);
    menu::write(canvas, font, fmt::format("Brightness: {}%", std::lround(colour_.value * 100)),
                {sample_.x, sample_.bottom() + 34}, menu::NOTE);
    draw_bars(canvas);

    Point at{sample_.x, strength_bar_.bottom() + 18};
    const int width = std::max(40, room.right() - at.x), step = font.line_step() + 2;
    for (const std::string_view hint : HINTS)
        at.y = menu::write_wrapped(canvas, font, hint, at, width, step, menu::NOTE);
    draw_figure(canvas, room);
}

void TintPicker::draw_bars(Canvas& canvas) const {
    draw_brightness_bar(canvas, brightness_bar_, colour_);
    draw_border_and_knob(canvas, brightness_bar_, static_cast<int>(colour_.value * brightness_bar_.w));

    // Strength 128 on a bar 180 wide fills 128 * 180 / 255 = 90 pixels, and 255 fills it exactly.
    const int filled = strength_ * strength_bar_.w / 255;
    canvas.fill(strength_bar_, {50, 50, 60});
    canvas.fill({strength_bar_.x, strength_bar_.y, filled, strength_bar_.h}, {to_rgb(colour_), 210});
    draw_border_and_knob(canvas, strength_bar_, filled);
}

// Shows the player here, since on the map he stands behind this very panel.
void TintPicker::draw_figure(Canvas& canvas, const Rect& room) const {
    const PlayerFigure* figure = play_.world.crowd().find(play_.player().id);
    // Without a figure in the crowd there is nothing to show, and the rest of the view stands as
    // it is.
    if (!figure) return;
    constexpr int SIDE = 2 * ActorSheet::SIDE;
    figure->look.draw(canvas, Rect{wheel_.centre.x - SIDE / 2, room.bottom() - SIDE - 12, SIDE, SIDE}, Pose{});
}

} // namespace qm
