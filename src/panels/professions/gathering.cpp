/*
 * Carries the player's work at a node from the first key to the reward. use() asks for every
 * reason against it and then either opens the crafting menu or lets begin() empty the node, tell
 * the others and put a try into tries_. update() moves each try on until its swing is over;
 * resolve() then rolls, pays and sets how long the node rests. A felled tree keeps its try alive
 * until it is down, and only then are the others told of the rest. The node is marked as the
 * player's own from begin() to resolve(), which is how a rival's claim is noticed.
 */
#include "panels/professions/gathering.h"

#include <algorithm>
#include <cstdlib>

#include "app/client_context.h"
#include "base/log.h"
#include "base/text.h"
#include "characters/work.h"
#include "play/actions.h"
#include "play/play.h"
#include "play/sources.h"
#include "world/draw/node_art.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

using std::chrono::milliseconds;

constexpr milliseconds SWING = 2s, TOLD_SWING = 1s; // as long as he works, and as the others see him work
constexpr milliseconds STRIKE = 500ms, STRIKES_SPARKS = 300ms;
constexpr milliseconds FALL = 800ms, FALL_WATCHED = 1s;

// A map may name any number, and a clock can't count that far.
milliseconds rest(std::int64_t ms) { return std::min<milliseconds>(milliseconds(ms), 24h); }

bool has_master_nearby(const World& world, const Player& player, const Practice& practice) {
    const std::vector<Townsman>& people = world.people().all();
    return std::any_of(people.begin(), people.end(), [&](const Townsman& one) {
        // Steps are counted along the tiles, without diagonals: 3 across and 2 down make 5.
        const auto steps = std::abs(one.place.tile.x - player.x) + std::abs(one.place.tile.y - player.y);
        return !one.hidden && one.place.map == world.map().id() && practice.is_master(one.role) &&
               steps <= MASTERS_REACH;
    });
}

// The top falls away from whoever has cut it, and the foot kicks back.
FallingTree fall_of(Tile tree, Tile cutter, std::int64_t icon) {
    // A cutter at (9, 5) before a tree at (10, 5) gives dx = 1, so the tree turns by -90 degrees
    // and its foot moves with vx = -1, back towards him. When both distances are equal, it falls
    // sideways.
    const std::int64_t dx = tree.x - cutter.x, dy = tree.y - cutter.y;
    const bool sideways = std::abs(dx) >= std::abs(dy);
    const double way = (sideways ? dx : dy) <= 0 ? 1 : -1;
    return {tree, 90 * way, sideways ? way : 0, sideways ? 0 : way, FALL, icon};
}

} // namespace

// ---- The beginning --------------------------------------------------------------------------------------------------

void Gatherer::use(const FacedNode& faced) {
    // The node's skill must be one that practice_of() knows, as the result is followed without a
    // test.
    const Practice& practice = *practice_of(faced.node.skill);
    // An empty reason means that nothing stands against the work. Any other is shown, and ends the
    // attempt.
    const auto refuses = [this](const std::string& reason) {
        if (!reason.empty()) play_.show_party_message(reason);
        return !reason.empty();
    };
    if (refuses(season_refusal(faced.node, play_.world.sky().season()))) return;
    if (!play_.world.nodes().is_free(faced.place, play_.now())) {
        // Goes to the log alone; the player gets no message.
        return log_line("[PROF] {} is empty or in use", node_key(faced.place));
    }
    if (refuses(refusal(practice))) return;
    if (!practice.gathers()) {
        // The action carries a number, so the profession travels as its position in SKILLS: the
        // third one is 2.
        play_.ask(Action::crafting, int(std::find(SKILLS.begin(), SKILLS.end(), practice.name) - SKILLS.begin()));
        return;
    }
    Yield yield = yield_of(faced.node, practice);
    // The level is asked last, because the yield that names it exists only for practices that
    // gather.
    if (!refuses(level_refusal(play_.player(), yield.skill, yield.least_level)))
        begin(faced, practice, std::move(yield));
}

void Gatherer::use_nothing() {
    const World& world = play_.world;
    const Tile faced = next_tile(tile_of(play_.player()), play_.player().direction);
    // Only a blocked tile earns the advice; before open ground the key stays silent. The map's
    // bounds come first, so that the ground is never asked about a tile outside them.
    if (!world.map().document().contains(faced.x, faced.y) || !world.ground().blocked(faced)) return;
    play_.show_party_message("Nothing to use here. What you can work at shows its name when you are near.");
}

