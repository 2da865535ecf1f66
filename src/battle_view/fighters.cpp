#include "battle_view/fighters.h"

#include "base/numbers.h"
#include "battle_view/badges.h"
#include "battle_view/charge.h"
#include "battle_view/frame.h"

namespace qm::battle_view {
namespace {

constexpr Rgb ENEMY_CARD{180, 50, 50}, MEMBER_CARD{0, 100, 255}, OUTLINE{255, 255, 0};
constexpr Point OUTLINE_STEPS[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}, {-2, 0}, {2, 0}, {0, -2}, {0, 2}};
constexpr double SHADOW_OF_THE_FALLEN = 0.4;
constexpr int ARROW_SIDE = 32, ARROW_GAP = 10;

void draw_shadow_of(const Frame& frame, const Fighter& fighter, const Figure& figure) {
    if (fighter.is_member() && !figure.picture) return;
    const double left = fighter.is_member() && !fighter->is_alive() ? SHADOW_OF_THE_FALLEN : figure.opacity;
    draw_shadow(frame.canvas, figure.feet, figure.foot_width, frame.shadows * left);
}

Point sigil_point(const Fighter& fighter, const Figure& figure) {
    const Rect& place = figure.place;
    if (!fighter.is_member()) {
        return {bound(figure.slot.foot.x, place.x, place.right() - 1), std::min(figure.feet.y, place.bottom() - 1)};
    }
    return figure.picture ? figure.feet : Point{place.centre().x, place.y + int(place.h * 0.86)};
}

void draw_body(const Frame& frame, const Fighter& fighter, const Figure& figure) {
    Canvas& canvas = frame.canvas;
    if (!figure.picture) {
        if (fighter.is_member()) return canvas.fill(figure.place, MEMBER_CARD);
        return canvas.fill(figure.place, figure.flashes ? WHITE : Rgba(ENEMY_CARD));
    }
    if (figure.acts) {
        const auto alpha = std::uint8_t(76 + 104 * frame.pulse(180));
        for (const Point step : OUTLINE_STEPS) {
            canvas.draw(figure.picture, figure.place.moved(step.x, step.y),
                        {.alpha = alpha, .tint = OUTLINE, .silhouette = true});
        }
    }
    canvas.draw(figure.picture, figure.place, {.silhouette = figure.flashes});
}

void draw_fighter(const Frame& frame, const Fighter& fighter) {
    const Figure* found = frame.cast.find(fighter.id());
    if (!found) return;
    const Figure& figure = *found;
    draw_shadow_of(frame, fighter, figure);
    if (figure.is_dying) {
        const auto alpha = std::uint8_t(round_even(255 * figure.opacity));
        return frame.canvas.draw(figure.picture, figure.place.moved(figure.shake, 0), {.alpha = alpha});
    }
    draw_sigil(frame, fighter, figure, sigil_point(fighter, figure));
    draw_sparks(frame, fighter, figure, Sparks::behind);
    draw_body(frame, fighter, figure);
    draw_sparks(frame, fighter, figure, Sparks::in_front);
    draw_badges(frame, fighter, figure);
}

const Fighter* aimed_at(const Frame& frame) { return frame.battle.menu() ? frame.battle.menu()->aimed_at() : nullptr; }

// Bosses first: they would hide whoever helps them. The others from the last to the first, which by their slots is the
// back row before the front row, and each row from the right. They all look to the right, so a head covers a
// neighbour's tail and not the other way round. Who is aimed at comes on top, and is seen whole with his badges.
void draw_enemies(const Frame& frame) {
    const std::vector<Fighter>& enemies = frame.battle.fighters().enemies();
    const Fighter* target = aimed_at(frame);
    if (target && (target->is_member() || target->is_boss())) target = nullptr;
    for (const bool bosses : {true, false}) {
        for (auto enemy = enemies.rbegin(); enemy != enemies.rend(); ++enemy) {
            if (enemy->is_boss() == bosses && &*enemy != target) draw_fighter(frame, *enemy);
        }
    }
    if (target) draw_fighter(frame, *target);
}

} // namespace

void draw_fighters(const Frame& frame) {
    draw_enemies(frame);
    for (const Fighter& member : frame.battle.fighters().members()) draw_fighter(frame, member);
}

// The arrow stands between the two sides, right beside the body: at the edge of a picture that is mostly empty it would
// lie on a neighbour, and point at him.
void draw_target_arrow(const Frame& frame) {
    const Fighter* target = aimed_at(frame);
    const Figure* figure = target ? frame.cast.find(target->id()) : nullptr;
    if (!figure || figure->is_dying || !frame.shows_arrows) return;
    const Rect& place = figure->body;
    const int x = target->is_member() ? place.x - ARROW_GAP - ARROW_SIDE : place.right() + ARROW_GAP;
    frame.canvas.draw(frame.arrow, Rect(x, place.centre().y - ARROW_SIDE / 2, ARROW_SIDE, ARROW_SIDE),
                      {.flip_x = target->is_member()});
}

} // namespace qm::battle_view
