#include "world/world.h"

#include "base/json.h"
#include "base/log.h"
#include "rules/gathering.h"
#include "world/draw/actors.h"
#include "world/draw/ambient_art.h"
#include "world/monsters/encounters.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

using namespace std::chrono_literals;

constexpr Tile FIRST_TILE{12, 6}; // of new characters

bool is_winter(const WorldMirror& mirror) {
    // Until the server has said so itself: what it begins with.
    return !mirror.weather() || mirror.weather()->season == "winter";
}

Place place_of_local(const NetworkClient& net) {
    const PlayerPtr player = net.roster().local();
    if (!player) throw MapError("there is no local player to show a map for");
    return place_of(*player);
}

// As the server has last told of it. Until it does, it snows behind the form.
std::unique_ptr<Sky> new_sky(const WorldParts& parts, bool in_play) {
    std::vector<Size> clouds;
    for (const Image& picture : parts.frame.art().clouds()) clouds.push_back(picture.size());
    auto sky = std::make_unique<Sky>(parts.sky, std::move(clouds), parts.sky_seed ? Random(*parts.sky_seed) : Random());
    const WorldMirror& mirror = parts.net.mirror();
    if (mirror.clock()) sky->set_clock(*mirror.clock());
    if (mirror.weather() || !in_play) sky->hear(mirror.weather().value_or(WeatherReport()));
    return sky;
}

// Which nodes are empty is asked of the server. Until it has answered, nobody works at one that only looks full.
void close_nodes(WorldMirror& mirror, const MapState& map, Tick now) {
    constexpr auto ANSWER_AWAITED = 2s;
    for (const auto& [x, y, cell] : map.document().interactive()) {
        if (!cell.node()) continue;
        mirror.set_node(node_key({map.id(), {x, y}}), WorldMirror::NodeFact::taken, now + ANSWER_AWAITED, now);
    }
}

} // namespace

Place login_view() { return {STARTING_TOWN, {12, 81}}; }

World::World(const WorldParts& parts) : World(parts, place_of_local(parts.net), true) {}

World::World(const WorldParts& parts, const Place& watched) : World(parts, watched, false) {}

World::World(const WorldParts& parts, const Place& start, bool in_play)
    : parts_(parts),
      in_play_(in_play),
      watched_(start.tile),
      sounds_(in_play ? parts.audio : nullptr),
      map_(parts.maps),
      crowd_(parts.wardrobe),
      people_(parts.assets, parts.sheets),
      teleports_(parts.assets),
      sky_(new_sky(parts, in_play)) {
    for (const auto& [id, state] : parts_.net.mirror().townsmen()) people_.hear(state, Townspeople::Arrival::at_once);
    if (in_play_) encounters_ = std::make_unique<Encounters>(parts.net, parts.sheets, collision_);
    show_first_map(start.map.empty() ? STARTING_TOWN : start.map);
    parts_.net.bind(*this, in_play_);
}

World::~World() { parts_.net.unbind(*this); }

bool World::has_option(std::string_view name, bool fallback) const {
    return in_play_ && parts_.options ? bool_or(*parts_.options, name, fallback) : fallback;
}

void World::try_tint(const std::optional<Appearance::Overlay>& tint) {
    if (PlayerFigure* figure = crowd_.find(parts_.net.roster().local_id())) figure->look.try_tint(tint);
}

void World::show_first_map(const MapId& map) {
    const PlayerPtr player = local();
    if (!player || map == STARTING_TOWN) return show_map(map);
    if (guarded("[MAP][ERR]", [&] { show_map(map); })) return;
    show_map(STARTING_TOWN);
    log_line("[MAP] {} wakes up in {}: {} can't be loaded", player->name, STARTING_TOWN.text(), map.text());
    player->map = STARTING_TOWN.wire_path();
    player->x = FIRST_TILE.x;
    player->y = FIRST_TILE.y;
    parts_.net.report_arrival();
}

void World::show_map(const MapId& map) {
    const bool is_another = map != map_.id();
    map_.load(map, is_winter(parts_.net.mirror()));
    if (is_another) {
        traces_.clear();
        overheads_.forget_levels_but(parts_.net.roster().local_id());
    }
    refresh_collision();
    nodes_.map_shown(map_.id(), map_.document());
    if (encounters_) encounters_->map_shown(map_);
    if (!in_play_) return;
    close_nodes(parts_.net.mirror(), map_, parts_.net.now());
    parts_.net.send({{"type", "prof_cooldown_req"}, {"map", map.wire_path()}});
}

// A packet that names no map means this one.
bool World::shows(const MapId& map, Tile tile) const {
    return (map.empty() || map == map_.id()) && map_.document().contains(tile.x, tile.y);
}

// ---- One frame ------------------------------------------------------------------------------------------------------

