/*
 * Moves one monster through a frame and tells how to draw it. An update picks a goal, which is the
 * player or home, finds the next tile on the way there, walks a stride towards the middle of that
 * tile, and then turns the monster. The tile is what blocks others and where searches start, while
 * the spot is the exact place; the two must change together. The drawing methods read what the
 * last movement left behind, so they belong after it.
 */
#include "world/monsters/map_monster.h"

#include <cmath>
#include <numbers>

#include "base/log.h"
#include "base/numbers.h"
#include "figures/walker.h"

namespace qm {
namespace {

// A monster of tier 3 makes 2.1 + 3 * 0.08 = 2.34 tiles in a second.
constexpr double SPEED = 2.1, SPEED_FOR_EACH_TIER = 0.08; // tiles in a second
constexpr double LEASH = 10, AT_HOME = 0.05, THERE = 0.0001, SURELY_ON_A_TILE = 0.499;
constexpr MonsterPaths::Effort USUAL_EFFORT{40, 420}, EFFORT_WHEN_STUCK{50, 640};
constexpr double STEPS_A_SECOND = 7, SWINGS_A_SECOND = 3.1;
constexpr double NOTICEABLE = 0.02; // less of a way turns nobody

Tile tile_at(MapSpot spot) { return {round_even(spot.x), round_even(spot.y)}; }

// The way, or as much of it as is no longer than `length`.
MapSpot shortened(MapSpot way, double length) {
    // A way of no length divides by zero, but the infinite quotient is cut to 1 and the way stays
    // zero.
    const double share = std::min(1.0, length / std::sqrt(way.length_squared()));
    return {way.x * share, way.y * share};
}

Direction sideways(double x) { return x > 0 ? Direction::right : Direction::left; }
Direction upright(double y) { return y > 0 ? Direction::down : Direction::up; }
bool is_sideways(Direction way) { return way == Direction::left || way == Direction::right; }
bool is_noticeable(MapSpot way) { return std::abs(way.x) >= NOTICEABLE || std::abs(way.y) >= NOTICEABLE; }

// The direction of a way; nothing when it is about as much sideways as upright.
std::optional<Direction> clear_direction(MapSpot way) {
    // Keeps a nearly diagonal way from flipping the facing to and fro: (1, 1.04) has no clear
    // direction, (1, 1.06) points down.
    constexpr double CLEARLY = 1.05;
    if (std::abs(way.y) > CLEARLY * std::abs(way.x)) return upright(way.y);
    if (std::abs(way.x) > CLEARLY * std::abs(way.y)) return sideways(way.x);
    return std::nullopt;
}

// The next tile straight towards the goal, whatever is in the way.
Tile straight_towards(Tile from, Tile goal) {
    const std::int64_t dx = goal.x - from.x, dy = goal.y - from.y;
    // Upright goes first when both distances are equal: from (0, 0) towards (3, -3) the next tile
    // is (0, -1).
    if (dy != 0 && std::abs(dy) >= std::abs(dx)) return {from.x, from.y + (dy > 0 ? 1 : -1)};
    return dx == 0 ? from : Tile{from.x + (dx > 0 ? 1 : -1), from.y};
}

} // namespace

// The random values are drawn in the order in which the class declares the fields, so moving a
// field changes how a seeded monster looks. The two sides need left and right to be 2 and 3 in
// Direction. The walking time starts anywhere within a second, so that a pack doesn't step in
// time.
MapMonster::MapMonster(const MonsterKind& kind, const MonsterSheet& sheet, Tile home, Senses senses, bool hidden,
                       Random& random)
    : kind_(&kind),
      sheet_(&sheet),
      senses_(senses),
      speed_((SPEED + SPEED_FOR_EACH_TIER * static_cast<double>(std::max<std::int64_t>(0, kind.tier))) / 1000),
      home_(home),
      tile_(home),
      spot_(MapSpot::of(home)),
      hidden_(hidden),
      facing_(static_cast<Direction>(random.whole(0, 3))),
      last_side_(static_cast<Direction>(random.whole(2, 3))),
      side_seen_(static_cast<Direction>(random.whole(2, 3))),
      walked_(random.real(0, 1000)) {}

void MapMonster::update(const Surroundings& around) {
    const std::optional<Tile> goal = choose_goal(around);
    if (!goal) return stand();

    Tile next = next_on_the_way(*goal, around.paths);
    // With his own tile as the next one he goes to its middle and stops there, beside the player.
    if (around.player_is_safe && next == around.player) next = tile_;
    const Tile step{next.x - tile_.x, next.y - tile_.y};
    const MapSpot before = spot_, wanted = MapSpot::of(next) - spot_;
    const double stride = speed_ * around.passed.count();
    if (wanted.is_within(THERE) || stride <= 0) return stand();

    if (!walk(shortened(wanted, stride), around)) get_free(*goal, stride, around);
    // Measured from where he really ended, since walk may slide along an obstacle and get_free may
    // jump.
    moved_ = spot_ - before;
    moving_ = !moved_.is_within(THERE);
    if (moving_) walked_ += around.passed;
    turn(step, wanted);
}

void MapMonster::stand() {
    moving_ = false;
    moved_ = {};
}

// The old plan needs no clearing, because next_on_the_way drops one that starts on another tile.
// Whoever was revealed once doesn't hide again.
void MapMonster::go_home() {
    tile_ = home_;
    spot_ = MapSpot::of(home_);
    awake_ = false;
    stand();
}

// ---- Where it wants to go -------------------------------------------------------------------------------------------

// Nothing while the monster waits at home. Only there does it calm down.
std::optional<Tile> MapMonster::choose_goal(const Surroundings& around) {
    const MapSpot to_player = MapSpot::of(around.player) - spot_, to_home = MapSpot::of(home_) - spot_;
    if (hidden_ && to_player.is_within(senses_.reveal)) {
        hidden_ = false;
        awake_ = true;
        startles_until_ = around.now + STARTLE;
        log_line("[ENCOUNTER][VISIBLE][AMBUSH] reveal {} at=({},{})", kind_->key, tile_.x, tile_.y);
    }
    if (!hidden_ && to_player.is_within(senses_.trigger)) awake_ = true;
    // Both limits must hold: more than 10 tiles from home he gives up even a player beside him. He
    // stays awake on the way back, so he can turn round again without being woken.
    if (awake_ && to_player.is_within(senses_.chase) && to_home.is_within(LEASH)) return around.player;
    if (!to_home.is_within(AT_HOME)) return home_;
    awake_ = false;
    return std::nullopt;
}

Tile MapMonster::next_on_the_way(Tile goal, MonsterPaths& paths) {
    // The rest of a shortest way is one too.
    if (plan_.whole && !plan_.way.empty() && plan_.way.back() == tile_) {
        plan_.from = tile_;
        plan_.way.pop_back();
    }
    // A way that isn't whole was not shortened above, so after a step its start no longer fits and
    // it is searched anew from the new tile.
    if (plan_.from != tile_ || plan_.goal != goal || plan_.ground != paths.revision()) {
        plan_.from = tile_;
        plan_.goal = goal;
        plan_.ground = paths.revision();
        plan_.whole = paths.search(tile_, goal, USUAL_EFFORT, plan_.way);
    }
    // The straight tile may be blocked; go_to refuses it then.
    return plan_.way.empty() ? straight_towards(tile_, goal) : plan_.way.back();
}

// ---- How it gets there ----------------------------------------------------------------------------------------------

bool MapMonster::can_enter(Tile tile, const Surroundings& around) const {
    // He knows himself by his address, so the pack must be the monsters themselves and not copies.
    return around.paths.walkable(tile) &&
           std::none_of(around.pack.begin(), around.pack.end(),
                        [&](const MapMonster& other) { return other.tile_ == tile && &other != this; });
}

bool MapMonster::go_to(MapSpot spot, const Surroundings& around) {
    const Tile tile = (spot - MapSpot::of(tile_)).is_within(SURELY_ON_A_TILE) ? tile_ : tile_at(spot);
    // Asked even when he stays on his tile. That is how he notices that he can't remain there.
    if (!can_enter(tile, around)) return false;
    spot_ = spot;
    tile_ = tile;
    return true;
}

// Walks along whatever is in the way, when it can't go straight on.
bool MapMonster::walk(MapSpot way, const Surroundings& around) {
    if (go_to(spot_ + way, around)) return true;
    // The result is kept for the end so that the upright part is tried even after the sideways one
    // has worked. For a way straight up or down this tests the spot he is on, and so a blocked way
    // counts as failure only if he can't stay either.
    const bool across = go_to(spot_ + MapSpot{way.x, 0}, around);
    return go_to(spot_ + MapSpot{0, way.y}, around) || across;
}

// For a monster who can't even stay: a door has closed on him, or another stands on his tile.
void MapMonster::get_free(Tile goal, double stride, const Surroundings& around) {
    std::vector<Tile> way;
    around.paths.search(tile_, goal, EFFORT_WHEN_STUCK, way);
    if (!way.empty()) {
        const MapSpot next = MapSpot::of(way.back());
        // A short stride may end on the very tile he must leave, so the jump to the middle of the
        // next one comes second.
        if (go_to(spot_ + shortened(next - spot_, stride), around) || go_to(next, around)) return;
    }
    std::optional<Tile> best;
    // Free tiles come before taken ones, and only then does distance count: a free tile 5 steps
    // from the goal beats a taken one at 3.
    const auto rank = [&](Tile tile) { return std::pair(!can_enter(tile, around), steps_between(tile, goal)); };
    for (const Tile side : neighbours(tile_)) {
        if (around.paths.walkable(side) && (!best || rank(side) < rank(*best))) best = side;
    }
    if (!best) return;
    // Set without go_to, which would refuse a taken tile when there is no better one.
    tile_ = *best;
    spot_ = MapSpot::of(*best);
}

// ---- How it looks ---------------------------------------------------------------------------------------------------

void MapMonster::turn(Tile step, MapSpot wanted) {
    if (std::abs(moved_.x) >= NOTICEABLE) last_side_ = side_seen_ = sideways(moved_.x);

    // The planned step decides first. The other branches serve when it has no direction, as when
    // he only returns to the middle of his own tile.
    if (const auto way = direction_of(step.x, step.y)) {
        facing_ = *way;
    } else if (is_noticeable(moved_)) {
        const Direction meant = std::abs(wanted.y) >= std::abs(wanted.x) ? upright(wanted.y) : sideways(wanted.x);
        facing_ = clear_direction(moved_).value_or(is_noticeable(wanted) ? meant : last_side_);
    } else if (is_noticeable(wanted)) {
        facing_ = clear_direction(wanted).value_or(last_side_);
    }
    // Real movement has the last word and favours upright: (0.03, 0.025) faces down, though it
    // goes farther sideways.
    if (std::abs(moved_.y) > NOTICEABLE && std::abs(moved_.y) >= 0.35 * std::abs(moved_.x)) facing_ = upright(moved_.y);
    if (is_sideways(facing_)) last_side_ = facing_;
}

Direction MapMonster::shown_facing() const {
    constexpr double LEAST = 0.001;
    // A sheet that doesn't walk is shown from the side only, so an upright facing gives way to the
    // side he last moved to.
    if (!sheet_->walks()) return is_sideways(facing_) ? facing_ : side_seen_;
    // LEAST keeps a standing monster out of here, as 0 >= 0.6 * 0 would hold; he falls through to
    // facing_. A move of (0.03, 0.02) is upright, because 0.02 is at least 0.018.
    if (std::abs(moved_.y) >= std::max(LEAST, 0.6 * std::abs(moved_.x))) return upright(moved_.y);
    return std::abs(moved_.x) >= LEAST ? sideways(moved_.x) : facing_;
}

int MapMonster::step() const {
    return moving_ ? static_cast<int>(std::fmod(walked_ / 1s * STEPS_A_SECOND, MonsterSheet::FRAMES)) : 0;
}

double MapMonster::hop() const {
    // The absolute value makes two hops of each swing, so there are 6.2 in a second, with the
    // first top after about 81 ms of walking.
    return moving_ ? std::abs(std::sin(walked_ / 1s * SWINGS_A_SECOND * 2 * std::numbers::pi)) : 0;
}

} // namespace qm
