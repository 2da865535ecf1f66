/*
 * Shows one fight at a time, from events that arrive between two frames. Actions and popups are
 * queued as they come; `update` takes the queues, moves the figures, and then places effects and
 * numbers on them. `draw` gathers the result into a `Frame` and passes it through the stages from
 * back to front. What belongs to one fight lives in `Showing` and is replaced whole with the next,
 * while `Stock` stays.
 */
#include "battle_view/battle_view.h"

#include <utility>

#include "base/log.h"
#include "battle_view/animations.h"
#include "battle_view/backdrop.h"
#include "battle_view/commands.h"
#include "battle_view/fighters.h"
#include "battle_view/frame.h"
#include "battle_view/markers.h"
#include "battle_view/popups.h"
#include "battle_view/rail.h"
#include "battle_view/recap.h"
#include "battle_view/ribbon.h"
#include "battle_view/signs.h"

namespace qm {

using namespace battle_view;

namespace {

// The arrows change at this pace from the fight's beginning: shown up to 300 ms, hidden up to 600,
// then shown again.
constexpr auto BLINK = 300ms;

std::optional<Point> centre_of(const Cast& cast, std::string_view id) {
    const Figure* figure = cast.find(id);
    return figure ? std::optional(figure->place.centre()) : std::nullopt;
}

// The centre is looked up at each draw, so an effect without a fixed place moves along with its
// figure. For somebody who has no figure there is no centre.
void draw_animations(const Frame& frame) {
    frame.animations.draw(frame.canvas, [&](std::string_view id) { return centre_of(frame.cast, id); });
}

void draw_popups(const Frame& frame) { frame.popups.draw(frame.canvas); }

// One frame, from back to front.
// clang-format off
constexpr void (*STAGES[])(const Frame&) = {
    draw_backdrop,
    draw_markers,
    draw_fighters,
    draw_marker_labels,
    draw_signs,
    draw_target_arrow,
    draw_animations,
    draw_popups,
    draw_message,
    draw_ribbon,
    draw_rail,
    draw_commands,
    draw_recap,
};
// clang-format on

} // namespace

// What outlasts a fight.
struct BattleView::Stock {
    explicit Stock(SheetStore& sheets)
        : monsters(sheets), backdrops(sheets.assets()), arrow(sheets.read("data/tiles/menu/selection.png")) {}

    MonsterPictures monsters;
    Backdrops backdrops;
    Image arrow;
};

// What ends with a fight.
struct BattleView::Showing {
    // Shared, so the battle lives on while it is shown, even if its other owners have let go of
    // it.
    std::shared_ptr<const Battle> battle;
    Cast cast;
    Animations animations;
    Popups popups{};

    std::vector<ActionSight> new_actions{};
    std::vector<Popup> new_popups{};

    // Empty until the first `update`, which is how `update` knows that the backdrop is still to be
    // chosen, and `draw` that there is nothing to show yet.
    std::optional<Tick> now{}; // of the last update
    battle_view::Layout layout{};
    Image backdrop{};
    double shadows = 0;
};

BattleView::BattleView(const Art& art) : art_(art), stock_(std::make_unique<Stock>(art.sheets)) {}

// It stands here because the header only declares `Stock` and `Showing`, and a `unique_ptr` needs
// the whole type to delete it.
BattleView::~BattleView() = default;

void BattleView::fight_begins(std::shared_ptr<Battle> battle) {
    showing_ = std::make_unique<Showing>(
        Showing{std::move(battle), Cast(art_.wardrobe, stock_->monsters), Animations(art_.effects)});
}

void BattleView::close() { showing_.reset(); }

// The id isn't needed, since the cast reads from the battle whose turn it is.
void BattleView::turn_begins(const std::string&) {
    if (showing_) showing_->cast.turn_begins();
}

void BattleView::action_begins(const ActionSight& sight) {
    if (showing_) showing_->new_actions.push_back(sight);
}

void BattleView::pops_up(const Popup& popup) {
    if (showing_) showing_->new_popups.push_back(popup);
}

void BattleView::update(Tick now, Size screen, const Circumstances& around) {
    if (!showing_) return;
    Showing& show = *showing_;
    // Chosen once for each fight. A winter that begins or ends in the middle of it doesn't change
    // the picture.
    if (!show.now) show.backdrop = stock_->backdrops.of(show.battle->map(), around.winter);
    show.now = now;
    show.layout = battle_view::Layout(screen);
    show.shadows = shadow_strength(around.time_of_day);

    // The figures hear of what has happened first, and then stand where effects and numbers belong, a newcomer too.
    const auto actions = std::exchange(show.new_actions, {});
    // Both queues are emptied as they are taken, so that an event counts in one update and not
    // again in the next.
    const auto news = std::exchange(show.new_popups, {});
    for (const ActionSight& sight : actions) {
        if (sight.type == ActionType::attack) show.cast.swing(sight.actor_id, now);
    }
    for (const Popup& popup : news) {
        // Damage of 0 still gets its number below, but the figure doesn't flash.
        if (popup.kind == Popup::Kind::damage && popup.amount > 0) show.cast.hit(popup.over_id, now);
    }
    show.cast.update(*show.battle, show.layout, around, now);

    // An id without a figure, such as that of a fighter who has already left, falls back to the
    // middle of the scene.
    const auto centre = [&](std::string_view id) { return centre_of(show.cast, id).value_or(show.layout.middle()); };
    for (const ActionSight& sight : actions) {
        // An actor who is no longer among the fighters counts as no enemy, so his slash isn't
        // mirrored.
        const Fighter* actor = show.battle->fighters().find(sight.actor_id);
        show.animations.play(sight, actor && !actor->is_member(), centre(sight.target_id), now);
    }
    for (const Popup& popup : news) show.popups.add(popup, centre(popup.over_id), art_.font, now);
    show.animations.update(now);
    show.popups.update(now);
}

void BattleView::draw(Canvas& canvas) const {
    if (!showing_ || !showing_->now) return;
    const Showing& show = *showing_;
    // The frame only borrows what it shows and takes its time from the last update, not from the
    // clock. Drawing twice without an update between gives the same moment.
    const Frame frame{.canvas = canvas,
                      .battle = *show.battle,
                      .layout = show.layout,
                      .cast = show.cast,
                      .animations = show.animations,
                      .popups = show.popups,
                      .font = art_.font,
                      .panel_font = art_.panel_font,
                      .effects = art_.effects,
                      .backdrop = show.backdrop,
                      .arrow = stock_->arrow,
                      .shadows = show.shadows,
                      .now = *show.now,
                      .ms = milliseconds_of(show.now->time_since_epoch()),
                      .shows_arrows = (*show.now - show.battle->began()) / BLINK % 2 == 0};
    // Each stage is guarded by itself, so one that throws is logged and the stages after it are
    // still drawn.
    for (const auto stage : STAGES) guarded("[BATTLE][DRAW][WARN]", [&] { stage(frame); });
}

// The three references point into `Showing`: they need a fight, and end when it is closed or
// another one begins.
const Cast& BattleView::cast() const { return showing_->cast; }
const Popups& BattleView::popups() const { return showing_->popups; }
const Animations& BattleView::animations() const { return showing_->animations; }

} // namespace qm