void World::update(Tick now, Size screen, std::optional<Direction> held) {
    const Milliseconds passed = updated_ ? now - now_ : Milliseconds(0);
    now_ = now;
    updated_ = true;

    crowd_.refresh(parts_.net.roster(), map_.id());
    latency_.update(parts_.net.latency(), has_option("High Latency Mode", false));
    const PlayerPtr player = local();
    for (auto& [id, figure] : crowd_.figures()) {
        if (figure.player != player) moves_.update(*figure.player, figure.walker, passed, latency_.delay(), now);
    }
    PlayerFigure* own = player ? crowd_.find(player->id) : nullptr;
    if (own) steer(*player, own->walker, held, passed);
    if (own) guarded("[ENCOUNTER][VISIBLE][WARN] update failed:", [&] { encounters_->update(*player, passed, now); });
    people_.update(passed);
    overheads_.update(now);
    traces_.update(now);

    const MapDocument& map = map_.document();
    if (own) {
        const PointF offset = own->walker.offset(map.tile_size());
        camera_.follow(map, middle_of(tile_of(*player), offset, map.tile_size()), screen, passed);
    } else {
        camera_.place(map, {static_cast<int>(watched_.x), static_cast<int>(watched_.y)}, screen);
    }
    crowd_.follow(map.tile_size(), has_option(TINT_OVERLAY, true), now, parts_.sheets);
    sky_->update(now, map_, camera_, screen, sounds_);
}

void World::steer(Player& player, Walker& walker, std::optional<Direction> held, Milliseconds passed) {
    if (moves_.is_led(player.id)) {
        moves_.update(player, walker, passed, {}, now_);
        return;
    }
    // Who follows a leader is led by the server.
    const bool follows = parts_.net.follows();
    if (held && follows) {
        explain_standing("follower role -> server drives, ignoring local input");
        tell_who_leads();
        // He may look at whom he wants to speak to.
        if (!walker.is_walking() && !parts_.net.in_fight() && std::exchange(player.direction, *held) != *held) {
            report_turn(player);
        }
    }
    if (held && steps_.is_frozen(now_)) explain_standing("teleport freeze active -> DROP input");
    if (follows || parts_.net.in_fight() || !parts_.net.steers_himself()) held.reset();

    const LocalSteps::News news = steps_.update(player, walker, held, collision_, map_.document(), passed, now_);
    for (const auto& [from, way] : news.steps) parts_.net.step(from, way);
    if (news.turned) report_turn(player);
    if (news.arrived && !follows) step_on(*news.arrived, player, walker);
}

void World::report_turn(const Player& player) {
    json::object data{{"progress_only", true}, {"direction", static_cast<int>(player.direction)}};
    if (const std::int64_t epoch = parts_.net.roster().epoch(player.id); epoch > 0) data["map_epoch"] = epoch;
    parts_.net.send({{"type", "player_update"}, {"player_id", player.id}, {"data", std::move(data)}});
}

// Why a key that is held moves nobody.
void World::explain_standing(std::string_view reason) {
    if (now_ < next_explanation_) return;
    next_explanation_ = now_ + 250ms;
    log_line("[MOVE][GATE] {}", reason);
}

// Tells a follower once who leads him, or his keys would seem dead.
void World::tell_who_leads() {
    const Player& leader = *parts_.net.party().leader();
    if (std::exchange(known_leader_, leader.id) == leader.id) return;
    parts_.net.panels().status_message =
        fmt::format("{} leads, and you walk along. To walk alone, leave the party in the menu.", leader.name);
}

// What the tile does to the player who has just come to it.
void World::step_on(Tile tile, Player& player, Walker& walker) {
    if (!teleports_.ready(now_)) return;
    const Teleports::Link* link = teleports_.link(map_.document(), tile);
    if (!link) return encounters_->step_on(tile);
    if (!guarded("[TP][ERR]", [&] { show_map(link->pad.map); })) return;

    const Tile exit = exit_tile(map_.document(), link->pad.tile, player.direction);
    player.map = link->pad.map.wire_path();
    player.x = exit.x;
    player.y = exit.y;
    walker.stop();
    steps_.freeze(now_ + (link->respawn ? 1200ms : 200ms));
    teleports_.pause(now_ + (link->respawn ? 1200ms : 350ms));
    parts_.net.report_arrival();
    close_door_behind();                            // which the server takes only from somebody who stands there
    crowd_.refresh(parts_.net.roster(), map_.id()); // or those outside would be seen in here for a frame
    log_line("[TP][NET] player_update sent (leader; canon map='{}.json')", link->pad.map.text());
}

