/*
 * Lets the player pick who receives a prepared spell. The choice is made either with keys, where
 * `chosen_` walks through targets(), or with the pointer, where draw() records the figures' areas
 * and handle() looks up the click in them. update() keeps the choice valid as people come and go.
 * The spell itself is held by Play, and casting or dropping it there is what ends the aiming.
 */
#include "panels/hud/aiming.h"

#include "base/numbers.h"
#include "play/play.h"
#include "ui/presses.h"
#include "world/world.h"

namespace qm {
namespace {

constexpr Rgb OUTLINE{255, 235, 60};

// What of his square somebody fills, so that a click beside him is none on him.
Rect body_in(const Rect& square, const Image& shape) {
    if (!shape) return square;
    const Rect seen = shape.visible();
    // Image pixels become screen pixels: with a shape 32 wide in a square of 64, a body that
    // begins at 8 begins at 16. The negative inset then adds 2 pixels on all sides.
    const auto enlarged = [&](int pixels) { return pixels * square.w / shape.width(); };
    return Rect{square.x + enlarged(seen.x), square.y + enlarged(seen.y), enlarged(seen.w), enlarged(seen.h)}.inset(-2);
}

void draw_outlined(Canvas& canvas, const PlayerFigure& figure, const Rect& square) {
    const Pose pose = figure.walker.pose(figure.player->direction);
    const Image shape = figure.look.shape(pose);
    // Four tinted copies, each shifted by 2 pixels, stick out around the figure that is drawn over
    // them and form its outline.
    for (const Point by : {Point{-2, 0}, {2, 0}, {0, -2}, {0, 2}}) {
        canvas.draw(shape, square.moved(by.x, by.y), {.tint = OUTLINE});
    }
    figure.look.draw(canvas, square, pose, {.tinted = shows_tint(*figure.player, true)});
}

} // namespace

bool Aiming::by_keys() const { return play_.aim() && play_.aim()->by == Play::AimBy::keys; }

Grip Aiming::grip() const { return by_keys() ? Grip::halts : play_.aim() ? Grip::beside : Grip::closed; }

std::vector<std::string> Aiming::targets() const {
    const Size screen = play_.layout.screen;
    // The caster is in the list even when he is off the screen, so it is never empty and
    // choose_next() can divide by its size.
    std::vector<std::string> ids{play_.player().id};
    for (const PlayerPtr& member : play_.net.party().members()) {
        const std::optional<Rect> square = play_.world.on_screen(member->id, screen);
        const bool seen = square && !square->cut({0, 0, screen.w, screen.h}).empty();
        if (seen && member->id != ids.front()) ids.push_back(member->id);
    }
    return ids;
}

// A chosen target who isn't there any more counts as the caster.
void Aiming::choose_next(int step) {
    const std::vector<std::string> ids = targets();
    const auto place = std::find(ids.begin(), ids.end(), chosen_) - ids.begin();
    // The choice goes round: of three, a step right from the last gives 3 mod 3 = 0, and a step
    // left from the first gives 2. Somebody missing has place 3, which wraps to 0 in the same way.
    chosen_ = ids[static_cast<std::size_t>(floor_mod<std::ptrdiff_t>(place + step, std::ssize(ids)))];
}

void Aiming::update(Tick) {
    // A step of 0 keeps a target who is still there and replaces one who has gone.
    if (by_keys()) return choose_next(0);
    // The next choice by keys therefore starts at the caster.
    chosen_ = play_.player().id;
    if (!play_.aim()) figures_.clear();
}

void Aiming::back() {
    play_.drop_spell();
    play_.show_party_message("Spell cancelled.");
}

bool Aiming::handle(const Event& event, const Pointer& pointer) {
    const Key key = arrow_key(newly_pressed(event));
    const auto clicked = is_left_press(event) ? figures_.at(pointer.at, pointer.viewport) : std::nullopt;
    // A click on a figure casts at once, also while the keys are choosing.
    if (clicked) {
        play_.cast_aimed_spell(*clicked);
    } else if (cancels(key) || is_right_press(event)) {
        back();
    } else if (by_keys() && confirms(key)) {
        play_.cast_aimed_spell(chosen_);
    } else if (by_keys() && (key == Key::left || key == Key::right)) {
        choose_next(key == Key::left ? -1 : 1);
    } else {
        return false;
    }
    return true;
}

void Aiming::draw(Canvas& canvas, const Pointer& pointer) {
    figures_.clear();
    // The caster lies on top, since followers often stand on his very tile.
    const std::vector<std::string> ids = targets();
    // Backwards, so that the caster, who is first in the list, is added last.
    for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
        const std::optional<Rect> square = play_.world.on_screen(*id, canvas.size());
        if (!square) continue;
        const PlayerFigure& figure = *play_.world.crowd().find(*id);
        figures_.add(body_in(*square, figure.look.shape(figure.walker.pose(figure.player->direction))), *id);
    }
    // The areas must be complete before the pointer is looked up, which is why the outline needs a
    // second step.
    const std::string lit = by_keys() ? chosen_ : figures_.at(pointer.at, pointer.viewport).value_or("");
    if (const auto square = play_.world.on_screen(lit, canvas.size())) {
        draw_outlined(canvas, *play_.world.crowd().find(lit), *square);
    }
}

} // namespace qm