std::string Gatherer::refusal(const Practice& practice) const {
    // A missing tool is named before a missing master, together with who sells it.
    if (const std::string no_tool = tool_refusal(play_.player(), practice); !no_tool.empty()) {
        return no_tool + seller_of_tool(practice, play_.world.people().all());
    }
    // An empty label means that this practice needs no master.
    if (practice.master.label.empty() || has_master_nearby(play_.world, play_.player(), practice)) return {};
    return fmt::format("You need a {} nearby to work on {}.", practice.master.label, lower(practice.name));
}

// The node is empty from now on, whatever becomes of who works at it.
void Gatherer::begin(const FacedNode& faced, const Practice& practice, Yield yield) {
    const Player& player = play_.player();
    const Tick now = play_.now();
    play_.world.start_work({yield.skill, std::string(practice.swung), SWING});
    play_.net.send({{"type", "prof_anim"},
                    {"player_id", player.id},
                    {"skill", yield.skill},
                    {"tool", practice.swung.empty() ? json::value() : json::value(practice.swung)},
                    {"duration", TOLD_SWING.count()},
                    {"direction", static_cast<int>(player.direction)}});

    const std::int64_t level = profession_level(player, yield.skill);
    // Level and tile are those of the beginning: the roll uses the one and the tree's fall the
    // other, whatever changes during the swing. The yield is moved away here, so nothing below may
    // read it.
    tries_.push_back({faced.place, faced.node, std::move(yield), tile_of(player), level, now});
    play_.world.nodes().begin_own(node_key(faced.place));
    leave_empty(faced.place, rest(faced.node.respawn_ms), now);
    tell_time("prof_cooldown", faced.place, rest(faced.node.respawn_ms), now);
    // The lock lasts for the swing alone, while the cooldown sent before it covers the node's full
    // rest.
    tell_time("prof_lock", faced.place, SWING, now);
}

// ---- Under way ------------------------------------------------------------------------------------------------------

void Gatherer::update(Tick now) {
    // Each try is taken out before its turn: one that fails half-way must neither pay again nor hold the player for
    // ever.
    for (Try& attempt : std::exchange(tries_, {})) {
        guarded("[PROF][WARN]", [&] {
            // An unfinished try goes into the emptied tries_, not into the list being walked, so
            // the loop isn't disturbed.
            if (!go_on(attempt, now)) tries_.push_back(std::move(attempt));
        });
    }
}

bool Gatherer::go_on(Try& attempt, Tick now) {
    // True means that the try is over and can be dropped. This stage is reached only after a
    // successful cut, when the reward is already paid.
    if (attempt.tree_down) {
        if (now < *attempt.tree_down) return false;
        // Counted from the moment set for the landing, not from this frame, which may come later.
        tell_time("prof_cooldown", attempt.place, rest(attempt.node.respawn_ms), *attempt.tree_down);
        return true;
    }
    // Checked before any strike or reward, so whoever has lost the node gets nothing from it.
    if (!play_.world.nodes().is_own(node_key(attempt.place))) {
        play_.world.end_work(); // somebody else has begun at the same moment
        return true;
    }
    // Capped at the swing, so a late frame catches up on missed strikes but never makes more than
    // 2 s / 500 ms = 4. After 1.2 s, two are due. The count runs on for other skills and out of
    // sight too, only without sparks.
    const auto worked = std::min<Tick::duration>(now - attempt.began, SWING);
    for (; attempt.strikes < worked / STRIKE; ++attempt.strikes) {
        if (attempt.node.skill != "mining" || !is_in_sight(attempt)) continue;
        play_.world.traces().add_sparks(attempt.place.tile, 2, now, STRIKES_SPARKS);
    }
    if (worked < SWING) return false;
    resolve(attempt, now);
    // If resolve() has felled a tree, the try has to stay for the landing.
    return !attempt.tree_down;
}

