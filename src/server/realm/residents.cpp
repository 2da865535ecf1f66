#include "server/realm/residents.h"

#include <algorithm>
#include <array>

#include "base/log.h"
#include "base/text.h"
#include "server/common/map_names.h"
#include "server/store/footpaths.h"

namespace qm {
namespace {

using std::chrono::milliseconds;

constexpr milliseconds STEP(400); // as long as clients show it
constexpr int PATIENCE = 8;       // tries to find a way home; after the next one he is just there
constexpr int AROUND = 12, AROUND_THE_DOORSTEP = 10;

std::int64_t coordinate(const json::object& row, std::string_view key) {
    const json::value* value = find(row, key);
    const auto number = value ? as_int(*value) : 0;
    if (!number) throw JsonError("\"" + std::string(key) + "\" is no number");
    return *number;
}

Resident read_resident(const json::value& row, Random& random) {
    const json::object* object = row.if_object();
    if (!object) throw JsonError("it is no object");
    Resident resident;
    resident.name = text_or(*object, "name", "");
    if (resident.name.empty()) resident.name = fmt::format("npc_{}", random.whole(1000, 9999));
    const std::string map = text_or(*object, "map_name", "");
    resident.map = canonical_map_path(map.empty() ? text_or(*object, "map", "") : map);
    resident.map_key = map_key(resident.map);
    resident.home = resident.tile = {coordinate(*object, "x"), coordinate(*object, "y")};
    resident.stationary = bool_or(*object, "stationary", true);
    resident.keeps_inn = text_or(*object, "role", "") == "innkeeper";
    return resident;
}

json::object state_of(const Resident& resident) {
    return {{"id", resident.name},
            {"name", resident.name},
            {"x", resident.tile.x},
            {"y", resident.tile.y},
            {"map", resident.map},
            {"map_id", resident.map_key},
            {"direction", resident.direction},
            {"hidden", resident.hidden},
            {"rev", resident.revision},
            {"stationary", resident.stationary}};
}

json::object news_of(const Resident& resident) { return {{"type", "npc_state"}, {"npc", state_of(resident)}}; }

milliseconds pause(Random& random) { return milliseconds(random.whole(5000, 10'000)); }

} // namespace

Residents::Residents(fs::path file, MapGrounds& maps, Doors& doors, Outbox& outbox, Random& random, Moment now)
    : file_(std::move(file)), maps_(maps), doors_(doors), outbox_(outbox), random_(random) {
    if (!load(now)) log_line("[NPC][SERVER][ERR] there are no people in {}", file_.path().string());
}

// ---- The list -------------------------------------------------------------------------------------------------------

// Whether there is a new list. A file that can't be read changes nothing.
bool Residents::load(Moment now) {
    json::value rows;
    file_.renew(now.tick, "[NPC][SERVER][ERR]", [&](const std::string& text) {
        rows = parse_json(text);
        if (!rows.is_array()) throw JsonError("not a list");
    });
    if (!rows.is_array()) return false;
    std::vector<Resident> before = std::exchange(residents_, {});
    for (const json::value& row : rows.get_array()) {
        guarded("[NPC][SERVER][WARN] skipping a person:", [&] {
            Resident resident = read_resident(row, random_);
            resident.next_step = now.tick + pause(random_);
            place(resident, now.tick);
            residents_.push_back(std::move(resident));
        });
    }
    log_line("[NPC][SERVER] loaded {} NPCs", residents_.size());

    // Whom clients know already goes on from where he is, and whoever is gone is not seen any more.
    for (Resident& old : before) {
        if (Resident* same = find(old.name)) {
            const bool moved = same->map != old.map || same->home != old.home || same->stationary != old.stationary;
            if (moved) {
                same->revision = old.revision + 1;
            } else {
                old.keeps_inn = same->keeps_inn;
                *same = std::move(old);
            }
        } else {
            old.hidden = old.stationary = true;
            ++old.revision;
            residents_.push_back(std::move(old));
        }
    }
    MapGrounds::People staying;
    for (const Resident& one : residents_) {
        if (one.stationary && !one.hidden) staying[one.map_key].push_back(one.tile);
    }
    maps_.set_people(std::move(staying));
    return true;
}

// Nobody lives off the map or in a wall.
void Residents::place(Resident& resident, Tick now) {
    const MapGround& ground = maps_.of(resident.map_key, now);
    const auto nudge = [&](Tile to, std::string_view why) {
        if (to == resident.tile) return;
        log_line("[NPC][SERVER][NUDGE] {} {}: ({},{})->({},{}) [{}]", resident.name, resident.map_key, resident.tile.x,
                 resident.tile.y, to.x, to.y, why);
        resident.home = resident.tile = to;
        ++resident.revision;
    };
    nudge(ground.nearest_inside(resident.tile), "bounds");
    nudge(nearest_free(resident.tile, AROUND, [&](Tile tile) { return !ground.wall(tile); }), "blocked");
}

Resident* Residents::find(std::string_view name) {
    const auto found =
        std::find_if(residents_.begin(), residents_.end(), [&](const Resident& one) { return one.name == name; });
    return found == residents_.end() ? nullptr : &*found;
}

void Residents::reload(Moment now) {
    file_ = WatchedFile(file_.path());
    if (load(now)) outbox_.broadcast(snapshot(), "", Audience::everybody);
}

std::vector<const Resident*> Residents::named_like(std::string_view part) const {
    std::vector<const Resident*> matches;
    for (const Resident& resident : residents_) {
        const bool gone = resident.hidden && resident.stationary;
        if (!gone && contains(lower(resident.name), lower(part))) matches.push_back(&resident);
    }
    std::stable_sort(matches.begin(), matches.end(),
                     [](const Resident* a, const Resident* b) { return a->name.size() < b->name.size(); });
    return matches;
}

bool Residents::has_inn(std::string_view map_key) const {
    return std::ranges::any_of(residents_,
                               [&](const Resident& one) { return one.keeps_inn && one.map_key == map_key; });
}

json::array Residents::states() const {
    json::array states;
    for (const Resident& resident : residents_) states.push_back(state_of(resident));
    return states;
}

json::object Residents::snapshot() const { return {{"type", "npc_snapshot"}, {"npcs", states()}}; }

void Residents::introduce(const PlayerRecord& player) const {
    for (const Resident& resident : residents_) {
        if (!resident.stationary && resident.map_key == player.map_key()) {
            outbox_.send_to(player.name(), news_of(resident));
        }
    }
}

// ---- Their day ------------------------------------------------------------------------------------------------------

void Residents::update(bool night, Moment now) {
    if (load(now)) outbox_.broadcast(snapshot(), "", Audience::everybody);
    const bool was_night = std::exchange(night_, night);
    for (Resident& resident : residents_) {
        if (resident.stationary) continue;
        const bool changed = night_      ? go_home(resident, now.tick)
                             : was_night ? come_out(resident, now.tick)
                                         : wander(resident, now.tick);
        if (!changed) continue;
        ++resident.revision;
        outbox_.broadcast_to_map(resident.map_key, news_of(resident));
    }
}

bool Residents::go_home(Resident& resident, Tick now) {
    if (resident.hidden) return false;
    resident.next_step = std::min(resident.next_step, now + STEP); // he may have meant to stand about for longer
    if (now < resident.next_step) return false;
    resident.next_step = now + STEP;

    if (resident.opened_door != resident.tile) close_door(resident, now);
    if (resident.tile == resident.home) return resident.hidden = true;

    const MapGround& ground = maps_.of(resident.map_key, now);
    const auto next = next_on_the_way(ground, resident.tile, resident.home,
                                      [&](Tile tile) { return !ground.wall(tile) && !is_taken(resident, tile); });
    if (!next) {
        if (++resident.tries <= PATIENCE) return false;
        resident.tries = 0;
        resident.tile = resident.home;
        return resident.hidden = true;
    }
    resident.tries = 0;
    if (doors_.is_open(resident.map_key, ground, *next) == false) {
        doors_.set(resident.map_key, {*next, true}, "", now);
        resident.opened_door = next;
    }
    step(resident, *next);
    return true;
}

bool Residents::come_out(Resident& resident, Tick now) {
    close_door(resident, now);
    const CanStand free = free_by_day(resident, now);
    const auto outside = [&](Tile tile) { return tile != resident.home && free(tile); };
    Tile doorstep = nearest_free({resident.home.x, resident.home.y + 1}, AROUND_THE_DOORSTEP, outside);
    if (!free(doorstep)) doorstep = nearest_free(resident.home, AROUND, free);
    resident.tile = doorstep;
    resident.direction = 0;
    resident.hidden = false;
    resident.next_step = now + pause(random_);
    log_line("[NPC][SERVER][MORNING] {} -> ({},{}) from home ({},{})", resident.name, doorstep.x, doorstep.y,
             resident.home.x, resident.home.y);
    return true;
}

bool Residents::wander(Resident& resident, Tick now) {
    if (now < resident.next_step) return false;
    resident.next_step = now + pause(random_);
    const auto [x, y] = resident.tile;
    std::array<Tile, 4> ways{{{x, y + 1}, {x, y - 1}, {x - 1, y}, {x + 1, y}}};
    for (std::size_t i = ways.size() - 1; i > 0; --i) {
        std::swap(ways[i], ways[static_cast<std::size_t>(random_.whole(0, static_cast<std::int64_t>(i)))]);
    }
    const auto way = std::find_if(ways.begin(), ways.end(), free_by_day(resident, now));
    if (way == ways.end()) return false;
    step(resident, *way);
    return true;
}

void Residents::step(Resident& resident, Tile to) {
    resident.direction = facing(to.x - resident.tile.x, to.y - resident.tile.y);
    resident.tile = to;
}

bool Residents::is_taken(const Resident& by_others_than, Tile tile) const {
    return std::any_of(residents_.begin(), residents_.end(), [&](const Resident& one) {
        return &one != &by_others_than && one.tile == tile && !one.hidden && one.map_key == by_others_than.map_key;
    });
}

// Who only takes a walk stays out of doorways and off the pads: there he would stand in everybody's way.
CanStand Residents::free_by_day(const Resident& resident, Tick now) const {
    return [this, &resident, &ground = maps_.of(resident.map_key, now)](Tile tile) {
        return !ground.wall(tile) && !ground.pad(tile) &&
               doors_.is_open(resident.map_key, ground, tile).value_or(true) && !is_taken(resident, tile);
    };
}

void Residents::close_door(Resident& resident, Tick now) {
    if (resident.opened_door) doors_.set(resident.map_key, {*resident.opened_door, false}, "", now);
    resident.opened_door.reset();
}

} // namespace qm
