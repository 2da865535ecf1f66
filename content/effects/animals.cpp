#include "animals.h"

#include <algorithm>
#include <array>

#include "dyes.h"
#include "monsters/painters.h"
#include "pictures.h"
#include "templates.h"

namespace effects {

namespace {

using namespace paint;
using monsters::CELL;
using monsters::Clay;
using monsters::Edge;
using monsters::Facing;
using monsters::Pose;

constexpr Ramp FEATHERS{WOOD[0], GOLD[0], GOLD[1], GOLD[2], GOLD[3]};

Canvas from_the_side(void (*paint)(Canvas&, const Pose&), int frame) {
    const monsters::MirrorLight light;
    Canvas cell(CELL, CELL);
    paint(cell, {Facing::RIGHT, frame});
    return cell.mirrored();
}

Canvas from_the_front(void (*paint)(Canvas&, const Pose&), int frame) {
    Canvas cell(CELL, CELL);
    paint(cell, {Facing::DOWN, frame});
    return cell;
}

// A wolf that somebody has brushed, with brown eyes and a red collar.
Canvas hound(int beat) {
    Canvas dog = from_the_side(monsters::paint_wolf, 1 + beat % 2 * 2);
    dog.recolour(STONE, {STONE[0], GREY[1], GREY[2], GREY[3], GREY[4]});
    dog.recolour(GOLD, {WOOD[0], WOOD[0], WOOD[0], WOOD[0], WOOD[0]});
    for (int y = 20; y < 28; ++y)
        if (dog.get(11, y) != CLEAR) dog.rect(11, y, 2, 1, ROOF[y < 23 ? 3 : 2]);
    return larger(dog);
}

// The eagle ends where the lion begins.
void paint_griffin(Canvas& cell, const Pose& pose) {
    monsters::paint_hawk(cell, pose);
    cell.recolour(WOOD, FEATHERS);
    cell.recolour(SAND, {WOOD[0], SNOW[0], SNOW[1], SNOW[3], SNOW[4]});
    if (!pose.side()) return;
    cell.rect(0, 20, 10, CELL - 20, CLEAR);
    Clay(SAND).limb({{6, 21, 1}, {2, 23, 0.6}, {1, 19, 0.5}}).onto(cell);
    Clay(WOOD).ball(1.5, 17, 1.2).onto(cell);
    Clay(SAND).limb({{10, 23, 2}, {13, 26, 1}, {11, 29, 0.8}}).dim().onto(cell);
    Clay(SAND)
        .ball(9, 21, 4, 3.5)
        .limb({{9, 20, 3.2}, {14, 20, 3}})
        .limb({{7, 23, 2.4}, {9, 26, 1.2}, {6, 29, 1}, {8, 30, 0.6}})
        .onto(cell);
}

Canvas phoenix(int frame) {
    Canvas bird = from_the_front(monsters::paint_hawk, frame);
    bird.recolour(WOOD, {ROOF[0], ROOF[2], ROOF[3], GOLD[2], GOLD[3]});
    bird.recolour(SAND, {ROOF[1], GOLD[1], GOLD[2], GOLD[3], GOLD[4]});
    return bird;
}

// A serpent of the sea: its coils stay under water.
Canvas leviathan(int beat) {
    Canvas serpent = from_the_side(monsters::paint_snake, beat % 4);
    serpent.recolour(GOLD, {WATER[0], WATER[1], WATER[3], GOLD[3], WATER[4]});
    serpent.recolour(ROSE, WATER);
    return larger(serpent);
}

Canvas drawn(std::string_view name) { return picture(name, dyes::STEEL); }

// An old turtle that has slept so long that a palm grows on it. Rolled over, it shows its belly.
Canvas island(bool rolled_over) {
    const Canvas turtle = larger(larger(drawn("turtle"))), palm = larger(drawn("palm"));
    Canvas whole(turtle.width(), turtle.height() + palm.height() - 3);
    whole.draw(palm, whole.width() / 2 - 8, 0);
    whole.draw(turtle, 0, whole.height() - turtle.height());
    if (!rolled_over) return whole;
    Canvas fallen(whole.width(), whole.height());
    for (int y = 1; y <= turtle.height(); ++y)
        fallen.draw(whole.part(0, whole.height() - y, whole.width(), 1), 0, whole.height() - turtle.height() + y - 1);
    return fallen;
}

// Of twigs and coals, with the phoenix in it.
Canvas nest(int beat) {
    const Canvas twigs = larger(drawn("small nest")), bird = phoenix(1);
    Canvas whole(twigs.width(), 36);
    whole.draw(bird.part(0, 0, CELL, 24), 5, 7 - beat / 2 % 2);
    whole.draw(twigs, 0, whole.height() - twigs.height());
    return whole;
}

// Huge and soft, with its tail around everybody who is cold. Its side rises and sinks.
Canvas sleeper(int beat) {
    Canvas cell(CELL, CELL);
    const double breath = beat % 4 < 2 ? 0 : 0.8;
    Clay(SAND).ball(17, 24 - breath, 13, 6 + breath).onto(cell);
    Clay(SAND).ball(25, 25, 5, 5).onto(cell, Edge::OUTSIDE);
    Clay(SAND).limb({{29, 27, 2.2}, {22, 29.2, 1.8}, {13, 29.2, 1.8}}).onto(cell);
    Clay(SNOW).ball(13, 29.2, 1.8).onto(cell, Edge::NONE);
    Clay(SAND).ball(5.5, 20.5, 1.4).ball(10.5, 20.5, 1.6).ball(8, 25, 5.5, 4.2).onto(cell);
    Clay(SNOW).ball(3.5, 27, 2, 1.2).onto(cell, Edge::NONE);
    cell.rect(1, 26, 2, 1, INK);
    cell.sketch(5, 24, {"0..0", ".00."}, [](char) { return SAND[0]; });
    return larger(cell);
}

Canvas ember_dragon(int beat) {
    Canvas dragon = from_the_side(monsters::paint_dragon, beat % 4);
    dragon.recolour(ROOF, {ROOF[0], ROOF[2], ROOF[4], GOLD[3], GOLD[4]});
    return larger(dragon);
}

Canvas dragon_and_griffin(int beat) {
    Canvas both(2 * CELL, CELL);
    both.draw(from_the_front(monsters::paint_dragon, beat % 2), 0, 0);
    both.draw(from_the_front(paint_griffin, beat % 2), CELL, 0);
    return both;
}

Canvas turtle_and_leviathan(int beat) {
    const Canvas serpent = leviathan(beat);
    Canvas both(FRAME, serpent.height());
    both.draw(larger(drawn("turtle")), 0, 22 + beat % 2);
    both.draw(serpent.part(0, 0, 34, serpent.height()), 30, 0);
    return both;
}

struct Animal {
    std::string_view name;
    Canvas (*paint)(int beat);
};
constexpr std::array ALL{
    Animal{"hound", hound},
    Animal{"young dragon", [](int beat) { return from_the_side(monsters::paint_dragon, beat % 4); }},
    Animal{"dragon", [](int beat) { return larger(from_the_side(monsters::paint_dragon, beat % 4)); }},
    Animal{"ember dragon", ember_dragon},
    Animal{"griffin", [](int beat) { return larger(from_the_side(paint_griffin, beat / 2 % 2)); }},
    Animal{"phoenix", [](int beat) { return larger(phoenix(beat / 2 % 2)); }},
    Animal{"nest", nest},
    Animal{"sleeper", sleeper},
    Animal{"leviathan", leviathan},
    Animal{"great turtle", [](int) { return larger(larger(drawn("turtle"))); }},
    Animal{"island", [](int beat) { return island(beat % 2); }},
    Animal{"dragon and griffin", dragon_and_griffin},
    Animal{"turtle and leviathan", turtle_and_leviathan},
    Animal{"ram", [](int beat) { return larger(larger(picture("small ram", dyes::STEEL, beat))); }},
    Animal{"whale", [](int) { return larger(drawn("small whale")); }},
    Animal{"fluke", [](int) { return larger(drawn("small fluke")); }},
};

}  // namespace

std::optional<Canvas> animal(std::string_view name, int beat) {
    const auto found = std::ranges::find(ALL, name, &Animal::name);
    return found == ALL.end() ? std::nullopt : std::optional(found->paint(beat));
}

// Every pixel becomes nine, whose corners follow the edges that run through it; every second row and column is kept.
Canvas larger(const Canvas& picture) {
    Canvas fine(picture.width() * 3, picture.height() * 3);
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x) {
            const Colour here = picture.get(x, y), up = picture.get(x, y - 1), down = picture.get(x, y + 1),
                         left = picture.get(x - 1, y), right = picture.get(x + 1, y);
            fine.rect(x * 3, y * 3, 3, 3, here);
            if (up == down || left == right) continue;
            const auto unlike = [&](int aside, int below) { return picture.get(x + aside, y + below) != here; };
            const bool up_left = up == left, up_right = up == right, down_left = down == left,
                       down_right = down == right;
            const auto mark = [&](int column, int row, bool edge, Colour colour) {
                if (edge) fine.set(x * 3 + column, y * 3 + row, colour);
            };
            mark(0, 0, up_left, left), mark(2, 0, up_right, right);
            mark(0, 2, down_left, left), mark(2, 2, down_right, right);
            mark(1, 0, (up_left && unlike(1, -1)) || (up_right && unlike(-1, -1)), up);
            mark(0, 1, (up_left && unlike(-1, 1)) || (down_left && unlike(-1, -1)), left);
            mark(2, 1, (up_right && unlike(1, 1)) || (down_right && unlike(1, -1)), right);
            mark(1, 2, (down_left && unlike(1, 1)) || (down_right && unlike(-1, 1)), down);
        }
    Canvas grown(picture.width() * 3 / 2, picture.height() * 3 / 2);
    for (int y = 0; y < grown.height(); ++y)
        for (int x = 0; x < grown.width(); ++x) grown.set(x, y, fine.get(x * 2, y * 2));
    return grown;
}

}  // namespace effects