void Gatherer::resolve(Try& attempt, Tick now) {
    const Yield& yield = attempt.yield;
    play_.world.nodes().end_own(node_key(attempt.place));
    const bool succeeded = roll_success(attempt.level, yield.difficulty, play_.around.random);

    // Set before the rest is worked out, because the rest of a felled tree begins at its landing.
    // Work begun at 0 s ends at 2 s and the tree is down at 3 s; with a respawn of 60 s the node
    // is empty until 63 s.
    if (succeeded && fell_tree(attempt, now)) attempt.tree_down = now + FALL_WATCHED;
    const milliseconds empty_for = rest(succeeded ? attempt.node.respawn_ms : attempt.node.failure_ms);
    leave_empty(attempt.place, empty_for, attempt.tree_down.value_or(now));
    // For a falling tree go_on() sends this later.
    if (!attempt.tree_down) tell_time("prof_cooldown", attempt.place, empty_for, now);

    Gathered outcome;
    // The outcome is filled in by reference and read just below for the popup, the message and the
    // log. A failure goes through gather() as well, since it can bring experience.
    play_.net.change_character([&](Player& me) { outcome = gather(me, yield, succeeded); });
    play_.world.overheads().add_profession_popup({play_.player().id, outcome.news, succeeded, now});
    if (succeeded) play_.show_party_message(std::move(outcome.got));
    strike_sparks(attempt, succeeded, now);
    if (succeeded) return log_line("[PROF][WIN] {} item={} diff={}", outcome.news, yield.item, yield.difficulty);
    log_line("[PROF][FAIL] {} diff={} lvl={} fail_xp={}", yield.skill, yield.difficulty, attempt.level,
             yield.xp_of_failure());
}

// Who was led to another map meanwhile gets what he has earned, but its tiles are not those of his node.
bool Gatherer::is_in_sight(const Try& attempt) const { return attempt.place.map == play_.world.map().id(); }

// Only a crown that could be seen can fall.
bool Gatherer::fell_tree(const Try& attempt, Tick now) {
    // False means only that no fall is shown. The wood is still won, and the node's rest then
    // begins at once.
    if (attempt.node.skill != "woodcutting" || !is_in_sight(attempt)) return false;
    if (!play_.context.world_frame.node_art().icon(attempt.node, play_.world.map().document().tile_size()))
        return false;
    const FallingTree tree = fall_of(attempt.place.tile, attempt.stood, icon_row_of(attempt.node));
    play_.world.traces().add_fall(tree, now);
    // Carries the same angle and speed as the fall drawn here, so the others need not know where
    // the cutter stood.
    play_.net.send({{"type", "prof_fall"},
                    {"map", attempt.place.map.text()},
                    {"tx", tree.tile.x},
                    {"ty", tree.tile.y},
                    {"angle", tree.angle},
                    {"vx", tree.vx},
                    {"vy", tree.vy},
                    {"duration", tree.lasts.count()},
                    {"icon_idx", tree.icon}});
    return true;
}

// A pickaxe that slips strikes twice, and weakly.
void Gatherer::strike_sparks(const Try& attempt, bool succeeded, Tick now) {
    if (attempt.node.skill != "mining" || !is_in_sight(attempt)) return;
    const auto& [map, tile] = attempt.place;
    const int strength = succeeded ? 2 : 1, bursts = succeeded ? 1 : 2;
    for (int i = 0; i < bursts; ++i) play_.world.traces().add_sparks(tile, strength, now);
    play_.net.send(
        {{"type", "prof_spark"}, {"map", map.text()}, {"tx", tile.x}, {"ty", tile.y}, {"strength", strength}});
}

// ---- How long a node rests ------------------------------------------------------------------------------------------

void Gatherer::leave_empty(const Place& place, milliseconds lasts, Tick from) {
    // `from` may still lie ahead, as with a tree that is falling, so the end is reckoned from it
    // and the present moment is passed separately.
    play_.net.mirror().set_node(node_key(place), WorldMirror::NodeFact::empty, from + lasts, play_.now());
}

// Everybody goes by the duration: "until" is on this client's clock.
void Gatherer::tell_time(std::string_view type, const Place& place, milliseconds lasts, Tick from) {
    const auto until = std::chrono::duration_cast<milliseconds>((from + lasts).time_since_epoch());
    play_.net.send({{"type", type},
                    {"map", place.map.text()},
                    {"key", node_key(place)},
                    {"until", until.count()},
                    {"duration", lasts.count()}});
}

} // namespace qm