Scene World::scene() const {
    const PlayerPtr player = local();
    return {.map = map_,
            .camera = camera_,
            .crowd = crowd_,
            .people = people_,
            .doors = doors_,
            .sky = *sky_,
            .nodes = nodes_,
            .traces = traces_,
            .overheads = overheads_,
            .encounters = encounters_.get(),
            .local_id = player ? std::string_view(player->id) : std::string_view(),
            .sees_invisible = player && player->staff.is_gm,
            .tints = has_option(TINT_OVERLAY, true),
            .now_ms = std::chrono::duration_cast<std::chrono::milliseconds>(now_.time_since_epoch()).count()};
}

void World::draw(Canvas& canvas) {
    Scene shown = scene();
    if (local()) shown.quest_sign = parts_.net.panels().quests.sign(parts_.net.wall_time());
    parts_.frame.draw(canvas, shown);
    for (auto& [id, figure] : crowd_.figures()) figure.walker.note_drawn();
}

std::optional<Rect> World::on_screen(std::string_view player_id, Size screen) const {
    const PlayerFigure* figure = crowd_.find(player_id);
    if (!figure || !is_seen(scene(), *figure)) return std::nullopt;
    return square_of(*figure, map_.document(), View(map_.document(), camera_, screen));
}

// ---- What the player does -------------------------------------------------------------------------------------------

void World::set_attention(Attention attention) {
    if (encounters_) encounters_->attention = attention;
}

Meeting World::interact() {
    const PlayerPtr player = local();
    if (!player) return {};
    const Place here{map_.id(), tile_of(*player)}, faced{here.map, next_tile(here.tile, player->direction)};
    if (Townsman* townsman = people_.at(faced)) return speak_to(*townsman, player->direction);
    if (const auto open = doors_.is_open(faced.map, map_.document(), faced.tile)) {
        set_door(faced.tile, !*open);
        last_opened_ = *open ? std::nullopt : std::optional(faced);
        log_line("[DOOR] {} at ({},{}) map={}", *open ? "closed" : "opened", faced.tile.x, faced.tile.y,
                 faced.map.text());
        return TouchedDoor{!*open};
    }
    const InteractiveCell* cell = map_.document().interactive().at(faced.tile.x, faced.tile.y);
    if (cell && cell->node() && practice_of(cell->node()->skill)) return FacedNode{faced, *cell->node()};
    if (PlayerPtr other = player_on(faced.tile)) return other;
    // Somebody may have walked right to where he stands, and newcomers all begin on one tile.
    if (Townsman* townsman = people_.at(here)) return speak_to(*townsman, player->direction);
    if (PlayerPtr other = player_on(here.tile)) return other;
    return {};
}

bool World::faces_nothing(std::string_view but_for) const {
    const PlayerPtr player = local();
    const PlayerFigure* own = player ? crowd_.find(player->id) : nullptr;
    if (!own || own->walker.is_walking()) return false;
    const Tile here = tile_of(*player), faced = next_tile(here, player->direction);
    const auto is_anybody_on = [&](Tile tile) {
        const PlayerPtr other = player_on(tile);
        return people_.at({map_.id(), tile}) || (other && other->id != but_for);
    };
    return !map_.document().interactive().at(faced.x, faced.y) && !is_anybody_on(faced) && !is_anybody_on(here);
}

// Friends share the local player's tile after each fight, and aren't meant there.
PlayerPtr World::player_on(Tile tile) const {
    const bool is_own = tile == tile_of(*local());
    for (const auto& [id, figure] : crowd_.figures()) {
        if (figure.player == local() || tile_of(*figure.player) != tile || !is_seen(scene(), figure)) continue;
        if (is_own && parts_.net.party().is_member(figure.player)) continue;
        return figure.player;
    }
    return nullptr;
}

SpokenLine World::speak_to(Townsman& townsman, Direction visitor_looks) {
    const auto& [map, tile] = townsman.place;
    log_line("[NPC][HIT] {} role={} at ({},{}) map={}", townsman.name, townsman.role, tile.x, tile.y, map.text());
    return {townsman.name, townsman.role, townsman.talk(visitor_looks), &townsman};
}

std::optional<bool> World::faced_door() const {
    const PlayerPtr player = local();
    if (!player) return std::nullopt;
    return doors_.is_open(map_.id(), map_.document(), next_tile(tile_of(*player), player->direction));
}

void World::start_work(const Gathering& work) {
    PlayerFigure* own = crowd_.find(parts_.net.roster().local_id());
    if (own) own->walker.start_work(work.skill, work.tool).duration = work.lasts;
}

void World::end_work() {
    if (PlayerFigure* own = crowd_.find(parts_.net.roster().local_id())) own->walker.end_work();
}

// By the local player's own doing. The doors of others move without a sound.
void World::set_door(Tile tile, bool open) {
    parts_.net.mirror().set_door(map_.id(), tile, open);
    sounds_.play(open ? "door_open" : "door_close");
    refresh_collision();
    parts_.net.send({{"type", "door_state"}, {"map", map_.id().text()}, {"x", tile.x}, {"y", tile.y}, {"open", open}});
}

void World::close_door_behind() {
    if (!last_opened_ || last_opened_->map != map_.id()) return;
    const Tile tile = std::exchange(last_opened_, std::nullopt)->tile;
    if (doors_.is_open(map_.id(), map_.document(), tile) != true) return;
    set_door(tile, false);
    log_line("[DOOR][AUTO-CLOSE] closed door at ({},{}) map={}", tile.x, tile.y, map_.id().text());
}

// ---- What the server says -------------------------------------------------------------------------------------------

void World::walk(const PlayerPtr& player, const WalkedStep& step) {
    if (PlayerFigure* figure = crowd_.find(player->id); figure && figure->player == player) {
        moves_.hear(*player, figure->walker, step, collision_);
        return;
    }
    // Nobody sees him.
    player->x = step.to.x;
    player->y = step.to.y;
    player->direction = step.facing;
}

void World::placed(const PlayerPtr& player) {
    moves_.forget(player->id);
    PlayerFigure* figure = crowd_.find(player->id);
    if (!figure) return;
    figure->walker.stop();
    figure->walker.end_work();
}

void World::left(const PlayerPtr& player) { moves_.forget(player->id); }

bool World::travel(const Place& to, Arrival why) {
    if (!in_play_) return true; // he has just logged in, and his own world will find him there
    if (!guarded("[TP][ERR]", [&] { show_map(to.map); })) return false;
    if (why == Arrival::with_leader) {
        const MapDocument& map = map_.document();
        log_line("[TP][FOLLOW] loaded map '{}' ({}x{})", map_.id().text(), map.width(), map.height());
    }
    const auto pause = why == Arrival::respawn ? 1200ms : why == Arrival::teleport ? 250ms : 200ms;
    const Tick until = parts_.net.now() + pause; // the last frame may be long ago
    teleports_.pause(until);
    if (why != Arrival::with_leader) steps_.freeze(until);
    return true;
}

void World::levelled_up(const PlayerPtr& player, std::int64_t level, Tile tile) {
    if (!in_play_ || MapId(player->map) != map_.id()) return;
    log_line("[LEVELUP][FX][SPAWN] level={} at tile=({},{}) for {}", level, tile.x, tile.y, player->name);
    player == local() ? sounds_.play_jingle("level_up") : sounds_.play("level_up");
    overheads_.level_up({player->id, tile, player == local() ? std::nullopt : std::optional(parts_.net.now())});
}

void World::door_changed(const MapId& map, Tile, bool) {
    if (map == map_.id()) refresh_collision();
}

void World::townsman_changed(const TownsmanState& state) {
    people_.hear(state, Townspeople::Arrival::on_foot);
    refresh_collision();
}

void World::bosses_told(const json::object& cooldowns) {
    if (encounters_) encounters_->bosses_told(cooldowns);
}

void World::fight_began() {
    if (encounters_) encounters_->fight_began();
}

void World::fight_won() {
    if (encounters_) encounters_->fight_won();
}

void World::fight_ended(FightEnd how) {
    now_ = parts_.net.now();                            // the map has stood still, and goes on from there
    if (how == FightEnd::flight) known_leader_.clear(); // who has left a fight alone wonders again
    // Only the swings of those who worked meanwhile are long over.
    for (auto& [id, figure] : crowd_.figures()) figure.walker.end_work();
    if (encounters_) encounters_->fight_ended(how);
}

void World::gathers(const PlayerPtr& player, const Gathering& work) {
    PlayerFigure* figure = crowd_.find(player->id);
    if (!figure || player == local()) return;
    // His figure walks a little behind him, and would swing at the air.
    const Standing* standing = parts_.net.roster().standing(player->id);
    if (moves_.is_led(player->id) && standing && standing->walks_to) {
        player->x = standing->walks_to->x;
        player->y = standing->walks_to->y;
    }
    moves_.forget(player->id);
    figure->walker.start_work(work.skill, work.tool).at_least = work.lasts;
}

void World::sparks_fly(const MapId& map, Tile tile, std::int64_t strength) {
    if (shows(map, tile)) traces_.add_sparks(tile, strength, parts_.net.now());
}

void World::tree_falls(const MapId& map, const FallingTree& tree) {
    if (shows(map, tree.tile)) traces_.add_fall(tree, parts_.net.now());
}

void World::time_told(const ClockReading& clock) { sky_->hear(clock); }

void World::weather_changed(const WeatherReport& weather) {
    sky_->hear(weather);
    if (is_winter(parts_.net.mirror()) != map_.winter()) guarded("[MAP][ERR]", [&] { show_map(map_.id()); });
}

} // namespace qm
